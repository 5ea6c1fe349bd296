import { nextCorner, triangleOf } from '../../kernel/base/solids/triangles';
import { findFarthest, findShortestPaths, tracePath } from './paths';
import { cutSides, findVertices, lengthOfSide, type Surface, triangleCount, type Vertices } from './surface';

/** Loops are sought from this many places: the shortest ones pass near one of them. */
const BASE_POINTS = 12;

/** How many handles the surface has, as a torus has one. */
export function countHandles(surface: Surface, vertices: Vertices, borderCount: number): number {
  let openSides = 0;
  for (const side of surface.opposite) if (side < 0) openSides++;
  const edges = (surface.opposite.length + openSides) / 2;
  return Math.max(0, Math.round((2 - borderCount - (vertices.count - edges + triangleCount(surface))) / 2));
}

class JoinedSets {
  readonly #parents: Int32Array;

  constructor(count: number) {
    this.#parents = Int32Array.from({ length: count }, (_, at) => at);
  }

  find(element: number): number {
    let root = element;
    while (this.#parents[root] !== root) {
      this.#parents[root] = this.#parents[this.#parents[root]];
      root = this.#parents[root];
    }
    return root;
  }

  /** Answers whether they were apart. */
  join(one: number, other: number): boolean {
    const [a, b] = [this.find(one), this.find(other)];
    this.#parents[a] = b;
    return a !== b;
  }
}

/**
 * The shortest loops through one place that open all handles: the edges that are neither on the shortest paths from
 * there nor needed to hold the faces together, each with its way back on both sides.
 */
function findLoops(
  surface: Surface,
  vertices: Vertices,
  borders: readonly number[][],
  base: number,
): { sides: Set<number>; length: number } {
  const { opposite, isDiagonal } = surface;
  const paths = findShortestPaths(surface, vertices, [base]);
  const isOnPath = new Uint8Array(opposite.length);
  for (const side of paths.arrivals) {
    if (side < 0) continue;
    isOnPath[side] = 1;
    if (opposite[side] >= 0) isOnPath[opposite[side]] = 1;
  }
  const faces = new JoinedSets(triangleCount(surface) + borders.length);
  for (const [hole, sides] of borders.entries()) {
    for (const side of sides) if (!isOnPath[side]) faces.join(triangleOf(side), triangleCount(surface) + hole);
  }
  const candidates: { side: number; length: number }[] = [];
  for (let side = 0; side < opposite.length; side++) {
    if (opposite[side] < side) continue;
    if (isDiagonal[side]) faces.join(triangleOf(side), triangleOf(opposite[side]));
    else if (!isOnPath[side]) {
      const [a, b] = [vertices.ofCorner[side], vertices.ofCorner[nextCorner(side)]];
      candidates.push({ side, length: paths.distances[a] + paths.distances[b] + lengthOfSide(surface, side) });
    }
  }
  candidates.sort((one, other) => other.length - one.length || one.side - other.side);
  const loops = candidates.filter(({ side }) => faces.join(triangleOf(side), triangleOf(opposite[side])));
  const joining = new Set(loops.map(({ side }) => side));
  const sides = new Set<number>();
  let length = 0;
  for (const loop of candidates) {
    if (joining.has(loop.side)) continue;
    length += loop.length;
    sides.add(loop.side);
    for (const end of [loop.side, nextCorner(loop.side)])
      for (const side of tracePath(vertices, paths, vertices.ofCorner[end])) sides.add(side);
  }
  return { sides, length };
}

/** Opens the handles; the holes of the surface are closed for that, so that they stay holes. */
export function cutHandles(surface: Surface, vertices: Vertices, borders: readonly number[][]): void {
  const step = Math.max(1, Math.floor(vertices.count / BASE_POINTS));
  let best: ReturnType<typeof findLoops> | undefined;
  for (let base = 0; base < vertices.count; base += step) {
    const loops = findLoops(surface, vertices, borders, base);
    if (loops.sides.size > 0 && (!best || loops.length < best.length)) best = loops;
  }
  if (best) cutSides(surface, best.sides);
}

/** Cuts a closed surface between its two farthest points. */
export function cutClosed(surface: Surface, vertices: Vertices): void {
  const start = findFarthest(findShortestPaths(surface, vertices, [0]));
  const paths = findShortestPaths(surface, vertices, [start]);
  const path = tracePath(vertices, paths, findFarthest(paths));
  // A cut along one edge opens nothing: its ends are both single places still.
  const [side] = path;
  if (path.length === 1) path.push(findNeighbour(surface, side));
  cutSides(surface, path);
}

function findNeighbour({ isDiagonal }: Surface, side: number): number {
  const next = nextCorner(side);
  return isDiagonal[next] ? nextCorner(next) : next;
}

/** Joins the hole to the nearest other border by a cut. */
export function cutHole(surface: Surface, hole: readonly number[]): void {
  const vertices = findVertices(surface);
  const rim = new Set(hole.map((side) => vertices.ofCorner[side]));
  const paths = findShortestPaths(surface, vertices, rim);
  let nearest = -1;
  for (let vertex = 0; vertex < vertices.count; vertex++) {
    if (!vertices.isBorder[vertex] || rim.has(vertex)) continue;
    if (nearest < 0 || paths.distances[vertex] < paths.distances[nearest]) nearest = vertex;
  }
  if (nearest >= 0) cutSides(surface, tracePath(vertices, paths, nearest));
}
