import { THREEkv } from '../../../kernel/base/namespace';
import { storeText } from '../../core/localStore';
import { Services } from '../../core/services';
import { isTutorialAtWork } from '../../tools/tutorialGate';

const TEMPLATE = '~currentDeployment/modules/selection/templates/wireframe-message-modal.html';
const STORAGE_KEY = 'wireframeModeMessage';

let wasShown = false;

/** A tutorial would neither record the change of view nor allow it. */
export const isWireframeMessageDue = (): boolean =>
  !wasShown &&
  !isTutorialAtWork() &&
  THREEkv.RENDERING_MODE !== 'combined' &&
  localStorage.getItem(STORAGE_KEY) !== 'true';

/** Offers the view in which faces and edges both show; ends when the dialog does. */
export async function showWireframeMessage(): Promise<void> {
  wasShown = true;
  const closePopup = () => void dialog.close();
  const model = {
    rememberMeValue: false,
    changeRememberMe: () => storeText(STORAGE_KEY, String(model.rememberMeValue)),
    closePopup,
    changeRenderMode() {
      Services.sceneViewService.tryActivateRenderMode('combined');
      storeText(STORAGE_KEY, 'true');
      closePopup();
    },
  };
  const dialog = Services.dialogsHelper.openCustomDialog({
    modalId: 'report-issue-modal',
    templateUrl: TEMPLATE,
    backdrop: false,
    keyboard: false,
    keys: { esc: closePopup },
    model,
  });
  // It is only an offer: when it can't be loaded, what was clicked goes on.
  await dialog.result.catch(() => {});
}
