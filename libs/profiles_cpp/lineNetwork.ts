/*
 * Welds flat vertex and edge arrays into a graph of points and lines, lets callers reshape it, and
 * flattens it again. Reading rounds coordinates to find equal points, drops edges that collapse
 * and settles which points may change. Callers then add points and redirect or replace lines with
 * the help of the adjacency lists and the straightness test. Writing merges the ends of lines that
 * became too short and renumbers what is left. The arrays for places, corners and sources run in
 * parallel, so a point has to enter all three at once.
 */
import { PointTable } from '../../kernel/base/weld';

export interface LineInput {
  vertices: Float32Array;
  edges: Uint32Array;
  selected: Uint32Array;
}

export interface LineOutput {
  vertices: Float32Array;
  edges: Uint32Array;
  map: Int32Array;
  edgeMap: Int32Array;
}

export type Place = readonly [x: number, y: number, z: number];

export interface Line {
  a: number;
  b: number;
  /** The line of the input that it stems from. */
  source: number;
}

/** Of the size of the drawing: points closer than that are one. */
const WELD_SHARE = 1e-7;
/** Sine of the angle below which a path runs straight on. */
const STRAIGHT = 1e-4;

export const distance = (a: Place, b: Place): number => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);

export const between = (a: Place, b: Place, share: number): Place => [
  a[0] + (b[0] - a[0]) * share,
  a[1] + (b[1] - a[1]) * share,
  a[2] + (b[2] - a[2]) * share,
];

/**
 * The largest absolute coordinate, not the extent, so a drawing far from the origin gets coarser
 * cells. Empty or all-zero input gives 1, which keeps the division by it finite.
 */
const sizeOf = (vertices: ArrayLike<number>): number => {
  let largest = 0;
  for (let at = 0; at < vertices.length; at++) largest = Math.max(largest, Math.abs(vertices[at]));
  return largest || 1;
};

/** Straight lines between points; equal points of the input are one. */
export class LineNetwork {
  places: Place[] = [];
  lines: Line[] = [];
  /** Per point: it may change, and exactly two lines meet there. */
  isCorner: boolean[] = [];
  /** Per point the first of the input at its place, or -1. */
  sources: number[] = [];

  static read({ vertices, edges, selected }: LineInput): LineNetwork {
    const network = new LineNetwork();
    // With a largest coordinate of 100 a cell is 0.00001 wide, so 12.500001 and 12.500002 both
    // round to 1250000 and become one point.
    const cells = 1 / (sizeOf(vertices) * WELD_SHARE);
    const points = new PointTable(vertices.length / 3);
    const pointOf = Int32Array.from({ length: vertices.length / 3 }, (_, vertex) => {
      const place: Place = [vertices[vertex * 3], vertices[vertex * 3 + 1], vertices[vertex * 3 + 2]];
      if (!place.every(Number.isFinite)) throw new Error(`Point ${vertex} of the drawing has no finite place.`);
      // Taken before the point is added: only a new cell gets the old size as its number, and only
      // then are place and source stored. Later vertices of that cell are just mapped to it.
      const known = points.size;
      const point = points.add(...(place.map((value) => Math.round(value * cells)) as [number, number, number]));
      if (point === known) {
        network.places.push(place);
        network.sources.push(vertex);
      }
      return point;
    });
    const isSelected = new Uint8Array(pointOf.length);
    for (const vertex of selected) isSelected[vertex] = 1;
    network.isCorner = network.places.map(() => true);
    // One vertex that isn't selected locks its point, even if others welded into it are selected.
    for (const [vertex, point] of pointOf.entries()) if (!isSelected[vertex]) network.isCorner[point] = false;
    for (let source = 0; source * 2 < edges.length; source++) {
      const [from, to] = [edges[source * 2], edges[source * 2 + 1]];
      if (Math.max(from, to) >= pointOf.length) throw new Error(`Line ${source} names a point that is not there.`);
      // The source counts the dropped edges too, so that it remains an index into the input.
      if (pointOf[from] !== pointOf[to]) network.lines.push({ a: pointOf[from], b: pointOf[to], source });
    }
    // Counted only now, as welding and dropped edges change how many lines meet. Callers rely on
    // it when they take exactly two lines from a corner's list.
    for (const [point, around] of network.listLinesAtPoints().entries()) {
      if (around.length !== 2) network.isCorner[point] = false;
    }
    return network;
  }

  /**
   * Without the flag a new point is fixed. It has no source, hence the -1.
   */
  addPoint(place: Place, isCorner = false): number {
    this.sources.push(-1);
    this.isCorner.push(isCorner);
    return this.places.push(place) - 1;
  }

  /**
   * The lists hold indices into the lines as they are now, so they must be made again once lines
   * are replaced or filtered.
   */
  listLinesAtPoints(): number[][] {
    const around: number[][] = this.places.map(() => []);
    for (const [line, { a, b }] of this.lines.entries()) {
      around[a].push(line);
      around[b].push(line);
    }
    return around;
  }

  /**
   * The point must be an end of the line; for any other the answer is simply a.
   */
  farEnd(line: number, point: number): number {
    const { a, b } = this.lines[line];
    return a === point ? b : a;
  }

  runsStraight(point: number, one: number, other: number): boolean {
    const [at, from, to] = [this.places[point], this.places[one], this.places[other]];
    const [ux, uy, uz] = [at[0] - from[0], at[1] - from[1], at[2] - from[2]];
    const [vx, vy, vz] = [to[0] - at[0], to[1] - at[1], to[2] - at[2]];
    const turn = Math.hypot(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx);
    // The cross product is the sine times both lengths, so the test doesn't depend on scale. A
    // path that turns right back has a sine of 0 as well, which is why the dot product must be
    // positive; that also rules out neighbours at the point's own place.
    return ux * vx + uy * vy + uz * vz > 0 && turn <= STRAIGHT * distance(at, from) * distance(at, to);
  }

  /** Without lines that have no length, and points that no line uses. */
  write(): LineOutput {
    let scale = 0;
    for (const [x, y, z] of this.places) scale = Math.max(scale, Math.abs(x), Math.abs(y), Math.abs(z));
    const merged = new Int32Array(this.places.length).fill(-1);
    const rootOf = (point: number): number => {
      let root = point;
      while (merged[root] >= 0) root = merged[root];
      return root;
    };
    for (const { a, b } of this.lines) {
      const [one, other] = [rootOf(a), rootOf(b)];
      // Only roots are linked, and only different ones: a point linked to itself would keep rootOf
      // running forever.
      if (one !== other && distance(this.places[a], this.places[b]) < scale * WELD_SHARE) merged[other] = one;
    }
    const pointToNew = new Int32Array(this.places.length).fill(-1);
    const vertices = new Float32Array(this.places.length * 3);
    const map = new Int32Array(this.places.length);
    const edges = new Uint32Array(this.lines.length * 2);
    const edgeMap = new Int32Array(this.lines.length);
    let [points, lines] = [0, 0];
    // Gives a point its number when a line first uses it, so points without lines get none and the
    // arrays stay dense up to the cut at the end.
    const numberOf = (root: number) => {
      if (pointToNew[root] < 0) {
        vertices.set(this.places[root], points * 3);
        map[points] = this.sources[root];
        pointToNew[root] = points++;
      }
      return pointToNew[root];
    };
    for (const { a, b, source } of this.lines) {
      const [one, other] = [rootOf(a), rootOf(b)];
      // Ends may also have been merged by way of other short lines, so the roots are compared and
      // not the length.
      if (one === other) continue;
      edges[lines * 2] = numberOf(one);
      edges[lines * 2 + 1] = numberOf(other);
      edgeMap[lines++] = source;
    }
    return {
      vertices: vertices.slice(0, points * 3),
      edges: edges.slice(0, lines * 2),
      map: map.slice(0, points),
      edgeMap: edgeMap.slice(0, lines),
    };
  }
}
