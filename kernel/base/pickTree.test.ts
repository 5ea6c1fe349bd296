import { BufferAttribute, BufferGeometry, Ray, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { buildTreeData, pickTreeOf, preparePickTree } from './pickTree';

test('the tree follows moved and replaced positions', async () => {
  const geometry = new BufferGeometry();
  const triangleAt = (z: number) => new BufferAttribute(new Float32Array([-1, -1, z, 1, -1, z, 0, 1, z]), 3);
  const distance = () =>
    pickTreeOf(geometry).raycastFirst(new Ray(new Vector3(0, 0, 10), new Vector3(0, 0, -1)), 2)?.distance;

  const positions = triangleAt(0);
  geometry.setAttribute('position', positions);
  expect(distance()).toBe(10);

  for (const corner of [0, 1, 2]) positions.setZ(corner, 4);
  positions.needsUpdate = true;
  expect(distance()).toBe(6);

  geometry.setAttribute('position', triangleAt(7));
  expect(distance()).toBe(3);

  await preparePickTree(geometry, async (copy) => {
    geometry.setAttribute('position', triangleAt(8));
    return buildTreeData(copy);
  });
  expect(distance()).toBe(2);
});
