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
    const cells = 1 / (sizeOf(vertices) * WELD_SHARE);
    const points = new PointTable(vertices.length / 3);
    const pointOf = Int32Array.from({ length: vertices.length / 3 }, (_, vertex) => {
      const place: Place = [vertices[vertex * 3], vertices[vertex * 3 + 1], vertices[vertex * 3 + 2]];
      if (!place.every(Number.isFinite)) throw new Error(`Point ${vertex} of the drawing has no finite place.`);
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
    for (const [vertex, point] of pointOf.entries()) if (!isSelected[vertex]) network.isCorner[point] = false;
    for (let source = 0; source * 2 < edges.length; source++) {
      const [from, to] = [edges[source * 2], edges[source * 2 + 1]];
      if (Math.max(from, to) >= pointOf.length) throw new Error(`Line ${source} names a point that is not there.`);
      if (pointOf[from] !== pointOf[to]) network.lines.push({ a: pointOf[from], b: pointOf[to], source });
    }
    for (const [point, around] of network.listLinesAtPoints().entries()) {
      if (around.length !== 2) network.isCorner[point] = false;
    }
    return network;
  }

  addPoint(place: Place, isCorner = false): number {
    this.sources.push(-1);
    this.isCorner.push(isCorner);
    return this.places.push(place) - 1;
  }

  listLinesAtPoints(): number[][] {
    const around: number[][] = this.places.map(() => []);
    for (const [line, { a, b }] of this.lines.entries()) {
      around[a].push(line);
      around[b].push(line);
    }
    return around;
  }

  farEnd(line: number, point: number): number {
    const { a, b } = this.lines[line];
    return a === point ? b : a;
  }

  runsStraight(point: number, one: number, other: number): boolean {
    const [at, from, to] = [this.places[point], this.places[one], this.places[other]];
    const [ux, uy, uz] = [at[0] - from[0], at[1] - from[1], at[2] - from[2]];
    const [vx, vy, vz] = [to[0] - at[0], to[1] - at[1], to[2] - at[2]];
    const turn = Math.hypot(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx);
    return ux * vx + uy * vy + uz * vz > 0 && turn <= STRAIGHT * distance(at, from) * distance(at, to);
  }

  /** Without lines that have no length, and points that no line uses. */
  write(): LineOutput {
    const scale = sizeOf(this.places.flat());
    const pointToNew = new Int32Array(this.places.length).fill(-1);
    const merged = new Int32Array(this.places.length).map((_, point) => point);
    const rootOf = (point: number): number => {
      let root = point;
      while (merged[root] !== root) root = merged[root];
      return root;
    };
    for (const { a, b } of this.lines) {
      if (distance(this.places[a], this.places[b]) < scale * WELD_SHARE) merged[rootOf(b)] = rootOf(a);
    }
    const vertices: number[] = [];
    const map: number[] = [];
    const numberOf = (point: number) => {
      const root = rootOf(point);
      if (pointToNew[root] < 0) {
        pointToNew[root] = map.push(this.sources[root]) - 1;
        vertices.push(...this.places[root]);
      }
      return pointToNew[root];
    };
    const kept = this.lines.filter(({ a, b }) => rootOf(a) !== rootOf(b));
    return {
      edges: Uint32Array.from(kept.flatMap(({ a, b }) => [numberOf(a), numberOf(b)])),
      edgeMap: Int32Array.from(kept, ({ source }) => source),
      vertices: Float32Array.from(vertices),
      map: Int32Array.from(map),
    };
  }
}
