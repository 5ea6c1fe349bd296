import { keepTriangles, nextCorner, squaredDistance, type TracedTriangles, triangleOf } from './triangles';

/** In millimetres. */
export const SHORTEST_EDGE = 1e-4;

const isShort = (positions: Float64Array, from: number, to: number) =>
  squaredDistance(positions, from, to) < SHORTEST_EDGE ** 2;

/** The triangles round every vertex at a short edge. */
function findFans({ positions, triangles }: TracedTriangles): Map<number, number[]> {
  const fans = new Map<number, number[]>();
  for (let side = 0; side < triangles.length; side++) {
    if (isShort(positions, triangles[side], triangles[nextCorner(side)])) fans.set(triangles[side], []);
  }
  if (fans.size === 0) return fans;
  for (let corner = 0; corner < triangles.length; corner++) fans.get(triangles[corner])?.push(triangleOf(corner));
  return fans;
}

/** Collapses the very short edges of a closed surface wherever it stays closed; of two ends, the one that ranks higher stays. */
export function collapseShortEdges(mesh: TracedTriangles, rank: (fan: number[]) => number): TracedTriangles {
  const fans = findFans(mesh);
  if (fans.size === 0) return mesh;
  const triangles = mesh.triangles.slice();
  const isGone = new Uint8Array(mesh.sources.length);
  const ranks = new Map(Array.from(fans, ([vertex, fan]) => [vertex, rank(fan)]));
  const cornersOf = (triangle: number) => triangles.subarray(triangle * 3, triangle * 3 + 3);
  const fanOf = (vertex: number) => (fans.get(vertex) ?? []).filter((triangle) => !isGone[triangle]);

  function neighboursOf(vertex: number): Set<number> {
    const neighbours = new Set(fanOf(vertex).flatMap((triangle) => [...cornersOf(triangle)]));
    neighbours.delete(vertex);
    return neighbours;
  }

  /** A third common neighbour would be left with an edge of four faces, and a tetrahedron with nothing. */
  function staysClosed(own: Set<number>, other: Set<number>): boolean {
    return own.size + other.size > 6 && [...own].filter((vertex) => other.has(vertex)).length === 2;
  }

  function merge(vertex: number, into: number): void {
    for (const triangle of fanOf(vertex)) {
      const corners = cornersOf(triangle);
      if (corners.includes(into)) isGone[triangle] = 1;
      else corners[corners.indexOf(vertex)] = into;
    }
    fans.set(into, [...fanOf(into), ...fanOf(vertex)]);
    fans.delete(vertex);
  }

  function collapseAt(vertex: number): boolean {
    const own = neighboursOf(vertex);
    for (const other of own) {
      if (!isShort(mesh.positions, vertex, other) || (ranks.get(other) ?? -1) < (ranks.get(vertex) ?? 0)) continue;
      if (!staysClosed(own, neighboursOf(other))) continue;
      merge(vertex, other);
      return true;
    }
    return false;
  }

  for (let hasCollapsed = true; hasCollapsed; ) {
    hasCollapsed = [...fans.keys()].filter(collapseAt).length > 0;
  }
  return keepTriangles({ ...mesh, triangles }, (triangle) => !isGone[triangle]);
}
