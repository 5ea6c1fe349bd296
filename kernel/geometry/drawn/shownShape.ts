import { BufferAttribute, BufferGeometry, type TypedArray } from 'three';
import type { SceneObject } from '../contracts';
import { isMesh } from '../isMesh';

const WIDTH = 3;

/** Without those of hidden parts, whose materials don't show. */
function readCorners(object: SceneObject, name: 'position' | 'normal'): TypedArray {
  const { attributes, groups } = object.geometry;
  const { array } = attributes[name];
  const shown = groups.filter(({ materialIndex = 0 }) => !isMesh(object) || object.material[materialIndex].visible);
  if (shown.length === groups.length) return array;
  const corners = new Float32Array(shown.reduce((sum, { count }) => sum + count, 0) * WIDTH);
  let end = 0;
  for (const { start, count } of shown) {
    corners.set(array.subarray(start * WIDTH, (start + count) * WIDTH), end);
    end += count * WIDTH;
  }
  return corners;
}

/**
 * What the view shows of the object. Shares the numbers, not the attributes: those remember what the editor's own
 * renderer has uploaded.
 */
export function shareShownShape(object: SceneObject): BufferGeometry {
  const shape = new BufferGeometry();
  for (const name of ['position', 'normal'] as const)
    shape.setAttribute(name, new BufferAttribute(readCorners(object, name), WIDTH));
  return shape;
}
