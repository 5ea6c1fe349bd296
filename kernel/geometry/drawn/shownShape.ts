import { BufferAttribute, BufferGeometry, type TypedArray } from 'three';
import type { SceneObject } from '../contracts';
import { isMesh } from '../isMesh';

const WIDTH = 3;

export type DrawGroup = BufferGeometry['groups'][number];

/** Without those of hidden parts, whose materials don't show. */
export const listShownGroups = (object: SceneObject): DrawGroup[] =>
  object.geometry.groups.filter(({ materialIndex = 0 }) => !isMesh(object) || object.material[materialIndex].visible);

/** What the drawn corners of these groups have of the numbers. */
export function keepCorners<Numbers extends TypedArray>(
  { groups }: BufferGeometry,
  keptGroups: readonly DrawGroup[],
  numbers: Numbers,
  width = WIDTH,
): Numbers {
  if (keptGroups.length === groups.length) return numbers;
  const kept = numbers.slice(0, keptGroups.reduce((sum, { count }) => sum + count, 0) * width) as Numbers;
  let end = 0;
  for (const { start, count } of keptGroups) {
    kept.set(numbers.subarray(start * width, (start + count) * width), end);
    end += count * width;
  }
  return kept;
}

/**
 * What the view shows of the object. Shares the numbers, not the attributes: those remember what the editor's own
 * renderer has uploaded.
 */
export function shareShownShape(object: SceneObject, groups = listShownGroups(object)): BufferGeometry {
  const shape = new BufferGeometry();
  for (const name of ['position', 'normal'] as const) {
    const numbers = keepCorners(object.geometry, groups, object.geometry.attributes[name].array);
    shape.setAttribute(name, new BufferAttribute(numbers, WIDTH));
  }
  return shape;
}
