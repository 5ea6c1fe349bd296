import type { Matrix4 } from 'three';
import type { SceneObject } from '../../geometry/contracts';
import { turnFacesOver } from './mirroring';
import { centerGeometry, resetParameters } from './placement';

const NO_TURN_OR_SCALE = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0];

export function holdsTurnOrScale(object: SceneObject): boolean {
  object.updateMatrix();
  return NO_TURN_OR_SCALE.some((value, at) => value !== object.matrix.elements[at]);
}

/** Centres the geometry on itself and moves the object instead, so that nothing changes in the scene. */
export function centerObject(object: SceneObject): void {
  object.position.sub(centerGeometry(object.geometry));
  object.updateMatrixWorld();
}

/** The same for an object that may be turned or scaled. */
export function centerPlacedObject(object: SceneObject): void {
  object.position.sub(centerGeometry(object.geometry).multiply(object.scale).applyQuaternion(object.quaternion));
  object.updateMatrixWorld();
}

/** Writes a matrix into the object's vertices in place of its own placement; a mirroring one turns the faces. */
export function bakeMatrix(object: SceneObject, matrix: Matrix4): void {
  const { geometry } = object;
  const mirrors = matrix.determinant() < 0;
  geometry.applyMatrixTopology(matrix);
  if (mirrors && geometry.isMesh()) turnFacesOver(geometry);
  resetParameters(object);
}

/** Writes the object's matrix into its vertices and leaves it where it was, centred on itself. */
export function bakeObject(object: SceneObject): void {
  object.updateMatrix();
  const { geometry, matrix } = object;
  if (geometry.isMesh() && matrix.determinant() > 0) {
    // Centring draws the vertices anew.
    geometry.transformVertices(matrix);
    resetParameters(object);
  } else bakeMatrix(object, matrix);
  centerObject(object);
}

/** After vertices have moved. A solid is asked itself: only its materials know which faces are drawn smooth. */
export function renewNormals(object: SceneObject): void {
  if ('computeFaceNormals' in object) object.computeFaceNormals();
  else object.geometry.computeVertexRings();
}
