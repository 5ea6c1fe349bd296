import { saveFile } from '../../exchange/saveFile';
import { longWork } from '../../tools/longWork';
import { BaseView } from './baseView';
import { DetailView2 } from './detailViews';
import { writePdfPage } from './pdfPage';
import type { Canvas } from './projectionsService_canvas';
import { SectionView2 } from './sectionViews';
import { tellFailedRender, VIEW_BLENDING } from './viewPicture';

/** 200 to the inch. */
const DOTS_PER_MILLIMETRE = 200 / 25.4;
/** No browser has a wider canvas. */
const MOST_DOTS = 16_000;
const STRIP = 1000;
/** A larger view would take more memory than it is worth. */
const MOST_IMAGE_DOTS = 5000;

/** Views have the pixels for the screen; large ones and those that a detail magnifies need more on paper. */
function sharpenViews({ objects }: Canvas): void {
  const details = objects.filter((object) => object instanceof DetailView2);
  for (const view of objects.filter((object) => object instanceof BaseView || object instanceof SectionView2)) {
    const magnified = details.map(({ detail1 }) => (detail1.view === view ? detail1._viewScale : 1));
    const dots = view.getSheetSize().width * Math.max(1, ...magnified) * DOTS_PER_MILLIMETRE;
    const side = Math.min(MOST_IMAGE_DOTS, Math.ceil(dots));
    if (!view._image || view._image.width >= side) continue;
    try {
      view.render(side);
    } catch (error) {
      // The image that is there does for the page as well.
      tellFailedRender(error);
    }
  }
}

/** All layers but that of the handles, in strips: no browser has a canvas for the whole of a large sheet. */
function* drawStrips({ stage, transformerLayer }: Canvas, pixelRatio: number, width: number, height: number) {
  const layers = stage.getLayers().filter((layer) => layer !== transformerLayer);
  for (let top = 0; top < height; top += STRIP) {
    const rows = Math.min(STRIP, height - top);
    const strip = Object.assign(document.createElement('canvas'), { width, height: rows });
    const pen = strip.getContext('2d', { alpha: false, willReadFrequently: true });
    if (!pen) throw new Error('The browser gives no canvas to draw the page on.');
    pen.fillStyle = 'white';
    pen.fillRect(0, 0, width, rows);
    // The library cuts off what is no whole pixel.
    const [across, down] = [width, rows].map((dots) => (dots + 0.5) / pixelRatio);
    const area = { x: 0, y: top / pixelRatio, width: across, height: down, pixelRatio };
    pen.globalCompositeOperation = VIEW_BLENDING;
    for (const layer of layers) pen.drawImage(layer.toCanvas(area), 0, 0);
    yield pen.getImageData(0, 0, width, rows).data;
  }
}

/** Paper has no colours here. */
function toGrey(pixels: Uint8ClampedArray): Uint8Array<ArrayBuffer> {
  const greys = new Uint8Array(pixels.length / 4);
  for (let at = 0; at < greys.length; at++) greys[at] = pixels[at * 4];
  return greys;
}

/** The whole sheet as it is laid out at the usual zoom, however large the user has it. */
function drawSheet(canvas: Canvas): { width: number; height: number; strips: Uint8Array<ArrayBuffer>[] } {
  return canvas.atUsualZoom(() => {
    const size = canvas.stage.size();
    const pixelRatio = Math.min(DOTS_PER_MILLIMETRE / canvas.scale, MOST_DOTS / size.width);
    const [width, height] = [size.width, size.height].map((side) => Math.round(side * pixelRatio));
    return { width, height, strips: [...drawStrips(canvas, pixelRatio, width, height)].map(toGrey) };
  });
}

/** One page, as large as the sheet. */
async function writePdf(canvas: Canvas): Promise<Blob> {
  const { width, height, strips } = drawSheet(canvas);
  const packing = new Blob(strips).stream().pipeThrough(new CompressionStream('deflate'));
  const data = new Uint8Array(await new Response(packing).arrayBuffer());
  const page = canvas.getMMSize();
  return writePdfPage(page.width, page.height, { width, height, data });
}

async function save(canvas: Canvas): Promise<void> {
  await canvas.whenRendered();
  sharpenViews(canvas);
  await canvas.whenRendered();
  await saveFile(await writePdf(canvas), 'drawing.pdf');
}

export function exportSheet(canvas: Canvas): Promise<void> {
  const work = {
    text: 'download/progressMessage',
    cancellable: false,
    run: () => save(canvas),
    failureText: 'projections/exportFailed',
  };
  // The user has been told.
  return longWork(work).catch(() => {});
}
