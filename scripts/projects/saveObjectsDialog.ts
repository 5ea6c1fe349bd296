/*
 * Packs the selected scene objects into one record with a name, pictures and an optional folder,
 * and passes it to the caller's save. The scene is stripped down to the selection before the
 * dialog opens and stays so until the dialog's result settles, so the pictures must be taken while
 * it is open. A folder name typed in the dialog is turned into a stored folder first, and a
 * failure there stops the save.
 */
import { Services } from '../core/services';
import { text } from '../core/texts';
import type { ContentMetadata, ObjectRecord } from '../storage/storedContent';
import { createFolder, type FolderRecord, loadFolders, runFolderAction, tellAboutFolders } from './folders';
import { hasName, stopEvent } from './newProjectForm';
import { takePicturesOf } from './scenePictures';

const toOption = (folder: FolderRecord) => ({ ...folder, label: folder.name, value: folder.key });

/** Leaves only the selected objects in the picture; the answer brings the rest back. */
function prepareForPicture(): () => void {
  const { mainService, threejsService, viewportService } = Services;
  const selected = new Set(threejsService.getSelectedObjectUUIDs());
  // Holds only objects that were visible, so that bringing them back doesn't reveal ones that were
  // hidden before. With A and B visible, C hidden and A selected, just B is switched off and on
  // again.
  const hidden = threejsService.getAllRealObjects().filter(({ uuid, visible }) => visible && !selected.has(uuid));
  mainService.updateGridDarkMode(true);
  mainService.getGrid().setGridVisibility(false);
  const show = (visible: boolean) => {
    for (const object of hidden) object.visible = visible;
  };
  show(false);
  return () => {
    show(true);
    mainService.getGrid().setGridVisibility(true);
    mainService.updateGridDarkMode();
    viewportService.setPauseAnimationFrame(false);
  };
}

/**
 * Walks the scene's objects rather than the selection, so the records follow the scene's order,
 * and waits for each before starting the next.
 */
async function packSelectedObjects(): Promise<Record<string, ObjectRecord>> {
  const { threejsService } = Services;
  const selected = new Set(threejsService.getSelectedObjectUUIDs());
  const objects: Record<string, ObjectRecord> = {};
  for (const object of threejsService.getAllRealObjects()) {
    if (!selected.has(object.uuid)) continue;
    objects[object.uuid] = await threejsService.getObjectMetadataWithGeometryStructure(object);
  }
  return objects;
}

/** Asks for the name and the folder of a package made of the selected objects, and hands it over. */
export async function openSaveObjectsDialog(
  title: string,
  save: (objectsPackage: ContentMetadata) => Promise<void>,
  folderAdded: () => Promise<void>,
): Promise<void> {
  const { dialogsHelper, mainService, threejsService } = Services;
  const showAgain = prepareForPicture();
  let objects: Record<string, ObjectRecord>;
  let folders: FolderRecord[];
  // No dialog exists yet whose end could restore the scene, so a failure here has to do it before
  // the error goes on to the caller.
  try {
    objects = await packSelectedObjects();
    folders = await loadFolders();
  } catch (error) {
    showAgain();
    throw error;
  }

  let isSaving = false;
  const model = {
    title,
    objectName: Object.values(objects).at(-1)?.name ?? '',
    folderName: '',
    selectedFolder: { key: '', name: '' },
    changeName: () => {},
    folderOption: {
      settings: folders.map(toOption),
      valueChanged(event: Event) {
        const { value } = event.currentTarget as HTMLSelectElement;
        // The select gives only the key, so the name is looked up among the options; it is empty
        // when none matches.
        const name = model.folderOption.settings.find(({ key }) => key === value)?.name ?? '';
        model.selectedFolder = { key: value, name };
      },
      async addFolder(event?: Event) {
        stopEvent(event);
        await addTypedFolder();
      },
    },
    showFolderOption: false,
    showOptions: {
      enable: () => {
        model.showFolderOption = true;
      },
      disable: () => {
        model.showFolderOption = false;
      },
    },
    async save(event?: Event) {
      stopEvent(event);
      // The pictures take a moment, in which the dialog is still open.
      if (isSaving || !hasName(model.objectName, text('messages/nameCanNotBeBlank'))) return;
      isSaving = true;
      // Comes before the pictures, so that a folder that can't be made leaves the dialog open and
      // the lock released for another try.
      if (!(await addTypedFolder())) {
        isSaving = false;
        return;
      }
      const { image, imageHQ } = await takePicturesOf(threejsService.getSelectedObjects());
      // Closing brings the hidden objects back, so the pictures must be finished by now.
      await close();
      await save({
        objects,
        name: model.objectName,
        imageUrl: image,
        imageUrlHQ: imageHQ,
        key: String(Date.now()),
        gridSettings: mainService.getGridSettings(),
        folderKey: model.selectedFolder.key || undefined,
      }).catch(globalThis.reportAppError);
    },
    closePopup: () => close(),
  };
  /** False when there is a name, but no folder of that name could be made. */
  const addTypedFolder = async (): Promise<boolean> => {
    const name = model.folderName.trim();
    // No typed name is no failure: the folder picked from the list, if there is one, stays in use.
    if (!name) return true;
    let added: FolderRecord | undefined;
    await runFolderAction('Adding folder...', async () => {
      added = await createFolder(name);
    });
    if (!added) {
      tellAboutFolders('failedFolderAction');
      return false;
    }
    model.folderName = '';
    model.folderOption.settings = (await loadFolders()).map(toOption);
    // The list shows only what it has.
    model.selectedFolder = added;
    await folderAdded();
    tellAboutFolders('createdFolderSuccessfully');
    return true;
  };
  const close = (): Promise<void> => dialog.close();
  const dialog = dialogsHelper.openCustomDialog({
    modalId: 'saveObjectModal',
    templateUrl: '~currentDeployment/modules/project/templates/save-object.html',
    backdrop: false,
    keyboard: false,
    model,
    keys: { esc: () => close() },
  });
  // Also a dialog that couldn't open gives the scene back.
  dialog.result.then(showAgain, showAgain);
}
