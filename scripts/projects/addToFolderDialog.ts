import { Services } from '../core/services';
import type { BrowsableListItemEntry } from './browsableListItemEntry';
import { createFolder, type FolderRecord, runFolderAction, tellAboutFolders } from './folders';
import { stopEvent } from './newProjectForm';

const TEMPLATES = '~currentDeployment/modules/project/templates';

interface FolderChoice extends FolderRecord {
  active: boolean;
}

/** Opens a dialog that Esc closes; the keyboard is its own meanwhile. */
export function openFolderDialog(modalId: string, template: string, model: object, onClose?: () => void) {
  const dialog = Services.dialogsHelper.openCustomDialog({
    modalId,
    templateUrl: `${TEMPLATES}/${template}.html`,
    backdrop: false,
    keyboard: false,
    model,
    keys: { esc: () => close() },
  });
  const close = async () => {
    await dialog.close();
    onClose?.();
  };
  return close;
}

function openNewFolderDialog(entry: BrowsableListItemEntry, folders: FolderChoice[]): void {
  const model = {
    folderName: '',
    folderText: () => 'Add folder',
    title: 'Add folder',
    disableMoveHere: false,
    addState: true,
    async save(event?: Event) {
      stopEvent(event);
      const name = model.folderName.trim();
      if (!name) return tellAboutFolders('failedFolderAction');
      const isCreated = await runFolderAction('Adding folder...', async () => {
        folders.push({ ...(await createFolder(name)), active: false });
      });
      if (!isCreated) return tellAboutFolders('failedFolderAction');
      await close();
      await entry.list.panel?.refreshFolders();
      tellAboutFolders('createdFolderSuccessfully');
    },
    closePopup: () => close(),
  };
  const close = openFolderDialog('addNewFolderModal', 'add-new-folder', model);
}

/** Puts an item of a list into one of the user's folders. */
export function openAddToFolderDialog(entry: BrowsableListItemEntry): void {
  const folderElement: FolderChoice[] = [...entry.list.folders.values()].map((folder) => ({
    ...folder,
    active: false,
  }));
  const model = {
    folderElement,
    activeFolderName: '',
    activeFolderKey: '',
    disableMoveHere: false,
    selectFolder(event: Event) {
      const key = (event.currentTarget as HTMLElement).dataset['key'] ?? '';
      for (const folder of folderElement) folder.active = folder.key === key;
      model.activeFolderKey = key;
      model.activeFolderName = folderElement.find((folder) => folder.active)?.name ?? '';
      model.disableMoveHere = true;
    },
    async updateFolder() {
      const { activeFolderKey, activeFolderName } = model;
      await close();
      await entry.list.updateFolderByKey(entry.key, activeFolderKey, activeFolderName);
    },
    openAddNewFolderModal: () => openNewFolderDialog(entry, folderElement),
    closePopup: () => close(),
  };
  const close = openFolderDialog('object-sharing-modal', 'add-to-folder', model);
}
