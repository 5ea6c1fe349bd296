/*
 * Registers a snap tool without settings: undo steps receive null from it, and whatever they hand
 * back is ignored.
 */
import { Services } from '../core/services';

/** Puts objects against each other. */
interface PendingSnapTool {
  getSettingsForUndo(): unknown;
  setSettingsFromUndo(settings: unknown): void;
}

declare module '../core/services' {
  interface ServiceMap {
    snapToolService: PendingSnapTool;
  }
}

Services.addFactory('snapToolService', () => ({
  getSettingsForUndo: () => null,
  setSettingsFromUndo: () => {},
}));
