import { THREEkv } from '../../kernel/base/namespace';
import { writeBitmap } from '../../libs/potrace/bitmap';
import { traceInWorker } from '../../libs/potrace/client';
import type { TraceSettings } from '../../libs/potrace/messages';
import { Services } from '../core/services';
import { drawAtSize, readAsDataUrl, scaleImage } from '../ui/dialogs/imageFiles';

const TRACER = '~currentDeployment/libs/potrace/potrace';

interface TracedImage {
  /** As the tracer wrote it. */
  svg: string;
  /** The same as a data URL, to be shown. */
  src: string;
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

  scaleImage,
};

declare module '../../kernel/base/namespace' {
  interface KernelMembers {
    ImageUtils: typeof ImageUtils;
  }
}

THREEkv.ImageUtils = ImageUtils;
