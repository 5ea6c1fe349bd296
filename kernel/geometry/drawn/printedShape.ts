import { BufferAttribute, type BufferGeometry } from 'three';
import { isWatertight } from '../../base/solids/enclosed';
import { sortIntoBodies } from '../../base/solids/shells';
import type { Mesh } from '../contracts';
import { keepCorners, shareShownShape } from './shownShape';
import { listCornerVertices, listWholeGroups } from './wholeSolids';

/** Exchanges the last two corners of the triangle that begins there. */
function turnTriangleAt(corners: ArrayLike<number> & { [at: number]: number }, start: number): void {
  for (let at = start + 3; at < start + 6; at++) [corners[at], corners[at + 3]] = [corners[at + 3], corners[at]];
}

/** What is printed of the object, with all parts of a group outward: one that is inside out would take away what it shares with others. */
export function makePrintedShape(object: Mesh): BufferGeometry {
  const groups = listWholeGroups(object);
  const shape = shareShownShape(object, groups);
  const { geometry } = object;
  if (geometry._groupObject._children.length === 0) return shape;
  const triangles = keepCorners(geometry, groups, listCornerVertices(geometry), 1);
  const outward = triangles.slice();
  sortIntoBodies({ positions: geometry.getVertices(), triangles: outward });
  const isTurned = (corner: number) => outward[corner] !== triangles[corner];
  if (!triangles.some((_, corner) => isTurned(corner)) || !isWatertight(triangles)) return shape;
  const positions = shape.attributes['position'].array.slice();
  const normals = shape.attributes['normal'].array.slice();
  for (let corner = 0; corner < triangles.length; corner += 3) {
    if (!isTurned(corner + 1)) continue;
    turnTriangleAt(positions, corner * 3);
    turnTriangleAt(normals, corner * 3);
    for (let at = corner * 3; at < corner * 3 + 9; at++) normals[at] = -normals[at];
  }
  shape.setAttribute('position', new BufferAttribute(positions, 3));
  shape.setAttribute('normal', new BufferAttribute(normals, 3));
  return shape;
}
