import { previousCorner, ringSides, type TracedTriangles, triangleOf } from './triangles';

/** A surface with, for each side, the side that it is joined to, or -1. */
export interface Stitched extends TracedTriangles {
  opposite: Int32Array;
}

export function joinSides(opposite: Int32Array, side: number, other: number): void {
  opposite[side] = other;
  opposite[other] = side;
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
