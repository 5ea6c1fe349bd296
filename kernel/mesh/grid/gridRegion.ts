import { constrainedDelaunayTriangulation } from '../../profile/fill/triangulate';
import { checkIfQuadIsConvex, findQuad } from '../quads';
import type { GridLattice } from './gridLattice';

type Side = readonly [from: number, to: number];

/** Positive when the loop runs counter-clockwise. */
function signedArea({ xs, ys }: GridLattice, loop: readonly number[]): number {
  let area = 0;
  for (const [place, point] of loop.entries()) {
    const next = loop[(place + 1) % loop.length];
    area += xs[point] * ys[next] - xs[next] * ys[point];
  }
  return area;
}

/** The pieces of one cell that are left of it, each a list of points that runs around the piece. */
function traceLoops({ xs, ys }: GridLattice, sides: Side[]): number[][] {
  const next = new Map<number, number[]>();
  for (const [from, to] of sides) next.set(from, [...(next.get(from) ?? []), to]);
  const turnAt = (before: number, at: number, after: number) => {
    const [ux, uy, vx, vy] = [xs[at] - xs[before], ys[at] - ys[before], xs[after] - xs[at], ys[after] - ys[at]];
    return Math.atan2(ux * vy - uy * vx, ux * vx + uy * vy);
  };
  const loops: number[][] = [];
  for (const [start, ends] of next) {
    while (ends.length > 0) {
      const loop = [start];
      let current = ends.pop();
      while (current !== undefined && current !== start) {
        const [before, at] = [loop[loop.length - 1], current];
        loop.push(at);
        const choices = next.get(at) ?? [];
        // Pieces that touch in a point stay apart when every turn is the sharpest one to the left.
        choices.sort((one, other) => turnAt(before, at, one) - turnAt(before, at, other));
        current = choices.pop();
      }
      if (current === start && loop.length > 2) loops.push(loop);
    }
  }
  return loops;
}

/** Triangles, or a quad when two make one; all look along the normal of the plane. */
function fillLoops(lattice: GridLattice, loops: readonly number[][]): number[][] {
  const points = loops.flat();
  const sides: Side[] = [];
  let first = 0;
  for (const loop of loops) {
    for (let place = 0; place < loop.length; place++) sides.push([first + place, first + ((place + 1) % loop.length)]);
    first += loop.length;
  }
  const coordinates = points.map((point) => [lattice.xs[point], lattice.ys[point]] as const);
  const triangles = constrainedDelaunayTriangulation(coordinates, sides);
  if (triangles.length === 2) {
    const [q0, q1, q2, q3] = findQuad(...triangles[0], ...triangles[1]).map((place) => points[place]);
    const { positions } = lattice;
    // Keeps the triangles' diagonal: the other one may cut off a straight corner, a sliver that faces anywhere.
    if (checkIfQuadIsConvex(positions[q3], positions[q2], positions[q1], positions[q0])) return [[q2, q1, q0, q3]];
  }
  return triangles.map(([a, b, c]) => [points[c], points[b], points[a]]);
}

/** One region of the plane, an outline with the holes directly in it, cell by cell. */
export class GridRegion {
  readonly firstColumn: number;
  readonly lastColumn: number;
  readonly #firstRow: number;
  readonly #lastRow: number;
  readonly #lattice: GridLattice;
  readonly #loops: number[][];
  /** Pieces of the outline by the cell that they run through. */
  readonly #pieces = new Map<number, Side[]>();
  /** Points of the outline on the lines of the grid. */
  readonly #onLines = { column: new Map<number, Set<number>>(), row: new Map<number, Set<number>>() };
  /** Pieces of the outline that run along a line: where they lead to from each point. */
  readonly #alongLines = new Map<number, number[]>();
  readonly #touched = new Set<number>();
  readonly #outline = new Set<number>();
  /** Pieces of the outline by the rows they cross, for the question what lies inside. */
  readonly #piecesOfRow = new Map<number, Side[]>();

  constructor(lattice: GridLattice, outline: readonly number[], holes: readonly (readonly number[])[]) {
    this.#lattice = lattice;
    const turn = (loop: readonly number[], isPositive: boolean) =>
      signedArea(lattice, loop) > 0 === isPositive ? [...loop] : [...loop].reverse();
    this.#loops = [turn(outline, true), ...holes.map((hole) => turn(hole, false))];
    const columns = outline.map((point) => lattice.columnAt(lattice.xs[point]));
    const rows = outline.map((point) => lattice.rowAt(lattice.ys[point]));
    const bound = (values: number[], pick: (a: number, b: number) => number, last: number) =>
      Math.min(Math.max(values.reduce(pick), 0), last);
    this.firstColumn = bound(columns, (a, b) => Math.min(a, b), lattice.columns - 1);
    this.lastColumn = bound(columns, (a, b) => Math.max(a, b), lattice.columns - 1);
    this.#firstRow = bound(rows, (a, b) => Math.min(a, b), lattice.rows - 1);
    this.#lastRow = bound(rows, (a, b) => Math.max(a, b), lattice.rows - 1);
    for (const loop of this.#loops) this.#addLoop(loop);
  }

  /** The outline and the holes, the region on their left. */
  get loops(): readonly (readonly number[])[] {
    return this.#loops;
  }

  isOnOutline(point: number): boolean {
    return this.#outline.has(point);
  }

  /** The faces of one column of cells. */
  fillColumn(column: number): number[][] {
    const faces: number[][] = [];
    for (let row = this.#firstRow; row <= this.#lastRow; row++) {
      if (this.#touched.has(this.#cellKey(column, row))) faces.push(...this.#fillCutCell(column, row));
      else if (this.#isCellInside(column, row)) faces.push(this.#wholeCell(column, row));
    }
    return faces;
  }

  /** Only the cells that the outline does not touch in any point. */
  fillInnerColumn(column: number): number[][] {
    const faces: number[][] = [];
    for (let row = this.#firstRow; row <= this.#lastRow; row++) {
      if (this.#touched.has(this.#cellKey(column, row)) || !this.#isCellInside(column, row)) continue;
      const cell = this.#wholeCell(column, row);
      if (!cell.some((corner) => this.#outline.has(corner))) faces.push(cell);
    }
    return faces;
  }

  /** What lies between the outline and these loops inside it, without new points on the outline. */
  fillAround(inner: readonly number[][]): number[][] {
    return fillLoops(this.#lattice, [...this.#loops, ...inner]);
  }

  #cellKey(column: number, row: number): number {
    return column * (this.#lattice.rows + 1) + row;
  }

  #addLoop(loop: readonly number[]): void {
    const lattice = this.#lattice;
    for (const [place, from] of loop.entries()) {
      const chain = lattice.splitSide(from, loop[(place + 1) % loop.length]);
      for (let at = 1; at < chain.length; at++) {
        this.#addPieceToRows(chain[at - 1], chain[at]);
        this.#addPiece(chain[at - 1], chain[at]);
      }
    }
  }

  #addPieceToRows(from: number, to: number): void {
    const { ys, snap } = this.#lattice;
    // Where the outline runs both ways, both pieces must be passed on the same side.
    const piece: Side = from < to ? [from, to] : [to, from];
    const last = this.#lattice.rowAt(Math.max(ys[from], ys[to]) + snap);
    for (let row = this.#lattice.rowAt(Math.min(ys[from], ys[to]) - snap); row <= last; row++) {
      const pieces = this.#piecesOfRow.get(row);
      if (pieces) pieces.push(piece);
      else this.#piecesOfRow.set(row, [piece]);
    }
  }

  #addPiece(from: number, to: number): void {
    const lattice = this.#lattice;
    this.#touchLines(from);
    const sharesLine = (kind: 'column' | 'row') => {
      const lines = lattice.linesOf(to, kind);
      return lattice.linesOf(from, kind).some((line) => lines.includes(line));
    };
    // A piece along a line of the grid is found again as a part of the cells' sides.
    if (sharesLine('column') || sharesLine('row')) {
      this.#alongLines.set(from, [...(this.#alongLines.get(from) ?? []), to]);
      return;
    }
    const column = lattice.columnAt((lattice.xs[from] + lattice.xs[to]) / 2);
    const key = this.#cellKey(column, lattice.rowAt((lattice.ys[from] + lattice.ys[to]) / 2));
    this.#touched.add(key);
    this.#pieces.set(key, [...(this.#pieces.get(key) ?? []), [from, to]]);
  }

  /** Cells with a point of the outline on one of their sides must use it; at their corners they do anyway. */
  #touchLines(point: number): void {
    const lattice = this.#lattice;
    this.#outline.add(point);
    const [columns, rows] = [lattice.linesOf(point, 'column'), lattice.linesOf(point, 'row')];
    for (const column of columns) {
      this.#onLines.column.set(column, (this.#onLines.column.get(column) ?? new Set()).add(point));
      if (rows.length > 0) continue;
      const row = lattice.rowAt(lattice.ys[point]);
      this.#touched.add(this.#cellKey(column - 1, row)).add(this.#cellKey(column, row));
    }
    for (const row of rows) {
      this.#onLines.row.set(row, (this.#onLines.row.get(row) ?? new Set()).add(point));
      if (columns.length > 0) continue;
      const column = lattice.columnAt(lattice.xs[point]);
      this.#touched.add(this.#cellKey(column, row - 1)).add(this.#cellKey(column, row));
    }
  }

  #contains(x: number, y: number): boolean {
    const { xs, ys } = this.#lattice;
    let isInside = false;
    for (const [from, to] of this.#piecesOfRow.get(this.#lattice.rowAt(y)) ?? []) {
      if (ys[from] > y === ys[to] > y) continue;
      const crossing = xs[from] + ((y - ys[from]) / (ys[to] - ys[from])) * (xs[to] - xs[from]);
      if (x < crossing) isInside = !isInside;
    }
    return isInside;
  }

  #isCellInside(column: number, row: number): boolean {
    const lattice = this.#lattice;
    return this.#contains(lattice.lineX(column) + lattice.width / 2, lattice.lineY(row) + lattice.height / 2);
  }

  #wholeCell(column: number, row: number): number[] {
    const lattice = this.#lattice;
    return [
      lattice.node(column + 1, row),
      lattice.node(column, row),
      lattice.node(column, row + 1),
      lattice.node(column + 1, row + 1),
    ];
  }

  #fillCutCell(column: number, row: number): number[][] {
    const sides = [...(this.#pieces.get(this.#cellKey(column, row)) ?? []), ...this.#sidesInside(column, row)];
    const loops = traceLoops(this.#lattice, sides);
    const hasHoles = loops.some((loop) => signedArea(this.#lattice, loop) < 0);
    return hasHoles ? fillLoops(this.#lattice, loops) : loops.flatMap((loop) => fillLoops(this.#lattice, [loop]));
  }

  /** The parts of the cell's sides that bound the region, counter-clockwise. */
  #sidesInside(column: number, row: number): Side[] {
    const lattice = this.#lattice;
    const { xs, ys } = lattice;
    const [right, left, top, opposite] = this.#wholeCell(column, row);
    const chains = [
      this.#pointsBetween('row', row, left, right, xs),
      this.#pointsBetween('column', column + 1, right, opposite, ys),
      this.#pointsBetween('row', row + 1, top, opposite, xs).reverse(),
      this.#pointsBetween('column', column, left, top, ys).reverse(),
    ];
    return chains.flatMap((chain) => {
      const directions = this.#findDirections(chain);
      const sides = chain.slice(1).map((to, place): Side => [chain[place], to]);
      return sides.filter(([from, to], place) => {
        if (directions[place] !== 0) return directions[place] > 0;
        // Where the outline runs both ways, the region lies on both sides or on neither, as where it doesn't run.
        return this.#contains((xs[from] + xs[to]) / 2, (ys[from] + ys[to]) / 2);
      });
    });
  }

  /** How often the outline runs along each part of a cell's side, less how often it runs against it. */
  #findDirections(chain: readonly number[]): number[] {
    const directions = chain.slice(1).fill(0);
    for (const [place, from] of chain.entries()) {
      for (const to of this.#alongLines.get(from) ?? []) {
        const end = chain.indexOf(to);
        for (let at = place; at < end; at++) directions[at]++;
        for (let at = end; at >= 0 && at < place; at++) directions[at]--;
      }
    }
    return directions;
  }

  #pointsBetween(kind: 'column' | 'row', line: number, first: number, last: number, values: number[]): number[] {
    const between = [...(this.#onLines[kind].get(line) ?? [])].filter(
      (point) => point !== first && point !== last && values[point] > values[first] && values[point] < values[last],
    );
    return [first, ...between.sort((one, other) => values[one] - values[other]), last];
  }
}
