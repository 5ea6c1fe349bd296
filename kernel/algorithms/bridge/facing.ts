import type { Geometry } from '../../geometry/contracts';
import { hiddenPartsOf } from '../../geometry/group';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import { cornersOfFace } from '../../geometry/meshElements';

const turnSide = (side: string) => side.split(';').reverse().join(';');

function markVertices(geometry: Geometry, firstFace: number): Uint8Array {
  const faces = geometry.getFaces();
  const marks = new Uint8Array(geometry.getVertexAmount());
  for (let at = firstFace * 4; at < faces.length; at++) if (faces[at] >= 0) marks[faces[at]] = 1;
  return marks;
}

/**
 * Turns a bridge over that was merged into a solid, from a face on, when it would lie inside out there: along an open
 * rim its faces have to run against those of the solid.
 */
export function faceLikeNeighbours(geometry: Geometry, firstOfBridge: number): void {
  const faces = geometry.getFaces();
  const onBridge = markVertices(geometry, firstOfBridge);
  const sidesOf = (face: number): string[] => {
    // Most of a large solid lies far from the bridge.
    if (!(onBridge[faces[face * 4]] || onBridge[faces[face * 4 + 1]] || onBridge[faces[face * 4 + 2]])) return [];
    const corners = Array.from(faces.subarray(face * 4, face * 4 + 4)).filter((id) => id >= 0);
    return corners.flatMap((from, at) => {
      const to = corners[(at + 1) % corners.length];
      return onBridge[from] === 1 && onBridge[to] === 1 ? `${from};${to}` : [];
    });
  };
  // What two faces of the solid share is no rim.
  const rims = new Set<string>();
  for (let face = 0; face < firstOfBridge; face++)
    for (const side of sidesOf(face)) if (!rims.delete(turnSide(side))) rims.add(side);
  let agreeing = 0;
  for (let face = firstOfBridge; face < faces.length / 4; face++) {
    for (const side of sidesOf(face)) {
      if (rims.has(side)) agreeing--;
      else if (rims.has(turnSide(side))) agreeing++;
    }
  }
  for (let at = firstOfBridge * 4; agreeing < 0 && at < faces.length; at += 4)
    faces.subarray(at, at + (faces[at + 3] < 0 ? 3 : 4)).reverse();
}

/** Makes a bridge, from a face on, belong to a part that it touches and that is shown, as all that is picked is. */
export function joinPartOfNeighbour(geometry: Geometry, firstOfBridge: number): void {
  const owners = polygonsAndGroupsOf(geometry);
  const hidden = new Set(hiddenPartsOf(geometry));
  const onBridge = markVertices(geometry, firstOfBridge);
  for (let face = 0; face < firstOfBridge; face++) {
    const part = owners[face * 2 + 1];
    if (hidden.has(part) || !cornersOfFace(geometry, face).some((corner) => onBridge[corner] === 1)) continue;
    for (let at = firstOfBridge; at < geometry.getFaceAmount(); at++) owners[at * 2 + 1] = part;
    return;
  }
}
