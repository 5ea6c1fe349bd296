import { Color, LinearSRGBColorSpace } from 'three';
import { THREEkv } from '../../../kernel/base/namespace';
import { Services } from '../../core/services';
import { saveFile } from '../../exchange/saveFile';
import { longWork } from '../../tools/longWork';
import { type GifPicture, planFrames } from './gifPlan';

export interface GifExportRequest {
  picture: GifPicture;
  fps: number;
  quality: number;
  looping: boolean;
  hideGrid: boolean;
  transparentBackground: boolean;
}

/** The film as the export needs it. */
export interface GifSource {
  getTotalTime(): number;
  getSpeedFactor(): number;
  /** The objects stand as at this time on return. */
  showAt(time: number): void;
}

/** The first row is the lowest. */
function turnOver(pixels: Uint8Array, rowLength: number): void {
  for (let low = 0, high = pixels.length - rowLength; low < high; low += rowLength, high -= rowLength) {
    const row = pixels.slice(low, low + rowLength);
    pixels.copyWithin(low, high, high + rowLength);
    pixels.set(row, high);
  }
}

/** Has the size and the look of the film until the answered function is called. */
function borrowView({ hideGrid, transparentBackground }: GifExportRequest): () => void {
  const { mainService, rendererService, viewportService } = Services;
  const scene = mainService.getMainScene();
  const grid = mainService.getGrid();
  const { background } = scene;
  const { visible } = grid;
  viewportService.stopAnimation();
  if (hideGrid) grid.visible = false;
  if (transparentBackground && !(background instanceof Color))
    scene.background = rendererService.renderer.getClearColor(new Color());
  return () => {
    scene.background = background;
    grid.visible = visible;
    const area = rendererService.canvas.parentElement;
    // The window may have another size by now.
    if (area) rendererService.renderer.setSize(area.offsetWidth, area.offsetHeight);
    viewportService.renderSingleScreenResize();
    viewportService.restartAnimation();
  };
}

/** The pixels are read in the task that draws them: the browser clears the canvas after it. */
function takeFrame({ canvas: size, crop }: GifPicture): Uint8Array {
  const { rendererService, viewportService } = Services;
  const { renderer, canvas } = rendererService;
  if (canvas.width !== size.width || canvas.height !== size.height) {
    renderer.setSize(size.width, size.height, false);
    viewportService.renderSingleScreenResize();
  }
  renderer.setRenderTarget(null);
  viewportService.renderSingleScreenWithoutPasses();
  const pixels = new Uint8Array(crop.width * crop.height * 4);
  const context = renderer.getContext();
  const bottom = size.height - crop.y - crop.height;
  context.readPixels(crop.x, bottom, crop.width, crop.height, context.RGBA, context.UNSIGNED_BYTE, pixels);
  turnOver(pixels, crop.width * 4);
  return pixels;
}

/** Ends early, and without a file, when the user cancels or a frame fails; either has been told then. */
export async function exportGif(request: GifExportRequest, film: GifSource): Promise<void> {
  const { delay, times } = planFrames(film.getTotalTime(), request.fps, film.getSpeedFactor());
  const { width, height } = request.picture.crop;
  await longWork({
    text: 'animation/gif/preparing',
    totalItems: times.length,
    showsTimeLeft: true,
    cancelText: 'animation/gif/cancelled',
    failureText: 'animation/gif/failed',
    async run(progress) {
      const giveBack = borrowView(request);
      try {
        const { background } = Services.mainService.getMainScene();
        const encoder = new THREEkv.GIFEncoder({
          width,
          height,
          delay,
          repeat: request.looping ? 0 : undefined,
          quality: request.quality,
          transparent:
            request.transparentBackground && background instanceof Color
              ? background.getHex(LinearSRGBColorSpace)
              : undefined,
        });
        for (const [at, time] of times.entries()) {
          film.showAt(time);
          encoder.addFrame(takeFrame(request.picture));
          progress.report(at + 1, times.length);
          // The progress is drawn, and a cancel heard.
          await new Promise((resolve) => setTimeout(resolve, 20));
          if (progress.aborting) return;
        }
        await saveFile(new Blob(encoder.finish(), { type: 'image/gif' }), 'download.gif');
      } finally {
        // First, for an object that can't be shown throws here again.
        giveBack();
        film.showAt(0);
      }
    },
  }).catch(() => {});
}
