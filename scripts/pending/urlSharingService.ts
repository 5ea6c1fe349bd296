import { Services } from '../core/services';

/** What the page's address shares: a tutorial, an object, a file handed over. */
interface PendingUrlSharing {
  checkIsTutorialsShared(): boolean;
  checkIsObjectShared(): boolean;
  checkIsOpenWithCorvane(): boolean;
  loadSharedByUrlElements(): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    urlSharingService: PendingUrlSharing;
  }
}

Services.addFactory('urlSharingService', () => ({
  checkIsTutorialsShared: () => false,
  checkIsObjectShared: () => false,
  checkIsOpenWithCorvane: () => false,
  loadSharedByUrlElements: async () => {},
}));
