/*
 * Blurs pictures and derives normal maps from them on the CPU. The canvas functions read RGBA
 * bytes from a 2D context, hand them to `blurPixels` or `computeNormalPixels`, and write the
 * result back or wrap it in a texture. The blur works on one line of one channel at a time, rows
 * before columns, and divides by means of the tables in `stackConst`. Loading the module also puts
 * its canvas and image functions on `THREEkv`.
 */
import { DataTexture } from 'three';
import { hooks } from '../base/hooks';
import { THREEkv } from '../base/namespace';

declare module '../base/namespace' {
  interface KernelMembers {
    stackBoxBlurCanvasRGB: typeof stackBoxBlurCanvasRGB;
    stackBoxBlurImage: typeof stackBoxBlurImage;
    stackConst: typeof stackConst;
    TextureUtils: { convertToNormalMap: typeof convertToNormalMap };
  }
}

type Canvas = HTMLCanvasElement | OffscreenCanvas;
type Pixels = Pick<ImageData, 'data' | 'width' | 'height'>;

const LARGEST_RADIUS = 254;
const MOST_ITERATIONS = 3;
/**
 * The products must stay below 2^32, because `>>>` drops higher bits. The widest white window just
 * fits: 509 × 255 × 32962 = 4278302790, which shifts down to 255.
 */
const SHIFT = 24;
/** Pixels on either side that a slope is read from. */
const SLOPE_REACH = 3;

/** Per radius, (sum × multiplier) >>> shift is the mean of 2r + 1 values. */
const stackConst = {
  mul_table: Array.from({ length: LARGEST_RADIUS + 1 }, (_, radius) => Math.ceil(2 ** SHIFT / (2 * radius + 1))),
  shg_table: new Array<number>(LARGEST_RADIUS + 1).fill(SHIFT),
};

/** One channel of one row or column, with a running sum; `line` keeps the values that are written over. */
function blurLine(data: Uint8ClampedArray, start: number, stride: number, line: Uint8Array, radius: number): void {
  const last = line.length - 1;
  const multiplier = stackConst.mul_table[radius];
  const shift = stackConst.shg_table[radius];
  for (let at = 0; at <= last; at++) line[at] = data[start + at * stride];
  // The window of the first value reaches beyond the line's start, where the first value is
  // repeated: `radius` copies plus the value itself. Lines shorter than the radius repeat their
  // last value likewise.
  let sum = line[0] * (radius + 1);
  for (let at = 1; at <= radius; at++) sum += line[Math.min(at, last)];
  for (let at = 0; at <= last; at++) {
    data[start + at * stride] = (sum * multiplier) >>> shift;
    // Slides the window by one: the value entering on the right is added, the one leaving on the
    // left is taken off. Both come from `line`, since `data` is already blurred there. For 0, 0,
    // 0, 255, 255, 255 and radius 2, the sum goes from 0 to 255, and 255 / 5 gives 51 for the
    // second value.
    sum += line[Math.min(at + radius + 1, last)] - line[Math.max(at - radius, 0)];
  }
}

/** Blurs the first channels of RGBA pixels in place. */
export function blurPixels({ data, width, height }: Pixels, radius: number, iterations = 1, channels = 3): void {
  // Written as a negation so that NaN returns here too.
  if (!(radius >= 1)) return;
  const reach = Math.min(Math.trunc(radius), LARGEST_RADIUS);
  // NaN and 0 fall back to one round, negative counts are raised to one, and 7 becomes 3.
  const rounds = Math.min(Math.max(Math.trunc(iterations) || 1, 1), MOST_ITERATIONS);
  const [row, column] = [new Uint8Array(width), new Uint8Array(height)];
  for (let round = 0; round < rounds; round++) {
    for (let channel = 0; channel < channels; channel++) {
      for (let y = 0; y < height; y++) blurLine(data, y * width * 4 + channel, 4, row, reach);
      // The columns read what the rows have just written, so the two passes together average a
      // square, apart from rounding down.
      for (let x = 0; x < width; x++) blurLine(data, x * 4 + channel, width * 4, column, reach);
    }
  }
}

function contextOf(canvas: Canvas | null): CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D {
  const context = canvas?.getContext('2d');
  if (!context || !('getImageData' in context)) throw new Error('Filtering a picture needs a 2D canvas.');
  return context;
}

export function stackBoxBlurCanvasRGB(
  canvas: Canvas,
  x: number,
  y: number,
  width: number,
  height: number,
  radius: number,
  iterations?: number,
): void {
  if (!(radius >= 1)) return;
  const context = contextOf(canvas);
  // This is a copy of the canvas's pixels; the blur shows only after `putImageData`.
  const pixels = context.getImageData(x, y, width, height);
  blurPixels(pixels, radius, iterations);
  context.putImageData(pixels, x, y);
}

/** Draws the page's picture into its canvas, blurred. */
function stackBoxBlurImage(
  imageId: string,
  canvasId: string,
  radius: number,
  blurAlpha?: boolean,
  iterations?: number,
) {
  const [image, canvas] = [hooks.findElement(imageId), hooks.findElement(canvasId)];
  if (!(image instanceof HTMLImageElement && canvas instanceof HTMLCanvasElement)) {
    throw new Error(`The page has no picture "${imageId}" or no canvas "${canvasId}".`);
  }
  const { naturalWidth: width, naturalHeight: height } = image;
  // Setting the size of a canvas clears it, so this has to come before the drawing.
  Object.assign(canvas, { width, height });
  Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });
  const context = contextOf(canvas);
  context.drawImage(image, 0, 0);
  const pixels = context.getImageData(0, 0, width, height);
  blurPixels(pixels, radius, iterations, blurAlpha ? 4 : 3);
  context.putImageData(pixels, 0, 0);
}

/** Red and green tell in which direction the picture gets brighter; it is read as one that repeats. */
export function computeNormalPixels({ data, width, height }: Pixels): Uint8ClampedArray {
  const brightness = (x: number, y: number) => {
    // `%` keeps the sign in JavaScript, so three whole widths or heights are added first: with
    // width 8, x = -1 becomes 23 % 8 = 7. Steps beyond `SLOPE_REACH` could turn negative again in
    // a one-pixel picture.
    const at = (((y + height * SLOPE_REACH) % height) * width + ((x + width * SLOPE_REACH) % width)) * 4;
    return (data[at] + data[at + 1] + data[at + 2]) / 3;
  };
  const rise = (x: number, y: number, right: number, down: number) => {
    // The starting values are the extremes of the byte range, so the first step replaces them. The
    // result is the brightest value ahead less the darkest one behind.
    let before = 255;
    let after = 0;
    for (let step = 1; step <= SLOPE_REACH; step++) {
      before = Math.min(before, brightness(x - right * step, y - down * step));
      after = Math.max(after, brightness(x + right * step, y + down * step));
    }
    return after - before;
  };
  // Blue and alpha keep this 255; the loop writes only red and green.
  const normals = new Uint8ClampedArray(data.length).fill(255);
  for (let at = 0; at < width * height; at++) {
    const dx = rise(at % width, Math.floor(at / width), 1, 0);
    const dy = rise(at % width, Math.floor(at / width), 0, 1);
    // An even area has length 0; dividing by 1 instead gives 0 and not NaN.
    const length = Math.hypot(dx, dy) || 1;
    normals[at * 4] = (255 * dx) / length;
    normals[at * 4 + 1] = (255 * dy) / length;
  }
  return normals;
}

function convertToNormalMap(image: HTMLImageElement): DataTexture {
  const { naturalWidth: width, naturalHeight: height } = image;
  const context = contextOf(hooks.makeCanvas(width, height));
  context.drawImage(image, 0, 0);
  const texture = new DataTexture(computeNormalPixels(context.getImageData(0, 0, width, height)), width, height);
  // three.js uploads a data texture only once it has been marked as changed.
  texture.needsUpdate = true;
  return texture;
}

Object.assign(THREEkv, { stackBoxBlurCanvasRGB, stackBoxBlurImage, stackConst, TextureUtils: { convertToNormalMap } });
