import { Services } from '../../core/services';
import type { ModalKeyMap } from '../keys/hotKeysService';
import { takeKeyboard } from './keyboardHolders';
import type { ModalHandle, ModalSettings } from './modalsProvider';

export interface CustomDialogSettings extends ModalSettings {
  /** The dialog's own keys; without them Esc dismisses it. */
  keys?: ModalKeyMap;
}

/**
 * Only what a custom dialog may settle itself reaches the modal; a click beside it does nothing unless asked for. No
 * hot key acts on the editor behind it.
 */
export function openCustomDialog<Value = unknown>(settings: CustomDialogSettings): ModalHandle<Value> {
  const { modalId, backdrop, template, templateUrl, model, keyboard, size, sizeClass, keys } = settings;
  const modal = Services.modalsProvider.open<Value>({
    modalId,
    backdrop,
    template,
    templateUrl,
    model,
    keyboard,
    size,
    sizeClass,
  });
  holdKeyboard(modal, keys ?? (keyboard ? {} : { esc: () => dismissQuietly(modal, false) }));
  return modal;
}

/** The dialog has the keyboard until it ends, whichever way that happens. */
export function holdKeyboard(modal: ModalHandle, keys: ModalKeyMap): void {
  const release = takeKeyboard(keys);
  modal.result.then(release, release);
}

/** The standard way out by a button: nothing refuses it, so nobody waits for it. */
export function dismissQuietly(modal: ModalHandle, reason?: unknown): void {
  modal.dismiss(reason).catch(() => {});
}

export function readText(key: string, fallback = ''): string {
  return Services.localizationService.tryResolveString(key) || fallback;
}

export const isTutorialPlaying = () => Services.tutorialModeService.isTutorialMode();
