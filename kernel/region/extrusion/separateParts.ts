import type { Geometry } from '../../geometry/contracts';
import { NO_ID } from '../../geometry/layout';
import { cornersOfFace } from '../../geometry/meshElements';
import { groupOfFace } from '../elements';

/**
 * Per face of a group its part, where each part is a solid of its own. Parts that share vertices are not: they were made
 * of the faces of one solid.
 */
export function findSeparateParts(geometry: Geometry): Uint32Array | undefined {
  if (geometry._groupObject._children.length === 0) return undefined;
  const parts = new Uint32Array(geometry.getFaceAmount()).map((_, face) => groupOfFace(geometry, face));
  const partOfVertex = new Int32Array(geometry.getVertexAmount()).fill(NO_ID);
  for (const [face, part] of parts.entries()) {
    for (const vertex of cornersOfFace(geometry, face)) {
      if (partOfVertex[vertex] !== NO_ID && partOfVertex[vertex] !== part) return undefined;
      partOfVertex[vertex] = part;
    }
  }
  return parts;
}
