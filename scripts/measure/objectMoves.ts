import type { Matrix4, Vector3 } from 'three';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { bakeObject, renewNormals } from '../../kernel/mesh/placement/baking';
import type { ObjectBackup } from '../tools/objectBackup';

export function moveObjects(objects: readonly SceneObject[], way: Vector3): void {
  for (const object of objects) {
    object.position.add(way);
    object.updateMatrix();
    object.updateMatrixWorld();
  }
}

/** Turns or stretches an object in the scene, and writes that into its vertices. */
export function transformObject(backup: ObjectBackup, matrix: Matrix4): void {
  const { object } = backup;
  backup.editableGeometry();
  object.updateMatrix();
  object.matrix.premultiply(matrix).decompose(object.position, object.quaternion, object.scale);
  bakeObject(object);
  renewNormals(object);
  object.updateDimensions();
}
