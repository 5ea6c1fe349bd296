/*
 * Registers a counter of stored objects whose refresh returns at once, so it can be called after
 * each change without cost.
 */
import { Services } from '../core/services';

/** The user's stored objects. */
interface PendingSavedObjects {
  refreshSavedObjectsCounter(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    saveObjectsManagerService: PendingSavedObjects;
  }
}

Services.addFactory('saveObjectsManagerService', () => ({
  refreshSavedObjectsCounter: () => {},
}));
