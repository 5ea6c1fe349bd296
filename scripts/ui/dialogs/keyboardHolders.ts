import { Services } from '../../core/services';
import type { ModalKeyMap } from '../keys/hotKeysService';

/** The open dialogs' keys, the one in front last. */
const holders: ModalKeyMap[] = [];

/** Gives the keyboard to a dialog; the answered function gives it back to the dialog behind it, or to the editor. */
export function takeKeyboard(keys: ModalKeyMap): () => void {
  const { hotKeysService } = Services;
  holders.push(keys);
  hotKeysService.enterModalMode(keys);
  return () => {
    const index = holders.indexOf(keys);
    if (index < 0) return;
    holders.splice(index, 1);
    const next = holders.at(-1);
    if (next) hotKeysService.enterModalMode(next);
    else hotKeysService.leaveModalMode();
  };
}
