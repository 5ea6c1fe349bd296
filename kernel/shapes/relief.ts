import { EPSILON } from '../base/constants';
import { hooks } from '../base/hooks';
import { type LongOperation, nextTurn } from '../base/slices';
import { extractFromVerticesAndFaces } from '../geometry/drawn/renderBuffers';
import type { Geometry } from '../geometry/geometry';
import { extrudePlanePaths } from '../mesh/paths/pathExtrusion';
import { uniteByWinding } from '../profile/outlines/clip';
import { processContourHoleRelations } from '../profile/outlines/contourRelations';
import { PATH_SCALE, type PathPoint, type PathSet, toPathPoint } from '../profile/outlines/paths';
import { simplifyPath } from '../profile/pathSimplifying';
import { makeReadingPlane } from './lettering';
import { makeFromFaces, turnAndFinish } from './shapeWriter';
import { findStretch, type WantedSize } from './wantedSize';

/** Red, green, blue and alpha per pixel, the top row first. */
export interface Pixels {
  width: number;
  height: number;
  data: Uint8ClampedArray;
}

export interface ReliefSettings extends WantedSize {
  /** Cells along the longer side. */
  resolution: number;
  /** Samples lighter than this share of the range are left out. */
  tolerance: number;
  /** The height of the relief. */
  amount: number;
  /** Light parts are high instead of dark ones. */
  flip: boolean;
  /** A flat plate, cut along the border. */
  simplify: boolean;
  /** How far the border of the plate may stray, in millimetres. */
  precision: number;
  /** The back carries the relief too; mirrored, or in the same direction. */
  backcarve: boolean;
  symmetry: boolean;
}

/** Of the longer side, before a size is asked for. */
const LENGTH = 400;
const BASE = 20;
/** Even under the deepest point. */
const THINNEST = 1;
const WHITE_POINT = 1.2823;

/** From 0 for black to 0.92 for white; clear pixels are darker than black. */
export function findLightness({ width, height, data }: Pixels, x: number, y: number): number {
  if (!(x >= 0 && x < width && y >= 0 && y < height)) return 0;
  const at = (y * width + x) * 4;
  const luminance = (0.02126 * data[at] + 0.1192 * data[at + 1] + 0.9505 * data[at + 2]) / 255 / WHITE_POINT;
  return Math.sqrt(luminance) - Math.sqrt((255 - data[at + 3]) / 255 / WHITE_POINT);
}

/** The samples of a picture in rows from its bottom, and the cells between them that belong to the relief. */
class SampleGrid {
  readonly columns: number;
  readonly rows: number;
  readonly stepX: number;
  readonly stepY: number;
  /** From 0 for the highest sample to 1 for the deepest. */
  readonly depths: Float64Array;
  /** The largest depth as it was measured. */
  readonly top: number;
  readonly #cells: Uint8Array;

  constructor(pixels: Pixels, { resolution, flip, tolerance }: ReliefSettings) {
    const longer = Math.max(pixels.width, pixels.height);
    this.columns = Math.floor((pixels.width / longer) * resolution) + 1;
    this.rows = Math.floor((pixels.height / longer) * resolution) + 1;
    this.stepX = ((pixels.width / longer) * LENGTH) / this.columns;
    this.stepY = ((pixels.height / longer) * LENGTH) / this.rows;
    this.depths = new Float64Array(this.columns * this.rows);
    let [least, most] = [Infinity, -Infinity];
    for (let sample = 0; sample < this.depths.length; sample++) {
      const x = Math.floor(((sample % this.columns) / this.columns) * pixels.width);
      const y = pixels.height - 1 - Math.floor((Math.floor(sample / this.columns) / this.rows) * pixels.height);
      const lightness = findLightness(pixels, x, y);
      const depth = flip ? 1 - lightness : lightness;
      this.depths[sample] = depth;
      least = Math.min(least, depth);
      most = Math.max(most, depth);
    }
    this.top = most;
    for (let sample = 0; sample < this.depths.length; sample++) {
      this.depths[sample] = (this.depths[sample] - least) / (most - least || 1);
    }
    this.#cells = this.#findCells(tolerance + EPSILON);
    this.#partCorners();
  }

  has(column: number, row: number): boolean {
    return (
      column >= 0 &&
      row >= 0 &&
      column < this.columns - 1 &&
      row < this.rows - 1 &&
      this.#cells[row * (this.columns - 1) + column] === 1
    );
  }

  /** The corners of a cell, counter-clockwise. */
  cornersOf(column: number, row: number): [number, number, number, number] {
    const first = row * this.columns + column;
    return [first, first + 1, first + this.columns + 1, first + this.columns];
  }

  forEachCell(visit: (column: number, row: number) => void): void {
    for (let row = 0; row < this.rows - 1; row++) {
      for (let column = 0; column < this.columns - 1; column++) if (this.has(column, row)) visit(column, row);
    }
  }

  /** The sides that only one cell has, with the cell on their left. */
  forEachBorder(visit: (from: number, to: number) => void): void {
    this.forEachCell((column, row) => {
      const [a, b, c, d] = this.cornersOf(column, row);
      if (!this.has(column, row - 1)) visit(a, b);
      if (!this.has(column + 1, row)) visit(b, c);
      if (!this.has(column, row + 1)) visit(c, d);
      if (!this.has(column - 1, row)) visit(d, a);
    });
  }

  #findCells(tolerance: number): Uint8Array {
    const cells = new Uint8Array(Math.max(0, (this.columns - 1) * (this.rows - 1)));
    for (let cell = 0; cell < cells.length; cell++) {
      const [column, row] = [cell % (this.columns - 1), Math.floor(cell / (this.columns - 1))];
      const isKept = this.cornersOf(column, row).every((sample) => this.depths[sample] <= tolerance);
      cells[cell] = isKept ? 1 : 0;
    }
    return cells;
  }

  /** Cells that meet in nothing but a corner would hang together by an edge without thickness: one of them goes. */
  #partCorners(): void {
    const width = this.columns - 1;
    let isParted = false;
    while (!isParted) {
      isParted = true;
      for (let row = 1; row < this.rows - 1; row++) {
        for (let column = 1; column < width; column++) {
          const above = row * width + column;
          const [a, b] = [this.#cells[above - width - 1], this.#cells[above - width]];
          const [c, d] = [this.#cells[above - 1], this.#cells[above]];
          if (a !== d || b !== c || a === b) continue;
          this.#cells[a === 1 ? above : above - 1] = 0;
          isParted = false;
        }
      }
    }
  }
}

/** How far apart the samples lie in the size that is asked for. */
function findSteps(used: readonly number[], grid: SampleGrid, wanted: WantedSize): [number, number] {
  const extentOf = (placeOf: (sample: number) => number) => {
    let [least, most] = [Infinity, 0];
    for (const sample of used) [least, most] = [Math.min(least, placeOf(sample)), Math.max(most, placeOf(sample))];
    return most - least;
  };
  const columns = extentOf((sample) => sample % grid.columns);
  const rows = extentOf((sample) => Math.floor(sample / grid.columns));
  const [stretchX, stretchY] = findStretch(wanted, [columns * grid.stepX, rows * grid.stepY]);
  return [grid.stepX * stretchX, grid.stepY * stretchY];
}

/** A dark picture with a large amount would reach through its own back. */
function findTop({ top }: SampleGrid, deepest: number, amount: number, back: number): number {
  const slope = amount - back;
  return slope > 0 ? Math.max(top, deepest + (THINNEST - BASE) / slope) : top;
}

/** The time of each stage stands in the console: a large picture takes seconds. */
async function timeStage<Result>(name: string, build: () => Result | Promise<Result>): Promise<Result> {
  const action = hooks.startAction(name);
  try {
    return await build();
  } finally {
    action.done();
  }
}

async function buildSurfaces(grid: SampleGrid, settings: ReliefSettings): Promise<Geometry> {
  const { amount, backcarve, symmetry } = settings;
  const numbers = new Int32Array(grid.depths.length).fill(-1);
  const used: number[] = [];
  let quads = 0;
  grid.forEachCell((column, row) => {
    quads += 2;
    for (const sample of grid.cornersOf(column, row)) if (numbers[sample] < 0) numbers[sample] = used.push(sample) - 1;
  });
  grid.forEachBorder(() => quads++);

  const back = backcarve ? amount * (symmetry ? -1 : 1) : 0;
  const deepest = used.reduce((most, sample) => Math.max(most, grid.depths[sample]), 0);
  const top = findTop(grid, deepest, amount, back);
  const [stepX, stepY] = findSteps(used, grid, settings);
  const vertices = new Float64Array(used.length * 6);
  await timeStage('Populating vertices', () => {
    for (const [at, sample] of used.entries()) {
      const [x, y] = [(sample % grid.columns) * stepX, Math.floor(sample / grid.columns) * stepY];
      const rise = top - grid.depths[sample];
      vertices.set([x, y, rise * amount, x, y, rise * back - BASE], at * 6);
    }
  });

  const faces = new Int32Array(quads * 4);
  let end = 0;
  const add = (a: number, b: number, c: number, d: number) => {
    faces[end++] = a;
    faces[end++] = b;
    faces[end++] = c;
    faces[end++] = d;
  };
  const above = (sample: number) => numbers[sample] * 2;
  const below = (sample: number) => numbers[sample] * 2 + 1;
  await timeStage('Populating quads', () =>
    grid.forEachCell((column, row) => {
      const [a, b, c, d] = grid.cornersOf(column, row);
      add(above(d), above(a), above(b), above(c));
      add(below(a), below(d), below(c), below(b));
    }),
  );
  await timeStage('Populating side faces', () =>
    grid.forEachBorder((from, to) => add(below(from), below(to), above(to), above(from))),
  );
  return timeStage('Populate geometry arrays', () => makeFromFaces(vertices, faces));
}

function traceBorders(grid: SampleGrid, place: (sample: number) => PathPoint): PathSet {
  const next = new Map<number, number>();
  grid.forEachBorder((from, to) => next.set(from, to));
  const loops: PathSet = [];
  for (const [start] of next) {
    const loop: PathSet[number] = [];
    for (let at: number | undefined = start; at !== undefined; ) {
      const following = next.get(at);
      next.delete(at);
      if (following !== undefined) loop.push(place(at));
      at = following;
    }
    loops.push(loop);
  }
  return loops;
}

async function buildPlate(grid: SampleGrid, settings: ReliefSettings): Promise<Geometry | undefined> {
  const used: number[] = [];
  grid.forEachBorder((from) => used.push(from));
  const [stepX, stepY] = findSteps(used, grid, settings);
  const borders = traceBorders(grid, (sample) =>
    toPathPoint((sample % grid.columns) * stepX, Math.floor(sample / grid.columns) * stepY),
  );
  const tolerance = settings.precision * PATH_SCALE;
  const paths = uniteByWinding(borders.map((border) => simplifyPath(border, tolerance)));
  if (paths.length === 0) return undefined;
  const height = BASE + settings.amount;
  const plate = extrudePlanePaths(paths, processContourHoleRelations(paths), makeReadingPlane(), height);
  await extractFromVerticesAndFaces(plate);
  return turnAndFinish(plate, [0, 0, 0]);
}

/** A plate on which the dark parts of a picture stand out. Nothing when no part is dark enough, or when it was cancelled. */
export async function makeRelief(
  pixels: Pixels,
  settings: ReliefSettings,
  operation?: LongOperation,
): Promise<Geometry | undefined> {
  const grid = await timeStage('Finding depths', () => new SampleGrid(pixels, settings));
  await nextTurn();
  let cells = 0;
  grid.forEachCell(() => cells++);
  if (cells === 0 || operation?.aborting) return undefined;
  const geometry = settings.simplify ? await buildPlate(grid, settings) : await buildSurfaces(grid, settings);
  await nextTurn();
  return operation?.aborting ? undefined : geometry;
}
