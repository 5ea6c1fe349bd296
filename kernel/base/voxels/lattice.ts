import type { Steps } from '../slices';
import { crossingAlong } from '../solids/crossing';
import { type Triangles, writeBox } from '../solids/triangles';
import { BitGrid, type Dimensions } from './bitGrid';

/** Grid points in space: the one at x, y, z lies at `origin` + `step` times these. */
export interface Lattice {
  origin: readonly number[];
  step: number;
  dims: Dimensions;
}

/** For each axis, whether the surface passes between a point and the next one along it. */
export type CrossedEdges = readonly [x: BitGrid, y: BitGrid, z: BitGrid];

/** `start` is the grid point before the crossing, valid during the call; `share` how far along the edge it lies. */
type CrossingVisitor = (start: Int32Array, axis: number, share: number, triangle: number) => void;

/**
 * Models are full of faces that lie exactly on grid points, where the three axes could disagree on what is inside. A
 * hair's shift in an odd direction leaves none there.
 */
const SHIFT = [1.37e-5, 0.83e-5, 1.91e-5];

const box = new Float64Array(6);
const span = new Float64Array(2);
const start = new Int32Array(3);

/** The mesh in the numbers of the grid points; it has to lie within the lattice. */
export const toLattice = ({ positions, triangles }: Triangles, { origin, step }: Lattice): Triangles => ({
  positions: positions.map((value, at) => (value - origin[at % 3]) / step + SHIFT[at % 3]),
  triangles,
});

/** Writes how far the triangle reaches along the axis `u` where its `v` lies between `low` and `high`. */
export function writeSpan(
  mesh: Triangles,
  triangle: number,
  u: number,
  v: number,
  low: number,
  high: number,
  out: Float64Array,
) {
  const { positions, triangles } = mesh;
  out[0] = Infinity;
  out[1] = -Infinity;
  for (let corner = 0; corner < 3; corner++) {
    const from = triangles[triangle * 3 + corner] * 3;
    const to = triangles[triangle * 3 + ((corner + 1) % 3)] * 3;
    const fromV = positions[from + v];
    const toV = positions[to + v];
    if (Math.max(fromV, toV) < low || Math.min(fromV, toV) > high) continue;
    const slope = fromV === toV ? 0 : (positions[to + u] - positions[from + u]) / (toV - fromV);
    const first = positions[from + u] + (Math.min(Math.max(fromV, low), high) - fromV) * slope;
    const second = positions[to + u] + (Math.min(Math.max(toV, low), high) - toV) * slope;
    out[0] = Math.min(out[0], first, second);
    out[1] = Math.max(out[1], first, second);
  }
}

function crossTriangle(mesh: Triangles, triangle: number, axis: number, visit: CrossingVisitor): void {
  const u = (axis + 1) % 3;
  const v = (axis + 2) % 3;
  for (start[v] = Math.ceil(box[v]); start[v] <= box[v + 3]; start[v]++) {
    writeSpan(mesh, triangle, u, v, start[v], start[v], span);
    for (start[u] = Math.floor(span[0]); start[u] < span[1] + 1; start[u]++) {
      const crossing = crossingAlong(mesh.positions, mesh.triangles, triangle, axis, start[u], start[v]);
      if (Number.isNaN(crossing)) continue;
      start[axis] = Math.floor(crossing);
      visit(start, axis, crossing - start[axis], triangle);
    }
  }
}

/** Every place where an edge of the grid passes a triangle of a mesh that `toLattice` has placed. */
export function* forEachCrossing(mesh: Triangles, visit: CrossingVisitor): Steps {
  for (let triangle = 0; triangle < mesh.triangles.length / 3; triangle++) {
    writeBox(mesh, triangle, box);
    for (let axis = 0; axis < 3; axis++) crossTriangle(mesh, triangle, axis, visit);
    yield;
  }
}

export function* findCrossedEdges(mesh: Triangles, dims: Dimensions): Steps<CrossedEdges> {
  const crossed = [new BitGrid(dims), new BitGrid(dims), new BitGrid(dims)] as const;
  yield* forEachCrossing(mesh, (point, axis) => crossed[axis].set(point[0], point[1], point[2]));
  return crossed;
}
