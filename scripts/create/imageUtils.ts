import { THREEkv } from '../../kernel/base/namespace';
import { writeBitmap } from '../../libs/potrace/bitmap';
import { traceInWorker } from '../../libs/potrace/client';
import type { TraceSettings } from '../../libs/potrace/messages';
import { Services } from '../core/services';
import { loadImage, readAsDataUrl } from '../ui/dialogs/imageFiles';

const TRACER = '~currentDeployment/libs/potrace/potrace';

interface TracedImage {
  /** As the tracer wrote it. */
  svg: string;
  /** The same as a data URL, to be shown. */
  src: string;
}

function drawAtSize(image: HTMLImageElement, width: number, height: number): CanvasRenderingContext2D {
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
  if (!context) throw new Error(`A picture of ${width} × ${height} pixels could not be drawn.`);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  return context;
}

function toPicture(svg: string): Promise<string> {
  const { documentElement } = new DOMParser().parseFromString(svg, 'image/svg+xml');
  return readAsDataUrl(new Blob([new XMLSerializer().serializeToString(documentElement)], { type: 'image/svg+xml' }));
}

/** Turns pictures into outlines. */
export const ImageUtils = {
  async imgToBmpArrayBuffer(image: HTMLImageElement): Promise<ArrayBuffer> {
    const { naturalWidth: width, naturalHeight: height } = image;
    return writeBitmap(drawAtSize(image, width, height).getImageData(0, 0, width, height));
  },

  /** `blacklevel`, `alphamax` and `opttolerance` come in tenths. "error" when the picture could not be traced. */
  async convertToSVG(buffer: ArrayBuffer, given: TraceSettings): Promise<TracedImage | 'error'> {
    const { invert, turnpolicy, turdsize, longcurve, unit } = given;
    const tenths = {
      blacklevel: given.blacklevel / 10,
      alphamax: given.alphamax / 10,
      opttolerance: given.opttolerance / 10,
    };
    const settings = { invert, turnpolicy, turdsize, longcurve, unit, ...tenths };
    try {
      const svg = await traceInWorker(
        Services.siteLoader.resolveDeploymentUrl(TRACER),
        { buffer, settings },
        globalThis.reportAppWarning,
      );
      return { svg, src: await toPicture(svg) };
    } catch (error) {
      globalThis.reportAppError(error);
      return 'error';
    }
  },

  /** The picture with its longer side brought to the size, as a PNG data URL. */
  async scaleImage(source: string, size: number): Promise<string> {
    const image = await loadImage(source);
    const sides = [image.naturalWidth, image.naturalHeight];
    const [width, height] = sides.map((side) => Math.max(1, Math.round((side * size) / Math.max(...sides))));
    return drawAtSize(image, width, height).canvas.toDataURL('image/png');
  },
};

declare module '../../kernel/base/namespace' {
  interface KernelMembers {
    ImageUtils: typeof ImageUtils;
  }
}

THREEkv.ImageUtils = ImageUtils;
