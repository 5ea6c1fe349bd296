import { Services } from '../core/services';

/** Hides objects and shows them again. */
interface PendingVisibility {
  updateHiddenObjectsCounter(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    visibilityService: PendingVisibility;
  }
}

Services.addFactory('visibilityService', () => ({
  updateHiddenObjectsCounter: () => {},
}));
