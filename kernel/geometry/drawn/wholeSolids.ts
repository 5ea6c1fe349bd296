/*
 * Finds which draw groups to take so that a solid with hidden sides is still closed.
 * listWholeGroups takes the shown groups if they are watertight by themselves; otherwise it labels
 * the connected pieces and adds the groups that touch a shown piece. Both steps rely on the vertex
 * of each drawn corner from listCornerVertices.
 */
import { isWatertight } from '../../base/solids/enclosed';
import { labelPieces } from '../../base/solids/shells';
import type { Geometry, Mesh } from '../contracts';
import { type DrawGroup, keepCorners, listShownGroups } from './shownShape';

/** The vertex of each drawn corner. */
export function listCornerVertices(geometry: Geometry): Uint32Array {
  const triangles = geometry._faceData.computeTrianglesFromFaces();
  const drawn = new Uint32Array(geometry.getPositions().length / 3);
  let from = 0;
  for (const triangle of geometry.getFaceTriangles().subarray(0, geometry.getFaceAmount() * 2)) {
    // Each face has two slots, and an unused one is negative. It has no vertices in the list, so
    // the read position must not advance.
    if (triangle < 0) continue;
    for (let corner = 0; corner < 3; corner++) drawn[triangle * 3 + corner] = triangles[from++];
  }
  return drawn;
}

/** The groups that show, and the hidden sides of a solid that shows in part: without them it would be open. */
export function listWholeGroups(object: Mesh): DrawGroup[] {
  const { geometry } = object;
  const shown = listShownGroups(object);
  if (shown.length === geometry.groups.length) return shown;
  const vertices = listCornerVertices(geometry);
  if (isWatertight(keepCorners(geometry, shown, vertices, 1))) return shown;
  const { faceToPiece, sizes } = labelPieces(vertices, 3, geometry.getVertexAmount());
  // Groups count corners, labels count triangles: start 3 and count 6 cover the triangles 1 and 2.
  const piecesOf = ({ start, count }: DrawGroup) => faceToPiece.subarray(start / 3, (start + count) / 3);
  const isShown = new Uint8Array(sizes.length);
  for (const group of shown) for (const piece of piecesOf(group)) isShown[piece] = 1;
  // One triangle of a shown piece is enough to bring in a hidden group.
  return geometry.groups.filter((group) => piecesOf(group).some((piece) => isShown[piece] === 1));
}
