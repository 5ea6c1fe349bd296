import { volumeOf } from '../base/solids/enclosed';
import type { Geometry } from '../geometry/contracts';
import { measureEnclosedVolume } from './volume';

/** Of the solid: a hollow that is smaller has closed. */
const CLOSED = 1e-6;
const HALVINGS = 40;

/** The volume of a layer as a polynomial of its way: every vertex moves in a straight line. */
type Cubic = [number, number, number, number];

const valueAt = ([a, b, c, d]: Cubic, share: number) => ((a * share + b) * share + c) * share + d;

/** Through the values at 0, 1, -1 and 2. */
function fitCubic(at0: number, at1: number, before: number, at2: number): Cubic {
  const even = (at1 + before) / 2 - at0;
  const odd = (at1 - before) / 2;
  const third = (at2 - at0 - 4 * even - 2 * odd) / 6;
  return [third, even, odd - third, at0];
}

/** Where between 0 and 1 the curve turns, in order, and 1. */
function findTurns([a, b, c]: Cubic): number[] {
  const root = Math.sqrt(b * b - 3 * a * c);
  // Written so that a curve that is hardly cubic loses no digits.
  const half = -(b + Math.sign(b || 1) * root);
  const turns = [half / (3 * a), c / half].filter((turn) => turn > 0 && turn < 1);
  return [...turns.sort((first, second) => first - second), 1];
}

function findClosing(volume: Cubic): number | undefined {
  const isClosed = (share: number) => valueAt(volume, share) < CLOSED * volume[3];
  let open = 0;
  for (const turn of findTurns(volume)) {
    if (!isClosed(turn)) {
      open = turn;
      continue;
    }
    let closed = turn;
    for (let halving = 0; halving < HALVINGS; halving++) {
      const middle = (open + closed) / 2;
      if (isClosed(middle)) closed = middle;
      else open = middle;
    }
    return open;
  }
  return undefined;
}

/**
 * How much of its way a layer of a closed solid can go before it passes through itself, between 0 and 1; nothing when it
 * gets there. `moved` holds the source's vertices where the layer has them.
 */
export function findLayerLimit(source: Geometry, moved: Float64Array): number | undefined {
  const volume = measureEnclosedVolume(source);
  if (volume === 0) return undefined;
  const positions = source.getVertices().subarray(0, moved.length);
  const triangles = source._faceData.computeTrianglesFromFaces();
  const volumeAt = (share: number) =>
    volumeOf({ positions: positions.map((from, at) => from + (moved[at] - from) * share), triangles }) / volume;
  return findClosing(fitCubic(1, volumeAt(1), volumeAt(-1), volumeAt(2)));
}
