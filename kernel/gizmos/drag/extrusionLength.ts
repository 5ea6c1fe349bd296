import { Vector3 } from 'three';
import { EPSILON } from '../../base/constants';
import { edgesOfFace } from '../snapping/faceCorners';
import type { Transformations } from '../transformations';

/** A share of an edge's length. */
const REACH = 0.1;

const middle = new Vector3();
const normal = new Vector3();

/** Draws the point to an end or to the middle of one of the face's edges. */
function snapToEdges(point: Vector3, edges: ReturnType<typeof edgesOfFace>): boolean {
  for (const { a, b } of edges) {
    const reach = a.distanceTo(b) * REACH;
    middle.addVectors(a, b).multiplyScalar(0.5);
    const target = [a, b, middle].find((candidate) => candidate.distanceTo(point) < reach);
    if (!target) continue;
    point.copy(target);
    return true;
  }
  return false;
}

/**
 * How far the picked region has to go along its normal to come level with a place on its object, from where the gizmo
 * stands; 0 where nothing draws the pointer. A face that looks towards the region is met wherever the pointer is.
 */
export function measureExtrusion(controller: Transformations, point: Vector3, face: number): number {
  const { _mesh: object, _normal } = controller._regionParameters;
  if (!object?.geometry.isMesh()) return 0;
  const { geometry, matrix } = object;
  const isOpposite = normal.fromArray(geometry.getFaceNormals(), face * 3).dot(_normal) < EPSILON - 1;
  if (!isOpposite && !snapToEdges(point, edgesOfFace(geometry, face, matrix))) return 0;
  return middle.subVectors(point, controller._origin).dot(_normal);
}
