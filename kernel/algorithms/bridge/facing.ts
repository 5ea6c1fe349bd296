import type { Geometry } from '../../geometry/contracts';

const turnSide = (side: string) => side.split(';').reverse().join(';');

/**
 * Turns a bridge over that was merged into a solid, from a face on, when it would lie inside out there: along an open
 * rim its faces have to run against those of the solid.
 */
export function faceLikeNeighbours(geometry: Geometry, firstOfBridge: number): void {
  const faces = geometry.getFaces();
  const onBridge = new Uint8Array(geometry.getVertexAmount());
  for (let at = firstOfBridge * 4; at < faces.length; at++) if (faces[at] >= 0) onBridge[faces[at]] = 1;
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
