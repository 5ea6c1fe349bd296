/*
 * Asks for a name under which to save a project again and answers with what the caller's save
 * gives back. The dialog opens with an empty name, checks what is typed and closes before saving
 * starts. Closing it without saving answers null.
 */
import { Services } from '../core/services';
import type { DataListingItemWithImage } from '../storage/storedContent';
import { isNameFree } from './newProjectDialog';
import { hasName, stopEvent } from './newProjectForm';

/** Asks for the new name; null when the dialog is left or the project could not be saved. */
export function openSaveAsDialog(
  oldName: string,
  save: (name: string) => Promise<DataListingItemWithImage | null>,
): Promise<DataListingItemWithImage | null> {
  return new Promise((resolve) => {
    let isSaving = false;
    const model = {
      projectSaveConfig: { oldName, name: '' },
      async saveProjectAs(event?: Event) {
        stopEvent(event);
        const name = model.projectSaveConfig.name.trim();
        if (isSaving || !hasName(name, 'Please give new project a name') || !isNameFree(name)) return;
        // Set before closing, as the closing callback would otherwise resolve with null first, and
        // a promise keeps its first answer.
        isSaving = true;
        await dialog.close();
        resolve(await save(name));
      },
      goBack: () => dialog.dismiss(),
    };
    const dialog = Services.dialogsHelper.openCustomDialog({
      modalId: 'save-as-project-popup',
      backdrop: false,
      keyboard: false,
      templateUrl: '~currentDeployment/modules/project/templates/save-as-project-popup.html',
      model,
    });
    dialog.callbacks.closing.add(() => {
      if (!isSaving) resolve(null);
    });
  });
}
