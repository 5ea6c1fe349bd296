import { Vector3 } from 'three';
import type { Geometry, Ids } from '../contracts';
import { IntersectionPlane } from '../intersectionPlane';
import { chainEdges, isClosedChain } from './edgeChains';

const plane = new IntersectionPlane(false);
const vertex = new Vector3();

interface Path {
  vertices: number[];
  closed: boolean;
}

/** True when the path turns counter-clockwise at its lowest vertex, in the coordinates of the plane. */
function turnsCounterClockwise(geometry: Geometry, path: Path, normal: Vector3): boolean {
  const positions = geometry.getVertices();
  plane.setFromPointAndNormal(vertex.fromArray(positions, path.vertices[0] * 3), normal);
  const points = path.vertices.map((id) => plane.projectPoint(vertex.fromArray(positions, id * 3)).clone());
  let lowest = 0;
  for (const [place, point] of points.entries()) {
    const least = points[lowest];
    if (point.y < least.y || (point.y === least.y && point.x < least.x)) lowest = place;
  }
  const edges = path.closed ? points.length : points.length - 1;
  if (lowest >= edges) return false;
  const previous = points[(lowest + edges - 1) % edges];
  const next = points[(lowest + 1) % edges];
  const corner = points[lowest];
  return (corner.x - previous.x) * (next.y - corner.y) - (corner.y - previous.y) * (next.x - corner.x) > 0;
}

/**
 * Chains edges into paths: per path its number of vertices, then their ids. Closed paths run clockwise in the
 * coordinates of the plane with the given normal; `closedFlags` says of each path whether it is one.
 */
export function sortEdgesIntoPaths(
  geometry: Geometry,
  edgeIds: Ids,
  normal: Vector3,
  closedFlags: boolean[] = [],
): Uint32Array {
  const edges = geometry.getEdges();
  const ends = Array.from({ length: edgeIds.length * 2 }, (_, at) => edges[edgeIds[at >> 1] * 6 + (at % 2)]);
  const out: number[] = [];
  for (const { vertices, edges: places } of chainEdges(ends)) {
    // The edges of the table run head to tail from now on.
    for (const [at, place] of places.entries()) edges.set(vertices.slice(at, at + 2), edgeIds[place] * 6);
    const closed = isClosedChain(vertices);
    const path = { vertices: closed ? vertices.slice(0, -1) : vertices, closed };
    if (turnsCounterClockwise(geometry, path, normal)) path.vertices.reverse();
    out.push(path.vertices.length);
    for (const id of path.vertices) out.push(id);
    closedFlags.push(path.closed);
  }
  return Uint32Array.from(out);
}
