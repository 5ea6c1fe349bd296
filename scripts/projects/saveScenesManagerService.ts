/*
 * Keeps the list of stored projects in step with the storage, the open scene and other windows,
 * and tells the rest of the program about changes through delegates. The list calls the data
 * source to load, rename, delete and copy; the service wraps the same list for callers outside.
 * Both share the sidebar holder, which has no list until the sidebar registers its client, so
 * counts and selections are empty before that. The open project gets special care: it can't be
 * deleted, and its renaming reaches other windows later.
 */
import { Delegate } from '../core/delegate';
import { Services } from '../core/services';
import type { ContentMetadata, DataItemToken, DataListingItemWithImage } from '../storage/storedContent';
import type { ResolvedReference } from '../ui/code/codeService';
import type {
  BrowsableList,
  BrowsableListDataSource,
  BrowsableListUISettings,
  ListRecord,
  RenameRefusal,
} from './browsableList';
import { followOtherWindows, untilSaved } from './otherWindows';
import { SidebarList } from './sidebarList';

/** The list of the user's stored projects. It exists from the moment the left sidebar does. */
interface SaveScenesManagerService {
  readonly whenProjectRenamed: Delegate<[token: DataItemToken, newName: string]>;
  readonly whenProjectLoaded: Delegate<[token: DataItemToken, name: string]>;
  readonly whenProjectsListOpening: Delegate<[list: BrowsableList | undefined, argument: unknown]>;
  readonly whenProjectAdded: Delegate<[item: ListRecord]>;
  readonly whenProjectDeleted: Delegate<[]>;
  /** A save has changed the time of a project's last change. */
  readonly whenProjectStored: Delegate<[]>;
  /** Another window has stored, renamed or deleted projects, and the list knows of it. */
  readonly whenProjectsChangedElsewhere: Delegate<[]>;
  getSavedScenesCount(): number;
  getSavedScenesList(): ReturnType<BrowsableList['getItemsList']>;
  getSelectedScenesCount(): number;
  getSelectedScenes(): string[];
  /** Deletes the selected projects. */
  deleteScenes(callback?: () => void): Promise<void>;
  refreshSavedScenesCounter(): void;
  openUIAtSidebar(argument?: unknown): void;
  updateSaveScenesListIfVisible(): void;
  isSaveScenesUIVisible(): boolean;
  registerSavedSceneInUI(entry: DataListingItemWithImage): void;
  sceneSnapshotUpdated(
    token: DataItemToken,
    images: { name?: string; imageUrl?: string | null; imageUrlHQ?: string | null },
  ): void;
  /** Without a token, something was deleted that the list no longer holds. */
  projectDeleted(token?: DataItemToken): void;
  isProjectNameAvailable(name: string, token?: DataItemToken): boolean;
  waitForAPIReady(callback: (list: BrowsableList) => void): void;
  getNewProjectName(isFirst?: boolean): string;
  getUpdateProjectName(name: string): string | undefined;
  updateSavedProjectName(token: DataItemToken, newName: string): Promise<RenameRefusal | undefined>;
}

declare module '../core/services' {
  interface ServiceMap {
    saveScenesManagerService: SaveScenesManagerService;
  }
}

const SETTINGS: BrowsableListUISettings = {
  loadItemsOperationName: 'Loading Projects',
  loadImagesSuccessMessage: 'Project images loaded successfully',
  loadOperationFailureMessage: 'Unable to load project',
  loadOperationName: 'Loading project, please wait...',
  loadOperationSuccessMessage: 'Project loaded successfully',
  saveOperationFailureMessageFactory: () => 'Failed to save project',
  saveOperationName: 'Saving new project',
  saveOperationSuccessMessage: 'Project saved successfully',
  deleteConfirmationTemplate: 'Are you sure you want delete project {{name}}?',
  transferItemToCloudCompletedSuccessfully: 'Project {{name}} uploaded to cloud',
  itemTransferToCloudCanceled: 'Upload of {{name}} project to cloud was canceled',
  itemTransferToCloudFailed: 'Upload of {{name}} project to cloud was failed',
  copyOrMoveConfirmationTemplateToCloud: 'Do you want to copy or move project {{name}} to cloud?',
  moveToCloudMessageTemplate: 'Moving project {{name}} to cloud',
  copyToCloudMessageTemplate: 'Coping project {{name}} to cloud',
  itemAlreadyStoredInCloudTemplate: 'Project {{name}} already stored at cloud',
  transferItemToLocalCompletedSuccessfully: 'Project {{name}} uploaded to local',
  itemTransferToLocalCanceled: 'Upload of {{name}} project to local was canceled',
  itemTransferToLocalFailed: 'Upload of {{name}} project to local was failed',
  copyOrMoveConfirmationTemplateToLocal: 'Do you want to copy or move project {{name}} to local?',
  moveToLocalMessageTemplate: 'Moving project {{name}} to local',
  copyToLocalMessageTemplate: 'Coping project {{name}} to local',
  itemAlreadyStoredInLocalTemplate: 'Project {{name}} already stored at local',
  templateUrl: '',
  pageSizeDetector: () => 3,
  useCustomUI: true,
};

type LoadScene = ResolvedReference<Promise<void>>;

Services.addFactory('saveScenesManagerService', [
  'browsableListsFactory',
  'eventManagerService',
  'defaultStorageService',
  'panelsManager',
  'codeService',
  (listsFactory, events, storage, panelsManager, codeService) => {
    const sidebar = new SidebarList();
    let loadScene: LoadScene | undefined;
    // Both callbacks look up their target when called: the list comes with the sidebar, and the
    // service constant is assigned only further down.
    const otherWindows = followOtherWindows(
      () => sidebar.list,
      () => service.whenProjectsChangedElsewhere.call(service),
    );
    const isCurrent = (token: DataItemToken) => token.equals(Services.sceneService.getCurrentSceneToken());

    const dataSource: BrowsableListDataSource = {
      peekForCount: () => storage.peekForAllScenesCount(),
      getListItems: (progress) => storage.loadScenesList(progress),
      loadItemByToken: (token) => storage.loadProjectMetadataByToken(token, true),
      canDeleteItem: (token) => !isCurrent(token),
      async deleteItemsByTokens(tokens) {
        // Checks the whole request before anything is recycled, so one open project among three
        // tokens leaves all three in place. Wrapping and flattening lets a single token and an
        // array take the same path.
        if ([tokens].flat().some(isCurrent)) throw new Error('Current project can not be deleted');
        const result = await storage.recycleMultipleProjectsByTokens(tokens);
        otherWindows.tell();
        return result;
      },
      async renameItemByToken(token, newName) {
        const result = await storage.renameSceneByToken(token, newName);
        service.whenProjectRenamed.call(service, token, newName);
        // Other windows hear of a renamed open project only once untilSaved resolves; any other
        // project's new name is announced at once. The wait isn't awaited, so the list gets its
        // result without delay.
        if (isCurrent(token)) void untilSaved().then(otherWindows.tell);
        else otherWindows.tell();
        return result;
      },
      async saveNewItem() {
        // Projects enter the list through registerSavedSceneInUI, so the list's own way of saving
        // is closed.
        throw new Error('Please use File / Save Project item from nenu');
      },
      copyToStorage: (token, target, progress) => storage.copyProjectToStorage(token, target, progress),
      async useLoadedItem(project: ContentMetadata, token) {
        // Comes first because loading replaces the open scene. When leaving isn't confirmed, false
        // goes back to the list, with nothing loaded or announced.
        if (!(await Services.sceneService.confirmLeavingScene())) return false;
        // Resolved at the first load and kept for later ones.
        loadScene ??= codeService.resolveFunction<Promise<void>>('sceneService/loadSceneFromMetadata');
        const result = await loadScene(project, token);
        service.whenProjectLoaded.call(service, token, project.name);
        sidebar.list?.updateListUIIfVisible(false);
        return result;
      },
    };

    const service: SaveScenesManagerService = {
      whenProjectRenamed: new Delegate(),
      whenProjectLoaded: new Delegate(),
      whenProjectsListOpening: new Delegate(),
      whenProjectAdded: new Delegate(),
      whenProjectDeleted: new Delegate(),
      whenProjectStored: new Delegate(),
      whenProjectsChangedElsewhere: new Delegate(),
      getSavedScenesCount: () => sidebar.list?.getItemsCount() ?? 0,
      getSavedScenesList: () => sidebar.list?.getItemsList() ?? [],
      getSelectedScenesCount: () => sidebar.list?.getSelectedItemsCount() ?? 0,
      getSelectedScenes: () => sidebar.list?.getSelectedItemsKeys() ?? [],
      async deleteScenes(callback) {
        // No token is passed, as the list has done the removal itself; the call is only for
        // announcing it. A falsy result, or a missing list, announces nothing.
        if (await sidebar.list?.deleteSelectedItems(callback)) service.projectDeleted();
      },
      refreshSavedScenesCounter: () => service.waitForAPIReady((ready) => ready.refreshItemsCounter()),
      // Opens no panel itself: listeners of whenProjectsListOpening get the list, undefined if it
      // isn't ready, together with the argument.
      openUIAtSidebar(argument) {
        events.stopNotificationCheck();
        service.whenProjectsListOpening.call(service, sidebar.list, argument);
        otherWindows.look();
      },
      updateSaveScenesListIfVisible() {
        if (sidebar.list?.getUIVisibility()) void sidebar.list.prepareItemsListUI();
      },
      isSaveScenesUIVisible: () => sidebar.list?.getUIVisibility() ?? false,
      // Stores nothing, but puts the entry into the list. Without a list yet, nothing is added and
      // neither the listeners nor the other windows are told.
      registerSavedSceneInUI(entry) {
        const { list } = sidebar;
        if (!list) return;
        const { token, id, key, storage: storageId, name, imageUrl, imageUrlHQ, folderKey } = entry;
        const now = new Date();
        const item = list.registerSavedItem({
          token,
          securityScope: token.securityScope,
          id,
          key,
          storage: storageId,
          name,
          imageUrl,
          imageUrlHQ: imageUrlHQ ?? imageUrl,
          created: now,
          updated: now,
          folderKey,
        });
        service.whenProjectAdded.call(service, item);
        otherWindows.tell();
      },
      sceneSnapshotUpdated: (token, images) => sidebar.list?.imagesWereUpdated(token, images),
      projectDeleted(token) {
        // Forgetting comes first, so that listeners see the list without the item.
        if (token) sidebar.list?.forget([token.toString()]);
        service.whenProjectDeleted.call(service);
      },
      isProjectNameAvailable(name, token) {
        const { list } = sidebar;
        // Throws instead of answering, since a missing list would make every name look free.
        if (!list) throw new Error('Projects list is not ready, but isProjectNameExists is called!');
        // Names are compared exactly, so 'Lamp' and 'lamp' can stand side by side. A token leaves
        // that project out of the search: renaming 'Lamp' to 'Lamp' is allowed with its own token
        // and refused without it.
        return !list.getItemsList().some((item) => item.name === name && !(token && item.token.equals(token)));
      },
      waitForAPIReady: (callback) => sidebar.whenReady(callback),
      // 'Untitled-1' is the answer while there is no list to derive a name from.
      getNewProjectName: (isFirst) => sidebar.list?.getNewItemName(isFirst) ?? 'Untitled-1',
      getUpdateProjectName: (name) => sidebar.list?.getUpdateProjectName(name),
      // Turns the list's callback into a promise, which resolves with whatever the list passes.
      // Without a list there is no callback to wait for, so it resolves at once.
      updateSavedProjectName: (token, newName) =>
        new Promise((resolve) => {
          if (sidebar.list) sidebar.list.updateNameByToken(token, newName, resolve);
          else resolve(undefined);
        }),
    };

    storage.afterStoring((token, updated) => {
      // The list takes the new time before the event goes out, so listeners that read it get the
      // current one.
      sidebar.list?.itemWasStored(token, updated);
      service.whenProjectStored.call(service);
    });
    // The list is made only when the sidebar calls back with its client, and opening the holder
    // with it makes sidebar.list available to everything above.
    panelsManager.registerClientForLeftSidebar('saveScenesManagerService', 'My projects', (client) =>
      sidebar.open(listsFactory.createBrowsableList(dataSource, client, SETTINGS)),
    );
    return service;
  },
]);
