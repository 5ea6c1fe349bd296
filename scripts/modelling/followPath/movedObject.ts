import { Matrix4, Quaternion, Vector3 } from 'three';
import type { ProfileGeometry, SceneObject } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { bakeMatrix, renewNormals } from '../../../kernel/mesh/placement/baking';
import { cloneMeshInSlices } from '../../../kernel/mesh/placement/placement';
import { createRawProfileGeometry } from '../../../kernel/profile/rawProfile';
import type { Direction } from './settings';

/** What the user has picked in the view; scene coordinates. */
export interface PickedPlaces {
  origin?: Vector3;
  plane?: IntersectionPlane;
}

const ALONG = new Vector3(0, 0, 1);

/** How the object turns until the side that was chosen looks along z. */
function turnFor(direction: Direction, normal: Vector3): Quaternion {
  const turn = new Quaternion();
  if (direction === 'Bottom / Top') return turn.setFromAxisAngle(new Vector3(1, 0, 0), -Math.PI / 2);
  if (direction === 'Left / Right') return turn.setFromAxisAngle(new Vector3(0, 1, 0), Math.PI / 2);
  return direction === 'Back / Front' ? turn : turn.setFromUnitVectors(normal.clone().normalize(), ALONG);
}

/** The plane through the object that is led along the path. */
export function findPlane(object: SceneObject, direction: Direction, { plane }: PickedPlaces): IntersectionPlane {
  const found = new IntersectionPlane(false);
  if (direction === 'Custom Plane' && plane) return found.copy(plane);
  if (direction === 'Origin Based' && !isMesh(object)) {
    const points = readSection(object)
      .getVertices()
      .map((point) => new Vector3().copy(point).add(object.position));
    found.setFromNeighborPoints(object.position, points);
    return found;
  }
  const normals: Partial<Record<Direction, Vector3>> = {
    'Bottom / Top': new Vector3(0, 1, 0),
    'Left / Right': new Vector3(1, 0, 0),
  };
  return found.setFromPointAndNormal(object.position, normals[direction] ?? ALONG);
}

/** The straight lines of a sketch in its own frame. */
export function readSection({ geometry }: SceneObject): ProfileGeometry {
  if (geometry.isMesh()) throw new Error('A solid has no section that could be swept.');
  return createRawProfileGeometry(geometry);
}

/** A copy that stands in the scene's origin, with what follows the path along z and the picked origin at 0. */
export async function standUpright(
  object: SceneObject,
  direction: Direction,
  plane: IntersectionPlane,
  { origin }: PickedPlaces,
): Promise<SceneObject> {
  const copy = await cloneMeshInSlices(object);
  const matrix = new Matrix4().makeRotationFromQuaternion(turnFor(direction, plane._normal));
  if (origin) matrix.multiply(new Matrix4().makeTranslation(object.position.clone().sub(origin)));
  bakeMatrix(copy, matrix);
  renewNormals(copy);
  return copy;
}
