import { Services } from '../../core/services';

interface HistoryPicture {
  objName: string;
  actionName: string;
  /** The address of the large picture. */
  hqImage: string;
}

/** Shows how the scene looked after a step of the history. */
export function openHistoryPicture(model: HistoryPicture): void {
  Services.dialogsHelper.openCustomDialog({
    modalId: 'history-panel-image-modal',
    backdrop: false,
    keyboard: false,
    templateUrl: 'historypanel-fullscreen.html',
    model,
  });
}
