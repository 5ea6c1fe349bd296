import { storeText } from '../core/localStore';
import { Services } from '../core/services';

const SILENCED = 'outOfSceneWarning';

/** Several objects can be moved back one after the other. */
let isOpen = false;

/** Tells that an object was moved back into the workspace, unless the user has heard enough of it. */
export function warnOutOfScene(): void {
  if (isOpen || localStorage.getItem(SILENCED) === 'true') return;
  const { dialogsHelper, hotKeysService, workspaceService } = Services;
  const close = () => {
    isOpen = false;
    hotKeysService.leaveModalMode();
    modal.dismiss(false).catch(() => {});
  };
  const model = {
    rememberMeValue: false,
    changeRememberMe: () => storeText(SILENCED, String(model.rememberMeValue)),
    closePopup: close,
    openWorkspaceSettings() {
      workspaceService.openWorkspaceDialog();
      close();
    },
  };
  const modal = dialogsHelper.openCustomDialog({
    modalId: 'report-issue-modal',
    backdrop: false,
    keyboard: false,
    templateUrl: 'out-of-scene-message-modal.html',
    model,
  });
  hotKeysService.enterModalMode({ esc: close });
  isOpen = true;
}
