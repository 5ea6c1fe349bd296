/*
 * Connects the user's saved objects to the left sidebar: a data source forwards the list's work to
 * storage, and a service lets the rest of the program save, load, count and delete them. Both
 * share the sidebar holder, whose list is missing until the sidebar registers its client. Until
 * then counts are zero, selections are empty, and deleting throws. Saving runs from the checks on
 * the selection through the dialog to the list, which stores the package.
 */
import { Services } from '../core/services';
import { text } from '../core/texts';
import { type ContentMetadata, KnownStorageIdentifiers, type StorageId } from '../storage/storedContent';
import type { BrowsableListDataSource, BrowsableListUISettings } from './browsableList';
import { addPackageToScene, unpackObject } from './packageLoading';
import { openSaveObjectsDialog } from './saveObjectsDialog';
import { SidebarList } from './sidebarList';

/** The list of the user's saved objects. It exists from the moment the left sidebar does. */
interface SaveObjectsManagerService {
  saveSelectedSceneObjects(storage: StorageId): Promise<void>;
  saveSelectedSceneObjectsOnComputer(): Promise<void>;
  saveSelectedSceneObjectsOnCloud(): Promise<void>;
  saveObjects(storage: StorageId): Promise<void>;
  /** Loads the saved object with that content key into the scene. */
  loadSavedObjects(key: string): Promise<void>;
  getSelectedSavedObjectsCount(): number;
  getSelectedSavedObjects(): string[];
  deleteSelectedSavedObjects(callback?: () => void): Promise<unknown>;
  getSavedObjectsCount(): number;
  refreshSavedObjectsCounter(): void;
  /** False when the list opens later. */
  openUIAtSidebar(): boolean;
}

declare module '../core/services' {
  interface ServiceMap {
    saveObjectsManagerService: SaveObjectsManagerService;
  }
}

const SETTINGS: BrowsableListUISettings = {
  loadItemsOperationName: 'Loading Saved Objects',
  loadImagesSuccessMessage: 'Objects images loaded successfully',
  loadOperationFailureMessage: 'Unable to load object',
  loadOperationName: 'Loading object into scene',
  loadOperationSuccessMessage: 'Objects loaded to scene successfully',
  saveOperationFailureMessageFactory: () => 'Failed to load objects',
  saveOperationName: 'Saving objects information',
  saveOperationSuccessMessage: 'Object saved successfully',
  deleteConfirmationTemplate: 'Are you sure you want delete saved object {{name}}?',
  transferItemToCloudCompletedSuccessfully: 'Object {{name}} uploaded to cloud',
  itemTransferToCloudCanceled: 'Upload of {{name}} object to cloud was canceled',
  itemTransferToCloudFailed: 'Upload of {{name}} object to cloud was failed',
  copyOrMoveConfirmationTemplateToCloud: 'Do you want to copy or move object {{name}} to cloud?',
  moveToCloudMessageTemplate: 'Moving object {{name}} to cloud',
  copyToCloudMessageTemplate: 'Coping object {{name}} to cloud',
  itemAlreadyStoredInCloudTemplate: 'Object {{name}} already stored at cloud',
  transferItemToLocalCompletedSuccessfully: 'Object {{name}} uploaded to local',
  itemTransferToLocalCanceled: 'Upload of {{name}} object to local was canceled',
  itemTransferToLocalFailed: 'Upload of {{name}} object to local was failed',
  copyOrMoveConfirmationTemplateToLocal: 'Do you want to copy or move object {{name}} to local?',
  moveToLocalMessageTemplate: 'Moving object {{name}} to local',
  copyToLocalMessageTemplate: 'Coping object {{name}} to local',
  itemAlreadyStoredInLocalTemplate: 'Object {{name}} already stored at local',
  templateUrl: '~currentDeployment/modules/project/templates/savedObjects.html',
  pageSizeDetector: () => 4,
};

/**
 * Accepts a package as JSON text or already parsed. The text 'null' parses to null and is refused
 * like a missing package, while malformed text throws from the parser itself.
 */
function readPackage(loaded: ContentMetadata | string): ContentMetadata {
  const read: ContentMetadata | null = typeof loaded === 'string' ? JSON.parse(loaded) : loaded;
  if (!read) throw new Error('Unable to parse saved object');
  return read;
}

Services.addFactory('saveObjectsManagerService', () => {
  const { browsableListsFactory, defaultStorageService, panelsManager, eventManagerService } = Services;
  const sidebar = new SidebarList();

  const dataSource: BrowsableListDataSource = {
    peekForCount: () => defaultStorageService.peekForAllObjectsPackagesCount(),
    getListItems: (progress) => defaultStorageService.loadObjectsPackagesList(progress),
    loadItemByToken: (token, progress) => defaultStorageService.loadObjectsPackageByToken(token, progress),
    deleteItemsByTokens: (tokens) => defaultStorageService.recycleMultipleObjectsPackagesByTokens(tokens),
    renameItemByToken: (token, name) => defaultStorageService.renameObjectsPackageByToken(token, name),
    changeFolderItemByToken: (token, key) => defaultStorageService.changeFolderObjectsPackageByToken(token, key),
    saveNewItem: (item, storage, progress) => defaultStorageService.saveObjectsPackage(item, storage, progress),
    copyToStorage: (token, storage, progress) => defaultStorageService.copyObjectsPackage(token, storage, progress),
    useLoadedItem: async (loaded, _token, progress) => addPackageToScene(readPackage(loaded), progress),
    // Answers false, not undefined, when unpacking gives nothing or the result has no geometry.
    unPackGeometry: (object) => unpackObject(object)?.geometry ?? false,
  };

  function warnThatNothingCanBeSaved(): void {
    const { toolsAPI, notificationsManager, localizationService } = Services;
    const toolName = toolsAPI.complexTransform.tryGetCancellationName();
    // A held tool wins over an empty selection: with both, the message key is
    // messages/objectsSaving/objectsLockedByTool, and nothingSelected is used only without a tool.
    const reason = toolsAPI.complexTransform.tryGetTool() ? 'objectsLockedByTool' : 'nothingSelected';
    notificationsManager.warning(
      localizationService.tryResolveTemplateString(`messages/objectsSaving/${reason}`, { toolName }),
    );
  }

  const service: SaveObjectsManagerService = {
    async saveSelectedSceneObjects(storage) {
      const { threejsService, toolsAPI, notificationsManager } = Services;
      const { complexTransform } = toolsAPI;
      // An active tool blocks saving even with objects selected; the warning picks its reason by
      // asking for the tool again.
      if (!threejsService.isObjectSelected() || complexTransform.tryGetTool()) {
        warnThatNothingCanBeSaved();
        return;
      }
      // Reached only with a selection and nothing from tryGetTool, so this catches what chosen()
      // alone reports.
      if (complexTransform.chosen()) {
        const toolName = complexTransform.tryGetCancellationName();
        notificationsManager.warning(`Can not save objects which are captured with ${toolName}`);
        return;
      }
      await service.saveObjects(storage);
    },
    saveSelectedSceneObjectsOnComputer: () => service.saveSelectedSceneObjects(KnownStorageIdentifiers.LocalStorage),
    saveSelectedSceneObjectsOnCloud: () => service.saveSelectedSceneObjects(KnownStorageIdentifiers.Cloud),
    // Skips the selection checks, which saveSelectedSceneObjects makes first. The storage is fixed
    // here and decides both the dialog's title and where the package goes; a storage other than
    // the cloud gets the computer's title.
    saveObjects(storage) {
      const isCloud = storage === KnownStorageIdentifiers.Cloud;
      const title = text(isCloud ? 'projects/saveObject/toCloud' : 'projects/saveObject/toComputer');
      const save = async (objectsPackage: ContentMetadata) => {
        // The list is looked up at the time of saving, not when the dialog opens. Without it the
        // promise rejects, and the dialog reports the error.
        if (!sidebar.list) throw new Error('The list of saved objects is not ready yet.');
        await sidebar.list.saveToStorage(objectsPackage, storage);
      };
      const showNewFolder = async () => {
        // Runs after the dialog has made a folder; a list that is hidden or missing is left alone.
        if (sidebar.list?.getUIVisibility()) await sidebar.list.panel?.refreshFolders();
      };
      return openSaveObjectsDialog(title, save, showNewFolder);
    },
    async loadSavedObjects(key) {
      const { list } = sidebar;
      // The list must hold its items before the search below can find one.
      await list?.initialize(true);
      // Listed entries have list keys, while the caller gives a content key, so each entry is
      // resolved to its item and compared by that item's key. If none matches, the given key is
      // passed on as it is.
      const item = list?.getItemsList().find((listed) => list?.getItemsByKeys([listed.key])[0]?.key === key);
      await list?.loadItemByKey(item?.key ?? key);
    },
    getSelectedSavedObjectsCount: () => sidebar.list?.getSelectedItemsCount() ?? 0,
    getSelectedSavedObjects: () => sidebar.list?.getSelectedItemsKeys() ?? [],
    async deleteSelectedSavedObjects(callback) {
      // Unlike the counts, this doesn't fall back to a quiet answer, which a caller could take for
      // a finished deletion.
      if (!sidebar.list) throw new Error('deleteSelectedSavedObjects called before the list was prepared for use');
      return sidebar.list.deleteSelectedItems(callback);
    },
    getSavedObjectsCount: () => sidebar.list?.getItemsCount() ?? 0,
    refreshSavedObjectsCounter: () => sidebar.whenReady((ready) => ready.refreshItemsCounter()),
    openUIAtSidebar() {
      // Read before whenReady, so the answer tells the state at the time of the call.
      const isReady = Boolean(sidebar.list);
      sidebar.whenReady((ready) => void ready.openUIAtSidebar().catch(globalThis.reportAppError));
      return isReady;
    },
  };

  panelsManager.registerClientForLeftSidebar('savedObjectsManagerService', 'My objects', (client) => {
    const list = browsableListsFactory.createBrowsableList(dataSource, client, SETTINGS);
    list
      ._initializeForCounts(() => eventManagerService.GUI.ContextNeedsUpdate.broadcast())
      .catch(globalThis.reportAppError);
    // Not held back by the counting above, which goes on in the background; if that fails, the
    // error is reported and the list is still handed over.
    sidebar.open(list);
  });
  return service;
});
