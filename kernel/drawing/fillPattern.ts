import { cleanPaths, intersectPaths } from '../profile/outlines/clip';
import { PATH_SCALE, type PathPoint, type PathSet } from '../profile/outlines/paths';

interface Extent {
  left: number;
  low: number;
  width: number;
  height: number;
}

/** The longer side of a pattern as it is kept; its tiles are ten times as large. */
const KEPT_SIZE = 5000;
const TILE_FACTOR = 10;
/** How far a tile's outlines may move for fewer points, in path units. */
const CLEANING = 50;

function extentOf(paths: readonly (readonly PathPoint[])[]): Extent {
  let [left, right, low, high] = [Infinity, -Infinity, Infinity, -Infinity];
  for (const path of paths) {
    for (const { X, Y } of path) {
      left = Math.min(left, X);
      right = Math.max(right, X);
      low = Math.min(low, Y);
      high = Math.max(high, Y);
    }
  }
  return { left, low, width: right - left, height: high - low };
}

const enlarge = (paths: PathSet, across: number, down = across): PathSet =>
  paths.map((path) => path.map(({ X, Y }) => ({ X: X * across, Y: Y * down })));

/** The outlines of a drawing in the size that all patterns have; none when they cover no area to repeat. */
export function scalePattern(outlines: PathSet): PathSet | undefined {
  const { width, height } = extentOf(outlines);
  if (!(width > 0 && height > 0)) return undefined;
  const kept = enlarge(outlines, Math.ceil(KEPT_SIZE / Math.max(width, height)));
  // Of hairlines nothing is left in a tile, and strokes would paint nothing.
  return cleanPaths(enlarge(kept, TILE_FACTOR), CLEANING).length > 0 ? kept : undefined;
}

/** Repeats outlines all over the workspace, and lets strokes through only there. */
export class FillPattern {
  readonly #tile: PathSet;
  readonly #extent: Extent;
  readonly #start: number;
  readonly #columns: number;
  readonly #rows: number;

  /** Takes outlines from `scalePattern` and the width of the workspace in millimetres. */
  constructor(outlines: PathSet, scale: number, gridSize: number) {
    const scaled = enlarge(outlines, (scale || 1) * TILE_FACTOR);
    this.#extent = extentOf(scaled);
    this.#tile = cleanPaths(scaled, CLEANING * (scale || 1));
    const size = gridSize * PATH_SCALE;
    this.#start = -size / 2;
    this.#columns = Math.ceil(size / this.#extent.width);
    this.#rows = Math.ceil(size / this.#extent.height);
  }

  get tileCount(): number {
    return this.#columns * this.#rows;
  }

  /** What of the outlines lies within the pattern, whose own axes run to the right and down: 1 or -1 in the plane. */
  clip(paths: PathSet, right = 1, down = 1): PathSet {
    const clipped = paths.map((path) => [...path]);
    if (paths.length === 0) return clipped;
    const tiles = this.#tilesUnder(extentOf(enlarge(paths, right, down)));
    intersectPaths(clipped, enlarge(tiles, right, down));
    return clipped;
  }

  /** Of thousands of tiles a stroke meets a few. */
  #tilesUnder({ left, low, width, height }: Extent): PathSet {
    const tile = this.#extent;
    const [firstColumn, lastColumn] = this.#range(left, width, tile.width, this.#columns);
    const [firstRow, lastRow] = this.#range(low, height, tile.height, this.#rows);
    const tiles: PathSet = [];
    for (let row = firstRow; row <= lastRow; row++) {
      const moveY = this.#start - tile.low + row * tile.height;
      for (let column = firstColumn; column <= lastColumn; column++) {
        const moveX = this.#start - tile.left + column * tile.width;
        for (const path of this.#tile)
          tiles.push(path.map(({ X, Y }) => ({ X: Math.round(X + moveX), Y: Math.round(Y + moveY) })));
      }
    }
    return tiles;
  }

  #range(from: number, length: number, size: number, count: number): [number, number] {
    const first = Math.floor((from - this.#start) / size);
    const last = Math.floor((from + length - this.#start) / size);
    return [Math.max(0, first), Math.min(count - 1, last)];
  }
}
