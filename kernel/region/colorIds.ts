import type { Ids } from '../geometry/contracts';

/** How many of an element's pixels show, and how many of those a mask covers. */
export interface PixelCount {
  selected: number;
  total: number;
}

/** The ids of the first and the last face of a mesh. */
export interface FaceRange {
  from: number;
  to: number;
}

/** The colour of what only hides other things. */
export const OCCLUDER_ID = 0xffffff;
const ID_COUNT = 1 << 24;
const BYTES_PER_PIXEL = 4;
const ALPHA = 3;

/** Gives so many vertices, from the first on, the colour that stands for the id. */
export function writeIdColor(colors: Float32Array, first: number, count: number, id: number): void {
  for (let at = first * 3; at < (first + count) * 3; at += 3) {
    colors[at] = ((id >> 16) & 255) / 255;
    colors[at + 1] = ((id >> 8) & 255) / 255;
    colors[at + 2] = (id & 255) / 255;
  }
}

const readId = (pixels: Uint8Array, at: number): number => (pixels[at] << 16) | (pixels[at + 1] << 8) | pixels[at + 2];

/** Nothing where no element shows. */
export const readIdAt = (pixels: Uint8Array, pixel: number): number | undefined =>
  pixels[pixel * BYTES_PER_PIXEL + ALPHA] === 0 ? undefined : readId(pixels, pixel * BYTES_PER_PIXEL);

/** A colour for each corner that is drawn; both triangles of a face get its id. */
export function encodeFaceColors(faceTriangles: Ids, firstId = 0): Float32Array<ArrayBuffer> {
  let triangles = 0;
  for (let half = 0; half < faceTriangles.length; half++) triangles = Math.max(triangles, faceTriangles[half] + 1);
  const colors = new Float32Array(triangles * 9);
  for (let half = 0; half < faceTriangles.length; half++) {
    if (faceTriangles[half] >= 0) writeIdColor(colors, faceTriangles[half] * 3, 3, firstId + (half >> 1));
  }
  return colors;
}

/** Per mesh that shows, its faces in the order in which the pixels name them. */
export function decodeFaces(pixels: Uint8Array, ranges: Readonly<Record<string, FaceRange>>): Record<string, number[]> {
  const meshes = Object.entries(ranges);
  const met = new Uint8Array(ID_COUNT);
  const picked: Record<string, number[]> = {};
  for (let at = 0; at < pixels.length; at += BYTES_PER_PIXEL) {
    const id = readId(pixels, at);
    if (pixels[at + ALPHA] === 0 || met[id] === 1) continue;
    met[id] = 1;
    const mesh = meshes.find(([, { from, to }]) => from <= id && id <= to);
    if (!mesh) continue;
    picked[mesh[0]] ??= [];
    picked[mesh[0]].push(id - mesh[1].from);
  }
  return picked;
}

/** The rows of the pixels run from the bottom up, those of the mask from the top down. */
export function countPixels(pixels: Uint8Array, mask: ArrayLike<number>, width: number): Map<number, PixelCount> {
  const counts = new Map<number, PixelCount>();
  const rowLength = width * BYTES_PER_PIXEL;
  for (let row = 0; row < pixels.length; row += rowLength) {
    const maskRow = pixels.length - rowLength - row;
    for (let column = 0; column < rowLength; column += BYTES_PER_PIXEL) {
      const id = readId(pixels, row + column);
      if (pixels[row + column + ALPHA] === 0 || id === OCCLUDER_ID) continue;
      const count = counts.get(id) ?? { selected: 0, total: 0 };
      if (count.total++ === 0) counts.set(id, count);
      if (mask[maskRow + column + ALPHA] > 0) count.selected++;
    }
  }
  return counts;
}

/** Counts what lies in a pixel without showing its colour there: one for each. */
export function addPlaces(
  counts: Map<number, PixelCount>,
  pixelsById: ReadonlyMap<number, number>,
  mask: ArrayLike<number>,
  width: number,
): void {
  const lastRow = mask.length / BYTES_PER_PIXEL / width - 1;
  for (const [id, pixel] of pixelsById) {
    const inMask = (lastRow - Math.floor(pixel / width)) * width + (pixel % width);
    if (!counts.has(id)) counts.set(id, { selected: mask[inMask * BYTES_PER_PIXEL + ALPHA] > 0 ? 1 : 0, total: 1 });
  }
}
