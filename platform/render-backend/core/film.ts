import { luminance } from './colors';
import { share } from './sharedArrays';

/** The places in a pixel. Each holds the mean over the pixel's samples. */
export const Channel = {
  /** Red, green and blue that come from objects. */
  light: 0,
  /** The share of the pixel that is shadow on a shadow catcher. */
  shadow: 3,
  /** Red, green and blue that come straight from the surroundings, before any caught shadow. */
  background: 4,
  /** The share of the pixel that objects cover. */
  cover: 7,
  /** The square of the signal: of each sample in the first batch, and later of each batch's mean. */
  square: 8,
  /** What guides the denoiser. */
  color: 9,
  normal: 12,
  depth: 15,
} as const;
export const PIXEL_SIZE = 16;

export const BLOCK_SIDE = 8;
const LEAST_SAMPLES = 16;
/** So many times the error at which a block is finished. */
const NOISY = 1.5;
/** So many samples in a row are spread evenly, and their errors partly cancel: batches tell the true noise. */
export const BATCH = 16;
export const BlockState = { free: 0, taken: 1, finished: 2 } as const;
/** The places in `Film.control`. */
export const Control = { stop: 0, nextBlock: 1 } as const;

/** Rows run from the bottom up. All threads work on the same memory, each on the block that it has taken. */
export interface Film {
  width: number;
  height: number;
  blocksAcross: number;
  pixels: Float32Array;
  blockSamples: Int32Array;
  /** The root mean square of standard error / (value + 0.1). */
  blockErrors: Float32Array;
  blockStates: Int32Array;
  control: Int32Array;
}

export function createFilm(width: number, height: number): Film {
  const blocksAcross = Math.ceil(width / BLOCK_SIDE);
  const blocks = blocksAcross * Math.ceil(height / BLOCK_SIDE);
  return {
    width,
    height,
    blocksAcross,
    pixels: share(Float32Array, width * height * PIXEL_SIZE),
    blockSamples: share(Int32Array, blocks),
    blockErrors: share(Float32Array, blocks),
    blockStates: share(Int32Array, blocks),
    control: share(Int32Array, 2),
  };
}

export function emptyFilm(film: Film): void {
  for (const values of [film.pixels, film.blockSamples, film.blockErrors, film.control]) values.fill(0);
}

/** The one number of a pixel whose noise is watched. */
export function readSignal(values: Float32Array | Float64Array, at: number): number {
  const { light, background, shadow } = Channel;
  return (
    luminance(values[at + light], values[at + light + 1], values[at + light + 2]) +
    luminance(values[at + background], values[at + background + 1], values[at + background + 2]) +
    values[at + shadow]
  );
}

/** The variance of a pixel's mean; a single sample may be off by all it is. */
export function readVariance(pixels: Float32Array, at: number, samples: number): number {
  const square = pixels[at + Channel.square];
  const draws = samples > BATCH ? Math.ceil(samples / BATCH) : samples;
  return draws < 2 ? square : Math.max(0, square - readSignal(pixels, at) ** 2) / (draws - 1);
}

export const findMostSamples = (halt: number) => Math.max(LEAST_SAMPLES, Math.round(1 / (halt * halt)));

/** Whether a block beside it still finds light that is rare: this one may have met none of that by chance. */
function isBesideNoise({ blocksAcross, blockSamples, blockErrors }: Film, block: number, halt: number): boolean {
  const column = block % blocksAcross;
  for (const row of [block - column - blocksAcross, block - column, block - column + blocksAcross]) {
    for (let at = Math.max(0, column - 1); at <= Math.min(blocksAcross - 1, column + 1); at++) {
      const beside = row + at;
      // One that has had fewer samples is noisy for that reason alone.
      const isAsFar = blockSamples[beside] >= blockSamples[block] && blockSamples[beside] < findMostSamples(halt);
      if (isAsFar && blockErrors[beside] > NOISY * halt) return true;
    }
  }
  return false;
}

export function isBlockFinished(film: Film, block: number, halt: number): boolean {
  const samples = film.blockSamples[block];
  if (samples >= findMostSamples(halt)) return true;
  return samples >= LEAST_SAMPLES && film.blockErrors[block] < halt && !isBesideNoise(film, block, halt);
}

/** Offers every block that is not finished to the threads. None may be at work. */
export function openBlocks(film: Film, halt: number): void {
  for (let block = 0; block < film.blockStates.length; block++) {
    film.blockStates[block] = isBlockFinished(film, block, halt) ? BlockState.finished : BlockState.free;
  }
  Atomics.store(film.control, Control.stop, 0);
}

/** Rises so that the editor's bar, which undoes the curve, follows the share of the work that is done. */
export function findConvergence(film: Film, halt: number): number {
  const most = findMostSamples(halt);
  let done = 0;
  let needed = 0;
  for (let block = 0; block < film.blockSamples.length; block++) {
    const samples = film.blockSamples[block];
    const expected = samples < 4 ? most : Math.min(most, samples * (film.blockErrors[block] / halt) ** 2);
    done += samples;
    needed += isBlockFinished(film, block, halt) ? samples : Math.max(LEAST_SAMPLES, samples + 1, expected);
  }
  return done === needed ? 1 : 1 - Math.exp(-11.5 * Math.min(0.999, done / needed));
}
