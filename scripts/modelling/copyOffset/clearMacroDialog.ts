/*
 * Shows a modal that asks whether to clear the macro, offers to save it first, and leaves the
 * clearing and saving themselves to the two callbacks of the caller.
 */
import { Services } from '../../core/services';
import { isTutorialPlaying, performGated } from '../../tools/tutorialGate';
import type { TutorialModeService } from '../../tutorials/tutorialModeService';

const TEMPLATE = '~currentDeployment/modules/tools/copyOffset/templates/clear-macro-modal.html';

/** The part of an action that a playing tutorial refuses by name. */
export const gateOf = (action: string, isExpected: (player: TutorialModeService) => boolean = () => false) => ({
  isExpected,
  warning: 'messages/tutorials/actionBlockedByTutorial',
  warningValues: { action },
});

/** Asks whether the macro is to be cleared, and saved before. */
export function askToClearMacro(clear: () => void, save: () => Promise<void>): void {
  // Refers to a dialog that is declared further down, which works because the buttons can call
  // this only after the dialog has been opened.
  const clearAndClose = () => {
    clear();
    return dialog.close();
  };
  const saveAndClear = async () => {
    // Saving is awaited first: if it fails, the macro is not cleared and the dialog stays open.
    await save();
    await clearAndClose();
  };
  const model = {
    clear() {
      void clearAndClose();
      // Reported after the clearing has been started, so the tutorial moves on with the macro
      // already emptied.
      if (isTutorialPlaying()) Services.tutorialModeService.validateButtonPress('clearPopUp');
    },
    saveAndClear: () => performGated({ ...gateOf('Clear and Save'), perform: saveAndClear }),
    cancel: (): Promise<void> => performGated({ ...gateOf('Cancel'), perform: () => dialog.close() }),
  };
  const dialog = Services.dialogsHelper.openCustomDialog({
    modalId: 'clear-macro-modal',
    templateUrl: TEMPLATE,
    backdrop: false,
    keyboard: false,
    model,
  });
}
