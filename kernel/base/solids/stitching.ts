import { PairTable } from '../pairTable';
import { nextCorner, previousCorner, type TracedTriangles, triangleOf } from './triangles';

/** A surface with, for each side, the side that it is joined to, or -1. */
export interface Stitched extends TracedTriangles {
  opposite: Int32Array;
}

/** The sides at each edge as a ring: every side names another at its edge, a lone one itself. */
export function ringSides(triangles: Uint32Array): Int32Array {
  const edges = new PairTable(triangles.length / 2);
  const firstSides = new Int32Array(triangles.length);
  const ring = new Int32Array(triangles.length);
  for (let side = 0; side < triangles.length; side++) {
    const known = edges.size;
    const edge = edges.add(triangles[side], triangles[nextCorner(side)]);
    if (edge === known) firstSides[edge] = side;
    ring[side] = ring[firstSides[edge]];
    ring[firstSides[edge]] = side;
  }
  return ring;
}

function shareFan(opposite: Int32Array, corner: number, other: number): boolean {
  for (let at = opposite[previousCorner(corner)]; at !== corner; at = opposite[previousCorner(at)]) {
    if (at === other) return true;
  }
  return false;
}

/** Two seams between the same two fans would stay one edge with four faces; joined crosswise, both fans fall in two. */
function openPinchedEdges({ triangles, opposite }: Stitched, ring: Int32Array): void {
  for (let side = 0; side < ring.length; side++) {
    for (let other = ring[side]; other !== side; other = ring[other]) {
      if (triangles[other] !== triangles[side]) continue;
      const [across, otherAcross] = [opposite[side], opposite[other]];
      if (across === side || otherAcross === other) continue;
      if (!shareFan(opposite, side, other) || !shareFan(opposite, across, otherAcross)) continue;
      [opposite[side], opposite[otherAcross]] = [otherAcross, side];
      [opposite[other], opposite[across]] = [across, other];
    }
  }
}

/** Gives every fan of triangles a vertex of its own. */
export function partVertices(mesh: Stitched, ring = ringSides(mesh.triangles)): TracedTriangles {
  openPinchedEdges(mesh, ring);
  const triangles = new Uint32Array(mesh.triangles.length);
  const isDone = new Uint8Array(triangles.length);
  const newToOldVertex: number[] = [];
  for (let first = 0; first < triangles.length; first++) {
    if (isDone[first]) continue;
    for (let corner = first; !isDone[corner]; corner = mesh.opposite[previousCorner(corner)]) {
      isDone[corner] = 1;
      triangles[corner] = newToOldVertex.length;
    }
    newToOldVertex.push(mesh.triangles[first]);
  }
  const positions = new Float64Array(newToOldVertex.length * 3);
  for (let at = 0; at < positions.length; at++)
    positions[at] = mesh.positions[newToOldVertex[triangleOf(at)] * 3 + (at % 3)];
  return { positions, triangles, sources: mesh.sources };
}
