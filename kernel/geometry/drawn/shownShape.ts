import { BufferAttribute, BufferGeometry, type TypedArray } from 'three';
import type { SceneObject } from '../contracts';
import { isMesh } from '../isMesh';

const WIDTH = 3;

/** What each drawn corner has of the numbers, without those of hidden parts, whose materials don't show. */
export function keepShownCorners<Numbers extends TypedArray>(
  object: SceneObject,
  numbers: Numbers,
  width = WIDTH,
): Numbers {
  const { groups } = object.geometry;
  const shown = groups.filter(({ materialIndex = 0 }) => !isMesh(object) || object.material[materialIndex].visible);
  if (shown.length === groups.length) return numbers;
  const kept = numbers.slice(0, shown.reduce((sum, { count }) => sum + count, 0) * width) as Numbers;
  let end = 0;
  for (const { start, count } of shown) {
    kept.set(numbers.subarray(start * width, (start + count) * width), end);
    end += count * width;
  }
  return kept;
}

/**
 * What the view shows of the object. Shares the numbers, not the attributes: those remember what the editor's own
 * renderer has uploaded.
 */
export function shareShownShape(object: SceneObject): BufferGeometry {
  const shape = new BufferGeometry();
  for (const name of ['position', 'normal'] as const) {
    const numbers = keepShownCorners(object, object.geometry.attributes[name].array);
    shape.setAttribute(name, new BufferAttribute(numbers, WIDTH));
  }
  return shape;
}
