import { Services } from '../../core/services';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { ModalHandle } from '../../ui/dialogs/modalsProvider';

const TEMPLATES = '~currentDeployment/modules/tools/loft/templates';

let isOpen = false;

function open(name: string, choices: (close: () => Promise<unknown>) => { cancel(): Promise<void> }): void {
  if (isOpen) return;
  isOpen = true;
  const model = choices(() => dialog.close());
  const dialog: ModalHandle = Services.dialogsHelper.openCustomDialog({
    modalId: name,
    templateUrl: `${TEMPLATES}/${name}.html`,
    keyboard: false,
    model,
    keys: { esc: model.cancel },
  });
  const closed = () => {
    isOpen = false;
  };
  dialog.result.then(closed, closed);
}

/** The outlines have so many edges that a loft through them would take long and look rough. */
export function offerConversion(convert: () => void, cancel: () => void): void {
  open('loft-conversion-modal', (close) => ({
    isTutorialPlaying: isTutorialPlaying(),
    async convert() {
      await close();
      convert();
    },
    async cancel() {
      if (isTutorialPlaying()) return;
      await close();
      cancel();
    },
  }));
}

export function explainSolids(cancel: () => void): void {
  open('loft-solids-modal', (close) => ({
    async cancel() {
      await close();
      cancel();
    },
  }));
}
