import type { Geometry } from '../geometry/contracts';
import { isPerVertex } from '../geometry/tables/vertexData';

/** Per vertex its neighbours and its faces, as a mesh in dynamic topology keeps them. */
export function ringsOf({ _vertexData }: Geometry): { neighbours: number[][]; faces: number[][] } {
  const { _vertRingVert: neighbours, _vertRingFace: faces } = _vertexData;
  if (!isPerVertex(neighbours) || !isPerVertex(faces))
    throw new Error('Only a mesh in dynamic topology can be refined.');
  return { neighbours, faces };
}
