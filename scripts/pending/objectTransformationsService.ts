/*
 * Registers a transformation service that stays in the mode 'none'. Setting a mode and replaying a
 * transformation from the undo history are accepted but leave the objects and the mode as they
 * were.
 */
import type { PlainPoint } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';

/** Moves, scales, turns and bends the selected objects. */
interface PendingTransformations {
  setMode(mode: string): void;
  /** Remembers that an object was selected only because none was. */
  setIfNoObjectSelectedThanSelectMode(on: boolean): void;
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
  setIfNoObjectSelectedThanSelectMode: () => {},
  // No setter feeds this answer: after `setMode('move')` it is still 'none'.
  getCurrentTransformationMode: () => 'none',
  // The promise resolves although the mode is unchanged, so callers cannot take its completion as
  // proof of a switch.
  setCurrentTransformationMode: async () => {},
  transformFromUndoRedo: async () => {},
}));
