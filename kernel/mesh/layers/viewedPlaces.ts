import { MathUtils } from 'three';
import { PlaceGrid } from './placeGrid';

/** In cells: in the box round a larger triangle most may lie beside it. */
const SMALL = 16;
/** In cells: by rounding a triangle may cover a place on the rim of its box. */
const RIM = 1e-6;

/** How far a triangle reaches to the left and right within a row; its corners are told in cells. */
function spanOf(row: number, xs: readonly number[], ys: readonly number[]): [number, number] {
  const span: [number, number] = [Infinity, -Infinity];
  for (let from = 0; from < 3; from++) {
    const to = (from + 1) % 3;
    if (Math.max(ys[from], ys[to]) < row || Math.min(ys[from], ys[to]) > row + 1) continue;
    for (const y of [row, row + 1]) {
      const share = MathUtils.clamp((y - ys[from]) / (ys[to] - ys[from]) || 0, 0, 1);
      const x = xs[from] + (xs[to] - xs[from]) * share;
      span[0] = Math.min(span[0], x);
      span[1] = Math.max(span[1], x);
    }
  }
  return span;
}

/** Places as a view shows them: width, height and depth. Triangles are counted for those that they cover. */
export class ViewedPlaces {
  /** By place: how many triangles behind it show it their back, less those that show their front. */
  readonly bodies: Int32Array;
  readonly #vertices: Float64Array;
  readonly #grid: PlaceGrid;
  /** In the order of the grid. */
  readonly #places: Uint32Array;
  readonly #points: Float64Array;
  /** So far outside, in millimetres, a place still lies in a body; below 0 it has to be that far inside. */
  readonly #slack: number;

  constructor(vertices: Float64Array, points: Float64Array, asked: Uint32Array, slack: number) {
    this.bodies = new Int32Array(points.length / 3);
    this.#vertices = vertices;
    this.#places = asked.slice();
    this.#grid = new PlaceGrid(points, this.#places);
    this.#points = new Float64Array(asked.length * 3);
    for (let at = 0; at < this.#points.length; at++)
      this.#points[at] = points[this.#places[(at / 3) | 0] * 3 + (at % 3)];
    this.#slack = slack;
  }

  /** Counts a triangle for the places before it. Runs for each triangle of large meshes. */
  cover(a: number, b: number, c: number, grid = this.#grid): void {
    const { rows, low, scale, starts, inner } = grid;
    const vertices = this.#vertices;
    const ax = (vertices[a * 3] - low[0]) * scale[0];
    const ay = (vertices[a * 3 + 1] - low[1]) * scale[1];
    const bx = (vertices[b * 3] - low[0]) * scale[0];
    const by = (vertices[b * 3 + 1] - low[1]) * scale[1];
    const cx = (vertices[c * 3] - low[0]) * scale[0];
    const cy = (vertices[c * 3 + 1] - low[1]) * scale[1];
    const left = Math.min(ax, bx, cx) - RIM;
    const right = Math.max(ax, bx, cx) + RIM;
    const bottom = Math.min(ay, by, cy) - RIM;
    const top = Math.max(ay, by, cy) + RIM;
    if (right < 0 || top < 0 || left > rows || bottom > rows) return;
    const isSmall = (right - left) * (top - bottom) < SMALL;
    const lastRow = grid.clamp(top);
    for (let row = grid.clamp(bottom); row <= lastRow; row++) {
      const span = isSmall ? undefined : spanOf(row, [ax, bx, cx], [ay, by, cy]);
      const first = row * rows + grid.clamp(span ? span[0] - RIM : left);
      const last = row * rows + grid.clamp(span ? span[1] + RIM : right);
      if (!inner) {
        this.#count(a, b, c, starts[first], starts[last + 1]);
        continue;
      }
      for (let cell = first; cell <= last; cell++) {
        const cells = inner.get(cell);
        if (cells) this.cover(a, b, c, cells);
        else this.#count(a, b, c, starts[cell], starts[cell + 1]);
      }
    }
  }

  #count(a: number, b: number, c: number, first: number, end: number): void {
    if (first >= end) return;
    const vertices = this.#vertices;
    const points = this.#points;
    const ax = vertices[a * 3];
    const ay = vertices[a * 3 + 1];
    const bx = vertices[b * 3];
    const by = vertices[b * 3 + 1];
    const cx = vertices[c * 3];
    const cy = vertices[c * 3 + 1];
    for (let at = first; at < end; at++) {
      const x = points[at * 3];
      const y = points[at * 3 + 1];
      // Each side is measured from its lower vertex, so that both triangles at it agree on which one covers the place.
      const ab = a < b ? (bx - ax) * (y - ay) - (by - ay) * (x - ax) : (ax - bx) * (y - by) - (ay - by) * (x - bx);
      const bc = b < c ? (cx - bx) * (y - by) - (cy - by) * (x - bx) : (bx - cx) * (y - cy) - (by - cy) * (x - cx);
      const isBack = ab >= 0 === a < b;
      if ((bc >= 0 === b < c) !== isBack) continue;
      const ca = c < a ? (ax - cx) * (y - cy) - (ay - cy) * (x - cx) : (cx - ax) * (y - ay) - (cy - ay) * (x - ax);
      if ((ca >= 0 === c < a) !== isBack) continue;
      const weight = Math.abs(ab) + Math.abs(bc) + Math.abs(ca);
      const depth =
        Math.abs(bc) * vertices[a * 3 + 2] + Math.abs(ca) * vertices[b * 3 + 2] + Math.abs(ab) * vertices[c * 3 + 2];
      const least = points[at * 3 + 2] + (isBack ? -this.#slack : this.#slack);
      if (depth >= weight * least) this.bodies[this.#places[at]] += isBack ? 1 : -1;
    }
  }
}
