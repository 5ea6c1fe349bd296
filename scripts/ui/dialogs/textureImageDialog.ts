import { Services } from '../../core/services';
import { saveFile } from '../../exchange/saveFile';
import { dismissQuietly, openCustomDialog } from './customDialog';

const FILE_NAME = 'texture.png';
const RESOLUTIONS = [256, 512, 1024, 2048, 4096].map((side) => ({ label: `${side} x ${side}`, value: String(side) }));

export async function openSaveTextureImageDialog(): Promise<void> {
  const model = {
    title: ' Download Image ',
    resolutions: RESOLUTIONS,
    resolution: '256',
    transparentBackground: false,
    async download() {
      // At once, or the second half of a double click would save the picture again.
      dismissQuietly(modal);
      const side = Number(model.resolution);
      const image = await Services.uvUnwrappingService.getImage({
        width: side,
        height: side,
        transparentBackground: model.transparentBackground,
      });
      await saveFile(image, FILE_NAME);
    },
    closePopup: () => dismissQuietly(modal, false),
  };
  const modal = openCustomDialog({
    modalId: 'load-image-modal',
    backdrop: false,
    keyboard: false,
    templateUrl: 'ui/dialogs/download-texture-image-dialog.html',
    model,
  });
  await modal.result;
}
