/*
 * Answers which shared item the page's address names, starts its load, and puts four sharing
 * functions from other modules behind one service. The address is the shared state: the check
 * methods read it afresh at each call, and loadSharedByUrlElements replaces it. Code that must not
 * run ahead of that awaits addressRead, which waits in whenRead until the replacement is done.
 */
import type { Tutorial } from '../../../kernel/tutorial/tutorial';
import { Services } from '../../core/services';
import { readAddressKey, readHandOverId } from './addressKeys';
import { openObjectSharingModal } from './objectSharing';
import { offerSharedObject } from './sharedObjectLoading';
import { confirmAndLoadTutorial, loadTutorial } from './sharedTutorialLoading';
import { openTutorialSharingModal } from './tutorialSharing';

/** Shares objects and tutorials by a link, and loads what the page's address names. */
interface UrlSharingService {
  checkIsTutorialsShared(): boolean;
  checkIsObjectShared(): boolean;
  checkIsOpenWithCorvane(): boolean;
  /** Begins to load, and takes the names out of the address: a second call loads nothing. */
  loadSharedByUrlElements(): Promise<void>;
  /** Ends when the address names nothing that waits for a project. */
  addressRead(): Promise<void>;
  openObjectSharingModal(): void;
  openTutorialSharingModal(tutorial: Tutorial): void;
  /** False when the item can't be fetched. */
  loadTutorial(itemId: string): Promise<{ name: string; stringData: string } | false>;
  confirmAndLoadTutorial(itemId: string): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    urlSharingService: UrlSharingService;
  }
}

/**
 * The first name found wins: an address with both an object and a tutorial loads only the object.
 * Undefined means that there is nothing to load.
 */
function findLoad(): Promise<void> | undefined {
  const object = readAddressKey('object');
  if (object !== undefined) return offerSharedObject(object);
  const tutorial = readAddressKey('tutorial');
  if (tutorial !== undefined) return confirmAndLoadTutorial(tutorial);
  const handOver = readHandOverId();
  return handOver === undefined ? undefined : Services.openWithCorvaneService.import(handOver);
}

Services.addFactory('urlSharingService', (): UrlSharingService => {
  const whenRead: (() => void)[] = [];
  const service: UrlSharingService = {
    checkIsTutorialsShared: () => readAddressKey('tutorial') !== undefined,
    checkIsObjectShared: () => readAddressKey('object') !== undefined,
    checkIsOpenWithCorvane: () => readAddressKey('_openWithCorvaneId') !== undefined,
    async loadSharedByUrlElements() {
      // findLoad has to read the address before pushState replaces it. The load is not awaited, so
      // this method ends while it may still run, and a rejection goes to reportAppError.
      findLoad()?.catch(globalThis.reportAppError);
      history.pushState('Corvane', 'Corvane', `${globalThis.pageContext?.baseUrl ?? '/'}app/`);
      // Splice empties the list as it hands it over, so each waiter is released once.
      for (const goOn of whenRead.splice(0)) goOn();
    },
    async addressRead() {
      const { checkIsTutorialsShared, checkIsObjectShared, checkIsOpenWithCorvane } = service;
      // After the address has been replaced this returns at once, so a late caller doesn't wait
      // for a release that has already happened.
      if (!checkIsTutorialsShared() && !checkIsObjectShared() && !checkIsOpenWithCorvane()) return;
      await new Promise<void>((resolve) => whenRead.push(resolve));
    },
    openObjectSharingModal,
    openTutorialSharingModal,
    loadTutorial,
    confirmAndLoadTutorial,
  };
  return service;
});
