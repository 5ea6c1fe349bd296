import { countUp, sortByKey } from '../../base/sorting';

/** A cell with more places is a grid of its own. */
const MOST_IN_CELL = 100;

/** Places by the cells in which a view shows them. Fine details may hold most of them: there the cells are smaller. */
export class PlaceGrid {
  readonly rows: number;
  /** In millimetres. */
  readonly low = [Infinity, Infinity];
  /** Cells per millimetre. */
  readonly scale: readonly number[];
  /** Where in the list each cell begins, row by row, and the last one ends. */
  readonly starts: Uint32Array;
  /** By cell; nothing where all are plain. */
  readonly inner: Map<number, PlaceGrid> | undefined;

  /** Sorts the list between those ends. The points are width, height and depth of every place. */
  constructor(points: Float64Array, list: Uint32Array, first = 0, end = list.length) {
    const places = list.slice(first, end);
    const high = [-Infinity, -Infinity];
    for (const place of places) {
      for (let axis = 0; axis < 2; axis++) {
        this.low[axis] = Math.min(this.low[axis], points[place * 3 + axis]);
        high[axis] = Math.max(high[axis], points[place * 3 + axis]);
      }
    }
    this.rows = Math.ceil(Math.sqrt(places.length));
    this.scale = high.map((highest, axis) => this.rows / (highest - this.low[axis] || 1));

    const amount = this.rows ** 2;
    const cells = new Uint32Array(places.length);
    this.starts = new Uint32Array(amount + 1).fill(first);
    for (let at = 0; at < cells.length; at++) {
      const [x, y] = [points[places[at] * 3], points[places[at] * 3 + 1]];
      const row = this.clamp((y - this.low[1]) * this.scale[1]);
      cells[at] = row * this.rows + this.clamp((x - this.low[0]) * this.scale[0]);
      this.starts[cells[at] + 1]++;
    }
    for (let cell = 1; cell <= amount; cell++) this.starts[cell] += this.starts[cell - 1] - first;
    const order = sortByKey(countUp(places.length), cells, amount);
    for (let at = 0; at < order.length; at++) list[first + at] = places[order[at]];

    for (let cell = 0; cell < amount; cell++) {
      const inCell = this.starts[cell + 1] - this.starts[cell];
      // Places that all lie on one another can't be told apart.
      if (inCell <= MOST_IN_CELL || inCell === places.length) continue;
      this.inner ??= new Map();
      this.inner.set(cell, new PlaceGrid(points, list, this.starts[cell], this.starts[cell + 1]));
    }
  }

  clamp(cell: number): number {
    return Math.floor(Math.max(0, Math.min(this.rows - 1, cell)));
  }
}
