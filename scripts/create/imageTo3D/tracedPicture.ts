import type { Vector2 } from 'three';
import { SVGLoader } from 'three/examples/jsm/loaders/SVGLoader.js';
import { blurPixels } from '../../../kernel/materials/imageFilters';
import type { Pixels } from '../../../kernel/shapes/relief';
import type { TraceSettings } from '../../../libs/potrace/messages';
import { text } from '../../core/texts';
import { loadImage } from '../../ui/dialogs/imageFiles';
import { ImageUtils } from '../imageUtils';
import type { PictureSource } from './imageTo3D';

const WORKING_SIZE = 512;
/** Larger pictures take seconds and hundreds of megabytes, for an outline that is brought to 512 anyway. */
const LARGEST_TRACED = 2048;
const MOST_POINTS = 100_000;

interface Outlines {
  key: string;
  points: Vector2[][];
  /** The outline itself, as a picture. */
  src: string;
}

/** With its longer side at the size. */
function drawAt(image: HTMLImageElement, size: number): ImageData {
  const { naturalWidth, naturalHeight } = image;
  const longer = Math.max(naturalWidth, naturalHeight);
  const [width, height] = [naturalWidth, naturalHeight].map((side) => Math.max(1, Math.floor((size * side) / longer)));
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
  if (!context) throw new Error(`A picture of ${width} × ${height} pixels could not be drawn.`);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
}

/** A picture that the user gave, with what was made of it last. */
export class TracedPicture implements PictureSource {
  #blurred: { blur: number; pixels: Pixels } | undefined;
  #outlines: Outlines | undefined;

  private constructor(
    readonly name: string,
    readonly src: string,
    readonly image: HTMLImageElement,
  ) {}

  /** Rejects when the browser can't read it. */
  static async load(name: string, src: string): Promise<TracedPicture> {
    const image = await loadImage(src);
    if (image.naturalWidth * image.naturalHeight === 0) throw new Error('The picture has no size.');
    return new TracedPicture(name, src, image);
  }

  get outlineSrc(): string | undefined {
    return this.#outlines?.src;
  }

  readPixels(blur: number): Pixels {
    if (this.#blurred?.blur !== blur) {
      const pixels = drawAt(this.image, WORKING_SIZE);
      blurPixels(pixels, blur);
      this.#blurred = { blur, pixels };
    }
    return this.#blurred.pixels;
  }

  async trace(settings: TraceSettings): Promise<Vector2[][]> {
    const key = JSON.stringify(settings);
    if (this.#outlines?.key !== key) this.#outlines = { key, ...(await this.#trace(settings)) };
    return this.#outlines.points;
  }

  async #trace(settings: TraceSettings): Promise<Pick<Outlines, 'points' | 'src'>> {
    const { naturalWidth, naturalHeight } = this.image;
    const longer = Math.max(naturalWidth, naturalHeight);
    const shrinking = Math.min(1, LARGEST_TRACED / longer);
    const image = shrinking < 1 ? await loadImage(await ImageUtils.scaleImage(this.src, LARGEST_TRACED)) : this.image;
    // Speckles are counted in pixels, which have become fewer.
    const turdsize = Math.round(settings.turdsize * shrinking ** 2);
    const bitmap = await ImageUtils.imgToBmpArrayBuffer(image);
    const traced = await ImageUtils.convertToSVG(bitmap, { ...settings, turdsize });
    if (traced === 'error') throw new Error(text('picture/notTraced'));
    const scale = WORKING_SIZE / (longer * shrinking);
    const points = new SVGLoader()
      .parse(traced.svg)
      .paths.flatMap(({ subPaths }) => subPaths.map((path) => path.getPoints()))
      .map((outline) => outline.map((point) => point.set(point.x * scale, -point.y * scale)));
    const amount = points.reduce((sum, { length }) => sum + length, 0);
    if (amount > MOST_POINTS) throw new Error(text('picture/tooManyPoints'));
    return { points, src: traced.src };
  }
}
