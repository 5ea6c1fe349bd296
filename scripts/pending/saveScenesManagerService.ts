/*
 * Registers a counter of stored projects whose refresh returns at once and reads no storage.
 */
import { Services } from '../core/services';

/** The user's stored projects. */
interface PendingSavedProjects {
  refreshSavedScenesCounter(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    saveScenesManagerService: PendingSavedProjects;
  }
}

Services.addFactory('saveScenesManagerService', () => ({
  refreshSavedScenesCounter: () => {},
}));
