import type { TraceSettings } from '../../../libs/potrace/messages';
import { delay } from '../../core/delay';
import { Services } from '../../core/services';
import { reasonOf } from '../../core/texts';
import { dismissQuietly, holdKeyboard, openCustomDialog } from './customDialog';
import { loadImage } from './imageFiles';

/** How a picture is traced; the tracer takes the first, fourth and last as tenths. */
const INITIAL_PARAMETERS: TraceSettings = {
  blacklevel: 5,
  invert: false,
  turdsize: 2,
  alphamax: 10,
  unit: 10,
  turnpolicy: 'minority',
  longcurve: false,
  opttolerance: 2,
};

/** Asks how a picture becomes outlines, with a preview after every change. */
export async function convertImageToSVGDialog(imageSource: string): Promise<string | false | undefined> {
  let outlines: string | undefined;
  let image: HTMLImageElement | undefined;
  let tracing = Promise.resolve();
  const model = {
    title: ' Convert Image ',
    parameters: { ...INITIAL_PARAMETERS },
    preview: '',
    refreshPreview() {
      // Tab moves the keys on first, and the progress dialog gives them back to where they are.
      tracing = delay(0).then(trace);
    },
    convert: () => void tracing.then(() => modal.close(outlines)),
    closePopup: () => dismissQuietly(modal, false),
  };

  async function trace(): Promise<void> {
    if (!image) return;
    const operation = Services.blockingService.blockForLongOperation('Processing image', false);
    model.preview = '';
    outlines = undefined;
    try {
      const { imgToBmpArrayBuffer, convertToSVG } = THREEkv.ImageUtils;
      const traced = await convertToSVG(await imgToBmpArrayBuffer(image), model.parameters);
      if (typeof traced === 'object') {
        outlines = traced.svg;
        model.preview = traced.src;
      }
    } catch (error) {
      globalThis.reportAppError(error);
    } finally {
      operation.markAsCompleted();
    }
  }

  const modal = openCustomDialog<string | undefined>({
    modalId: 'load-image-modal',
    backdrop: false,
    keyboard: false,
    templateUrl: 'ui/dialogs/convert-image-to-svg-dialog.html',
    model,
  });
  holdKeyboard(modal, { esc: () => dismissQuietly(modal, false) });
  modal.opened
    .then(() => loadImage(imageSource))
    .then((loaded) => {
      image = loaded;
      model.refreshPreview();
    })
    .catch((error) => Services.notificationsManager.error(reasonOf(error)));
  const { result, isDismiss } = await modal.result;
  return isDismiss ? false : result;
}
