import { dismissQuietly, openCustomDialog } from './customDialog';

/** Whether a tool's changes may go. */
export async function askToDiscardChanges(): Promise<'discardChanges' | 'cancelChanges'> {
  const modal = openCustomDialog({
    modalId: 'discard-confirmation-modal',
    backdrop: false,
    keyboard: false,
    templateUrl: 'ui/dialogs/discard-confirmation.html',
    model: {
      discard: () => dismissQuietly(modal, true),
      cancel: () => dismissQuietly(modal, false),
    },
  });
  const { result } = await modal.result;
  return result === true ? 'discardChanges' : 'cancelChanges';
}
