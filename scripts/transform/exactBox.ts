import { Box3 } from 'three';
import type { SceneObject } from '../../kernel/geometry/contracts';

/** Vertex by vertex: the box around a turned object's own box is larger than the object. */
export function measureExactly(objects: readonly SceneObject[]): Box3 {
  const box = new Box3();
  for (const { geometry, matrixWorld } of objects) {
    geometry.computeWorldBoundingBox(matrixWorld);
    box.union(geometry._worldBoundingBox);
  }
  return box;
}
