/*
 * Gathers what a text of properties says of the film: its size, its outputs and its look. The
 * whole text is split into elements first, and the one named film is asked for each value along
 * with a default. A refused value throws, so a caller gets complete settings or an error.
 */
import { Properties, parseElements, type Triple } from './properties';

const MOST_PIXELS = 64_000_000;

export interface FilmSettings {
  width: number;
  height: number;
  /** The noise below which a block of pixels is finished. */
  halt: number;
  mode: 'camera' | 'bake';
  /** By the pipeline's number: "raw" or "denoised". */
  pipelines: string[];
  brightness: number;
  gamma: number;
  vignetting: number;
  background: 'original' | 'transparent' | 'color';
  /** A screen colour. */
  backgroundColor: Triple;
  /** Where a lamp of gain 1 makes a white face read 1. */
  lampDistance: number;
}

function readPositive(film: Properties, key: string, fallback: number): number {
  const value = film.number(key, fallback);
  return value > 0 ? value : film.refuse(key, 'must be above 0');
}

export function parseFilmSettings(text: string): FilmSettings {
  const film = parseElements(text).get('film') ?? new Properties('film');
  // The fallback of 0 is itself refused, so both sizes must be given. Fractions go up: 799.2
  // becomes 800.
  const [width, height] = ['width', 'height'].map((key) => Math.ceil(readPositive(film, key, 0)));
  // 8000 x 8000 is exactly the limit and still passes.
  if (width * height > MOST_PIXELS) {
    throw new Error(`A film of ${width} x ${height} has more than 64 million pixels. Choose a smaller size.`);
  }
  return {
    width,
    height,
    halt: readPositive(film, 'halt', 0.03),
    mode: film.choice('mode', ['camera', 'bake']),
    pipelines: film.words('pipelines') ?? ['raw', 'denoised'],
    brightness: Math.max(0, film.number('brightness', 1)),
    gamma: readPositive(film, 'gamma', 2.2),
    vignetting: film.number('vignetting', 0),
    background: film.choice('background', ['original', 'transparent', 'color']),
    backgroundColor: film.triple('backgroundcolor', [1, 1, 1]),
    lampDistance: readPositive(film, 'lampdistance', 700 / 3),
  };
}
