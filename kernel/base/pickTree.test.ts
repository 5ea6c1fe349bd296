/*
 * Checks that rays find the right triangles whichever way they are looked up. The first two tests
 * change or ask a geometry while its pick tree is being built, and the last compares the ray tree
 * with a plain test of every box.
 */
import { Box3, BufferAttribute, BufferGeometry, DoubleSide, Ray, SphereGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { seededRandom } from '../../tests/kernel/solids';
import { buildTreeData, castRay, pickTreeOf, preparePickTree } from './pickTree';
import { RayTree } from './rayTree';

test('the tree follows moved and replaced positions', async () => {
  const geometry = new BufferGeometry();
  const triangleAt = (z: number) => new BufferAttribute(new Float32Array([-1, -1, z, 1, -1, z, 0, 1, z]), 3);
  const distance = () =>
    pickTreeOf(geometry).raycastFirst(new Ray(new Vector3(0, 0, 10), new Vector3(0, 0, -1)), 2)?.distance;

  const positions = triangleAt(0);
  geometry.setAttribute('position', positions);
  expect(distance()).toBe(10);

  // Same attribute, higher version: the kept tree is refitted, and the way from 10 down to 4 is 6.
  for (const corner of [0, 1, 2]) positions.setZ(corner, 4);
  positions.needsUpdate = true;
  expect(distance()).toBe(6);

  geometry.setAttribute('position', triangleAt(7));
  expect(distance()).toBe(3);

  // The positions are replaced during the build, so the finished tree belongs to the old
  // attribute. The next pick must notice that and build its own: 10 - 8 = 2, not 3.
  await preparePickTree(geometry, async (copy) => {
    geometry.setAttribute('position', triangleAt(8));
    return buildTreeData(copy);
  });
  expect(distance()).toBe(2);
});

test('a ray meets the same while the tree is still being built', async () => {
  // Without an index, because the search without a tree reads nine numbers per triangle straight
  // from the positions.
  const ball = new SphereGeometry(50, 40, 30).toNonIndexed();
  const rays = Array.from({ length: 60 }, (_, at) => {
    const origin = new Vector3(Math.sin(at) * 90, Math.cos(at * 3) * 90, Math.sin(at * 7) * 90);
    const aim = new Vector3(Math.cos(at * 5) * 55, 0, Math.sin(at * 11) * 55);
    return new Ray(origin, aim.sub(origin).normalize());
  });
  // Along an edge that many triangles share.
  rays.push(new Ray(new Vector3(0, 90, 0), new Vector3(0, -1, 0)));
  // Sorted by face, since the two ways may list their hits in another order. The corner `a` shows
  // whether a hit still points into the whole geometry.
  const castAll = () =>
    rays.map((ray) =>
      castRay(ball, ray, DoubleSide)
        .map(({ faceIndex, distance, face }) => [faceIndex, distance, face?.a])
        .sort(([one], [other]) => Number(one) - Number(other)),
    );
  let early: unknown;
  // Inside the callback the positions count as underway, so these rays go through the search
  // without a tree; after it they use the finished one.
  await preparePickTree(ball, async (copy) => {
    early = castAll();
    return buildTreeData(copy);
  });
  expect(early).toEqual(castAll());
  // Two empty results would be equal too.
  expect(castAll().flat().length).toBeGreaterThan(60);
});

// With two faces per leaf, 1 and 2 faces make a single leaf, 3 make two, and 90 make 45 that are
// rounded up to 64, some of them empty.
test.each([1, 2, 3, 90, 700])('a ray tree hands over every face whose box a ray meets: %d faces', (count) => {
  const random = seededRandom(count);
  const pointNear = (place: Vector3, reach: number) =>
    place.clone().add(new Vector3(random(), random(), random()).multiplyScalar(reach));
  const faces = Array.from({ length: count }, () => {
    const place = pointNear(new Vector3(), 50);
    return [0, 1, 2].map(() => pointNear(place, 9));
  });
  // Four places per face; -1 says that there is no fourth corner.
  const corners = faces.flatMap((_, face) => [face * 3, face * 3 + 1, face * 3 + 2, -1]);
  const tree = new RayTree(
    Float64Array.from(faces.flat(2).flatMap((point) => point.toArray())),
    Int32Array.from(corners),
  );
  for (let at = 0; at < 60; at++) {
    // Every third ray runs straight down, where two parts of the direction are zero and can't
    // simply be inverted.
    const direction = at % 3 === 0 ? new Vector3(0, 0, -1) : pointNear(new Vector3(-0.5, -0.5, -0.5), 1).normalize();
    const ray = new Ray(pointNear(new Vector3(), 50), direction);
    const found = new Set<number>();
    tree.visit(ray.origin, ray.direction, (face) => found.add(face));
    // The tree may hand over faces beside the ray, so only missing ones count.
    const missed = faces.filter((face, id) => !found.has(id) && ray.intersectsBox(new Box3().setFromPoints(face)));
    expect(missed).toEqual([]);
  }
});
