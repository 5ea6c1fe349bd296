import { BLOCK_SIDE, Channel, type Film, PIXEL_SIZE, readVariance } from './film';

/** A pixel under the filter: the film's light and shadow in their places, then their variance. */
export const FILTERED_SIZE = 5;
const VARIANCE = 4;
/** How far apart the neighbours lie in each pass. */
export const FILTER_STEPS = [1, 2, 4, 8, 16];

/** How quickly a neighbour stops counting as it differs. */
const NORMAL_STRICTNESS = 30;
const COLOR_STRICTNESS = 200;
const DEPTH_STRICTNESS = 20;
const NOISE_TOLERANCE = 4;

export interface Rows {
  first: number;
  end: number;
}

const sums = new Float64Array(VARIANCE);
const kernelAt = (across: number, up: number) => ((2 - Math.abs(across)) * (2 - Math.abs(up))) / 16;

function squaredDistance(values: Float32Array, a: number, b: number): number {
  return (values[a] - values[b]) ** 2 + (values[a + 1] - values[b + 1]) ** 2 + (values[a + 2] - values[b + 2]) ** 2;
}

/** A few samples say little of a pixel's own variance, so its neighbours have a say. */
function findSmoothVariance(film: Film, column: number, row: number): number {
  const samples = film.blockSamples[Math.floor(row / BLOCK_SIDE) * film.blocksAcross + Math.floor(column / BLOCK_SIDE)];
  let variance = 0;
  for (let up = -1; up <= 1; up++) {
    for (let across = -1; across <= 1; across++) {
      const x = Math.min(film.width - 1, Math.max(0, column + across));
      const y = Math.min(film.height - 1, Math.max(0, row + up));
      variance += kernelAt(across, up) * readVariance(film.pixels, (y * film.width + x) * PIXEL_SIZE, samples);
    }
  }
  return variance;
}

export function startFilter(film: Film, target: Float32Array, { first, end }: Rows): void {
  for (let pixel = first * film.width; pixel < end * film.width; pixel++) {
    for (let at = 0; at < VARIANCE; at++) target[pixel * FILTERED_SIZE + at] = film.pixels[pixel * PIXEL_SIZE + at];
    const variance = findSmoothVariance(film, pixel % film.width, Math.floor(pixel / film.width));
    target[pixel * FILTERED_SIZE + VARIANCE] = variance;
  }
}

/** The same from either side: what one pixel gives, the other takes, and the picture keeps its mean. */
function findLikeness({ pixels }: Film, source: Float32Array, one: number, other: number, step: number): number {
  const a = one * PIXEL_SIZE;
  const b = other * PIXEL_SIZE;
  const p = one * FILTERED_SIZE;
  const q = other * FILTERED_SIZE;
  const depths = pixels[a + Channel.depth] + pixels[b + Channel.depth] + 1e-20;
  const difference = squaredDistance(source, p, q) / 3 + (source[p + Channel.shadow] - source[q + Channel.shadow]) ** 2;
  const unlikeness =
    NORMAL_STRICTNESS * squaredDistance(pixels, a + Channel.normal, b + Channel.normal) +
    COLOR_STRICTNESS * squaredDistance(pixels, a + Channel.color, b + Channel.color) +
    (DEPTH_STRICTNESS * Math.abs(pixels[a + Channel.depth] - pixels[b + Channel.depth])) / (depths * step) +
    difference / (NOISE_TOLERANCE * (source[p + VARIANCE] + source[q + VARIANCE]) + 1e-12);
  return unlikeness < 10 ? Math.exp(-unlikeness) : 0;
}

function filterPixel(film: Film, source: Float32Array, target: Float32Array, pixel: number, step: number): void {
  const { width, height } = film;
  const column = pixel % width;
  const row = (pixel - column) / width;
  let ownWeight = 1;
  let variance = 0;
  for (let at = 0; at < VARIANCE; at++) sums[at] = 0;
  for (let up = -1; up <= 1; up++) {
    for (let across = -1; across <= 1; across++) {
      const x = column + across * step;
      const y = row + up * step;
      const other = y * width + x;
      if (other === pixel || x < 0 || y < 0 || x >= width || y >= height) continue;
      const weight = kernelAt(across, up) * findLikeness(film, source, pixel, other, step);
      for (let at = 0; at < VARIANCE; at++) sums[at] += weight * source[other * FILTERED_SIZE + at];
      variance += weight * weight * source[other * FILTERED_SIZE + VARIANCE];
      ownWeight -= weight;
    }
  }
  const own = pixel * FILTERED_SIZE;
  for (let at = 0; at < VARIANCE; at++) target[own + at] = sums[at] + ownWeight * source[own + at];
  target[own + VARIANCE] = variance + ownWeight * ownWeight * source[own + VARIANCE];
}

/** One pass of an à-trous filter that stops at changes of normal, depth and colour, and where more differs than noise. */
export function filterRows(film: Film, source: Float32Array, target: Float32Array, step: number, rows: Rows): void {
  for (let pixel = rows.first * film.width; pixel < rows.end * film.width; pixel++) {
    filterPixel(film, source, target, pixel, step);
  }
}
