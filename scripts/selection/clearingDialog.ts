import { storeText } from '../core/localStore';
import { Services } from '../core/services';

const TEMPLATE = '~currentDeployment/modules/selection/templates/selectionMode-message-modal.html';

interface ClearingQuestion {
  /** Under which the user's "don't ask again" is kept. */
  storageKey: 'changeSelectionModeMessage' | 'deselectRegionMessage';
  message: string;
  secondMessage?: string;
}

/** Whether the user has said that the question needn't be asked. */
export const isAnswered = ({ storageKey }: Pick<ClearingQuestion, 'storageKey'>): boolean =>
  localStorage.getItem(storageKey) === 'true';

/** Asks before picked regions are lost. Ends with false when the dialog is left in any other way than by agreeing. */
export async function askToClearRegions({ storageKey, message, secondMessage }: ClearingQuestion): Promise<boolean> {
  const close = (isAgreed: boolean) => void dialog.close(isAgreed);
  const model = {
    rememberMeValue: isAnswered({ storageKey }),
    messageText: message,
    showSecondMessage: Boolean(secondMessage),
    secondMessageText: secondMessage ?? '',
    changeRememberMe(event: Event) {
      if (event.target instanceof HTMLInputElement) storeText(storageKey, String(event.target.checked));
    },
    closePopup: () => close(false),
    changeSelectionMode: () => close(true),
  };
  const dialog = Services.dialogsHelper.openCustomDialog({
    modalId: 'warning-selection-modal',
    templateUrl: TEMPLATE,
    backdrop: false,
    keyboard: false,
    model,
  });
  return (await dialog.result).result === true;
}
