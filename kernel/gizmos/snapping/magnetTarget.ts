import { type Intersection, Matrix3, type Object3D, Vector3 } from 'three';
import type { Geometry } from '../../geometry/contracts';
import { edgesOfFace, middleOfFace } from './faceCorners';

/** What the magnet holds on to. */
interface MagnetTarget {
  readonly point: Vector3;
  /** Away from the surface, in the scene. */
  readonly normal: Vector3;
  /** The point is a corner, an edge, a middle, or lies on the grid. */
  isSnapped: boolean;
}

/** A share of an edge's length. */
const END_REACH = 0.1;
/** In scene units. */
const LINE_REACH = 1;
const CENTER_REACH = 5;

const middle = new Vector3();
const along = new Vector3();
const normalMatrix = new Matrix3();

export function isSolid(object: Object3D): object is Object3D & { geometry: Geometry } {
  const geometry: Partial<Geometry> | undefined = Reflect.get(object, 'geometry');
  return geometry?._isMesh === true;
}

/** Draws the point to an end of the edge, to the edge itself, or to its middle. */
function snapToEdge(point: Vector3, a: Vector3, b: Vector3): boolean {
  const length = a.distanceTo(b);
  along.subVectors(b, a).divideScalar(length);
  const way = middle.subVectors(point, a).dot(along);
  const distance = middle.addScaledVector(along, -way).length();
  if (a.distanceTo(point) < END_REACH * length) point.copy(a);
  else if (b.distanceTo(point) < END_REACH * length) point.copy(b);
  else if (distance < LINE_REACH) point.copy(a).addScaledVector(along, Math.abs(way));
  else if (middle.addVectors(a, b).multiplyScalar(0.5).distanceTo(point) < END_REACH * length) point.copy(middle);
  else return false;
  return true;
}

function snapToFace(
  point: Vector3,
  { geometry, matrixWorld }: Object3D & { geometry: Geometry },
  face: number,
): boolean {
  for (const { a, b } of edgesOfFace(geometry, face, matrixWorld)) if (snapToEdge(point, a, b)) return true;
  middleOfFace(geometry, face, matrixWorld, middle);
  if (middle.distanceTo(point) >= CENTER_REACH) return false;
  point.copy(middle);
  return true;
}

/** Finds what the magnet is drawn to at a place under the pointer. */
export function findMagnetTarget({ point, face, faceIndex, object }: Intersection, gridStep: number): MagnetTarget {
  const normal = new Vector3(0, 1, 0);
  if (face) normal.copy(face.normal).applyMatrix3(normalMatrix.getNormalMatrix(object.matrixWorld)).normalize();
  const target = { point: point.clone(), normal, isSnapped: true };
  if (isSolid(object)) target.isSnapped = snapToFace(target.point, object, faceIndex ?? 0);
  else target.point.divideScalar(gridStep).round().multiplyScalar(gridStep);
  return target;
}
