import { BufferAttribute, BufferGeometry, DoubleSide, Ray, SphereGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { buildTreeData, castRay, pickTreeOf, preparePickTree } from './pickTree';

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

test('a ray meets the same while the tree is still being built', async () => {
  const ball = new SphereGeometry(50, 40, 30).toNonIndexed();
  const rays = Array.from({ length: 60 }, (_, at) => {
    const origin = new Vector3(Math.sin(at) * 90, Math.cos(at * 3) * 90, Math.sin(at * 7) * 90);
    const aim = new Vector3(Math.cos(at * 5) * 55, 0, Math.sin(at * 11) * 55);
    return new Ray(origin, aim.sub(origin).normalize());
  });
  // Along an edge that many triangles share.
  rays.push(new Ray(new Vector3(0, 90, 0), new Vector3(0, -1, 0)));
  const castAll = () =>
    rays.map((ray) =>
      castRay(ball, ray, DoubleSide)
        .map(({ faceIndex, distance, face }) => [faceIndex, distance, face?.a])
        .sort(([one], [other]) => Number(one) - Number(other)),
    );
  let early: unknown;
  await preparePickTree(ball, async (copy) => {
    early = castAll();
    return buildTreeData(copy);
  });
  expect(early).toEqual(castAll());
  expect(castAll().flat().length).toBeGreaterThan(60);
});
