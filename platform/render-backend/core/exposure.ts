import type { FilmSettings } from '../texts/filmSettings';
import {
  BATCH,
  BLOCK_SIDE,
  BlockState,
  Channel,
  Control,
  type Film,
  findMostSamples,
  isBlockFinished,
  PIXEL_SIZE,
  readSignal,
  readVariance,
} from './film';
import { PathTracer } from './pathTracer';
import type { Scene } from './scene';

const LARGEST_SQUARE = 1e30;
const sums = new Float64Array(PIXEL_SIZE);

/** The next block that nobody works on, or -1. The threads go round the film together, so it clears evenly. */
function takeBlock({ blockStates, control }: Film): number {
  const first = Atomics.load(control, Control.nextBlock);
  for (let step = 0; step < blockStates.length; step++) {
    const block = (first + step) % blockStates.length;
    if (blockStates[block] !== BlockState.free) continue;
    if (Atomics.compareExchange(blockStates, block, BlockState.free, BlockState.taken) !== BlockState.free) continue;
    Atomics.store(control, Control.nextBlock, block + 1);
    return block;
  }
  return -1;
}

function exposePixel(tracer: PathTracer, film: Film, column: number, row: number, from: number, to: number): void {
  const { sample } = tracer;
  const { pixels } = film;
  const at = (row * film.width + column) * PIXEL_SIZE;
  for (let channel = 0; channel < PIXEL_SIZE; channel++) sums[channel] = 0;
  for (let index = from; index < to; index++) {
    tracer.trace(column, row, index);
    sample[Channel.square] = readSignal(sample, 0) ** 2;
    for (let channel = 0; channel < PIXEL_SIZE; channel++) sums[channel] += sample[channel];
  }
  if (from === BATCH) pixels[at + Channel.square] = Math.min(LARGEST_SQUARE, readSignal(pixels, at) ** 2);
  const squares = from < BATCH ? sums[Channel.square] : readSignal(sums, 0) ** 2 / (to - from);
  sums[Channel.square] = Math.min(LARGEST_SQUARE, squares);
  for (let channel = 0; channel < PIXEL_SIZE; channel++) {
    pixels[at + channel] = (pixels[at + channel] * from + sums[channel]) / to;
  }
}

/** One sample at first, for a quick picture; then twice as many each time, up to a batch. */
function exposeBlock(tracer: PathTracer, film: Film, block: number, halt: number): void {
  const from = film.blockSamples[block];
  const to = Math.min(findMostSamples(halt), from + Math.min(BATCH - (from % BATCH), Math.max(1, from)));
  const left = (block % film.blocksAcross) * BLOCK_SIDE;
  const bottom = Math.floor(block / film.blocksAcross) * BLOCK_SIDE;
  const right = Math.min(film.width, left + BLOCK_SIDE);
  const top = Math.min(film.height, bottom + BLOCK_SIDE);
  let squaredErrors = 0;
  for (let row = bottom; row < top; row++) {
    for (let column = left; column < right; column++) {
      exposePixel(tracer, film, column, row, from, to);
      const at = (row * film.width + column) * PIXEL_SIZE;
      squaredErrors += readVariance(film.pixels, at, to) / (readSignal(film.pixels, at) + 0.1) ** 2;
    }
  }
  film.blockErrors[block] = Math.sqrt(squaredErrors / ((right - left) * (top - bottom)));
  film.blockSamples[block] = to;
}

/** Adds samples for some milliseconds, or until told to stop. Answers whether there may be more for this thread to do. */
export function exposeFilm(scene: Scene, settings: FilmSettings, film: Film, duration: number): boolean {
  const tracer = new PathTracer(scene, settings);
  const end = performance.now() + duration;
  while (Atomics.load(film.control, Control.stop) === 0) {
    const block = takeBlock(film);
    if (block < 0) return false;
    exposeBlock(tracer, film, block, settings.halt);
    const isFinished = isBlockFinished(film, block, settings.halt);
    Atomics.store(film.blockStates, block, isFinished ? BlockState.finished : BlockState.free);
    if (performance.now() > end) return true;
  }
  return false;
}
