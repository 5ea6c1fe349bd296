import { Services } from '../core/services';
import { reasonOf } from '../core/texts';
import type { BrowsableListItemEntry } from './browsableListItemEntry';

const NOT_LOGGED_IN = 'not logged in my mini factory';

function openLoginDialog(): void {
  const { dialogsHelper, myMiniFactoryService } = Services;
  const close = () => dialog.close();
  const dialog = dialogsHelper.openCustomDialog({
    modalId: 'mmf-login-modal',
    templateUrl: '~currentDeployment/modules/myMiniFactory/templates/mmf-login-modal.html',
    backdrop: false,
    keyboard: false,
    model: {
      cancel: close,
      loginToMMF: () => {
        myMiniFactoryService.authenticate(false);
        return close();
      },
    },
  });
}

/** Hands the item's first object to the upload dialog of the marketplace. */
export async function shareListItem({ list, key }: BrowsableListItemEntry): Promise<void> {
  const { myMiniFactoryService, myMiniFactoryPanelService, notificationsManager, localizationService } = Services;
  try {
    await myMiniFactoryService.getUserDetails();
  } catch (error) {
    const reason = reasonOf(error);
    if (reason === NOT_LOGGED_IN) openLoginDialog();
    else notificationsManager.error(reason, undefined, true);
    return;
  }
  const geometry = await list.loadItemForSharing(key).catch(globalThis.reportAppError);
  if (geometry) myMiniFactoryPanelService.saveObjectFromLibrary(geometry);
  else if (geometry === false) {
    notificationsManager.warning(localizationService.tryResolveString('messages/loadOperationCanceled'));
  }
}
