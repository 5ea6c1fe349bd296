import type { SceneObject } from '../geometry/contracts';
import { swapFaceVertexIndices } from './mirroring';
import { centerGeometry, resetParameters } from './placement';

/** Centres the geometry on itself and moves the object instead, so that nothing changes in the scene. */
export function centerObject(object: SceneObject): void {
  object.position.sub(centerGeometry(object.geometry));
  object.updateMatrixWorld();
}

/** Writes the object's matrix into its vertices and leaves it where it was, centred on itself. */
export function bakeObject(object: SceneObject): void {
  const { geometry } = object;
  object.updateMatrix();
  const mirrors = object.matrix.determinant() < 0;
  geometry.applyMatrixTopology(object.matrix);
  if (mirrors && geometry.isMesh()) swapFaceVertexIndices(geometry);
  resetParameters(object);
  centerObject(object);
}
