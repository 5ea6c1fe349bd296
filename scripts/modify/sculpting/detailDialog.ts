import { Services } from '../../core/services';
import { HIGHEST_DETAIL_LEVEL } from './sculptingService';

const SUGGESTED_LEVEL = 6;

export async function askToAddDetail(): Promise<{ addsDetail: boolean; segments: number }> {
  const model = {
    segments: SUGGESTED_LEVEL,
    mostSegments: HIGHEST_DETAIL_LEVEL,
    add: (event?: Event) => {
      event?.preventDefault();
      void dialog.close(true);
    },
    close: () => void dialog.close(false),
  };
  const dialog = Services.dialogsHelper.openCustomDialog<boolean>({
    modalId: 'warning-selection-modal',
    templateUrl: '~currentDeployment/modules/sculpting/templates/sculpting-message-modal.html',
    backdrop: false,
    keyboard: false,
    model,
    keys: { esc: model.close },
  });
  const { result } = await dialog.result;
  return { addsDetail: result === true, segments: Number(model.segments) };
}
