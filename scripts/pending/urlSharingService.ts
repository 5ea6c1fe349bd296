import type { Tutorial } from '../../kernel/tutorial/tutorial';
import { Services } from '../core/services';

/** What the page's address shares: a tutorial, an object, a file handed over. */
interface PendingUrlSharing {
  checkIsTutorialsShared(): boolean;
  checkIsObjectShared(): boolean;
  checkIsOpenWithCorvane(): boolean;
  loadSharedByUrlElements(): Promise<void>;
  openTutorialSharingModal(tutorial: Tutorial): void;
  /** False when the item can't be fetched. */
  loadTutorial(itemId: string): Promise<{ name: string; stringData: string } | false>;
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
  openTutorialSharingModal: () =>
    Services.notificationsManager.info('Sharing is not available yet. Save the tutorial as a file.'),
  loadTutorial: async () => false,
}));
