import { Services } from '../../core/services';
import { reasonOf, text } from '../../core/texts';
import { saveFile } from '../../exchange/saveFile';
import type { Canvas } from './projectionsService_canvas';

/** All layers but that of the handles, on white: readers draw grey seams where see-through pictures end. */
function flatten(canvas: Canvas): HTMLCanvasElement {
  const layers = canvas.stage.getLayers().filter((layer) => layer !== canvas.transformerLayer);
  const { width, height } = canvas.rootLayer.getNativeCanvasElement();
  const picture = Object.assign(document.createElement('canvas'), { width, height });
  const pen = picture.getContext('2d', { alpha: false });
  if (!pen) throw new Error('The browser gives no canvas to draw the page on.');
  pen.fillStyle = 'white';
  pen.fillRect(0, 0, width, height);
  for (const layer of layers) pen.drawImage(layer.draw().getNativeCanvasElement(), 0, 0);
  return picture;
}

/** One page, as large as the sheet. */
async function writePdf(canvas: Canvas): Promise<Blob> {
  const { jsPDF } = await import('jspdf');
  const { width, height } = canvas.getMMSize();
  const orientation = width > height ? 'landscape' : 'portrait';
  const file = new jsPDF({ unit: 'mm', format: [width, height], orientation, compress: true });
  const picture = flatten(canvas);
  // Its pixels are whole; the sheet ends within the last one.
  const perPixel = 1 / (canvas.scale * canvas.rootLayer.getCanvas().getPixelRatio());
  file.addImage(picture, 'PNG', 0, 0, picture.width * perPixel, picture.height * perPixel, undefined, 'FAST');
  return file.output('blob');
}

export async function exportSheet(canvas: Canvas): Promise<void> {
  try {
    await canvas.whenRendered();
    await saveFile(await writePdf(canvas), 'drawing.pdf');
  } catch (error) {
    const reason = reasonOf(error);
    Services.notificationsManager.error(text('projections/exportFailed', { reason }), undefined, true);
  }
}
