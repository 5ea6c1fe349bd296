import { Services } from '../core/services';

/** The panel that lists what happened to an object. */
interface PendingObjectHistory {
  captureInitialUndoRedoState(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    objectHistoryService: PendingObjectHistory;
  }
}

Services.addFactory('objectHistoryService', () => ({ captureInitialUndoRedoState: () => {} }));
