import type { PlainPoint } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';

/** Moves, scales, turns and bends the selected objects. */
interface PendingTransformations {
  setMode(mode: string): void;
  getCurrentTransformationMode(): string;
  setCurrentTransformationMode(mode: string, source?: unknown): Promise<void>;
  transformFromUndoRedo(
    mode: string,
    delta: PlainPoint,
    settings: object,
    objectsData: readonly unknown[],
  ): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    objectTransformationsService: PendingTransformations;
  }
}

Services.addFactory('objectTransformationsService', () => ({
  setMode: () => {},
  getCurrentTransformationMode: () => 'none',
  setCurrentTransformationMode: async () => {},
  transformFromUndoRedo: async () => {},
}));
