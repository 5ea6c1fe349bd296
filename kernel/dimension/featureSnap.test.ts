/*
 * Tests snapping to corners, edge middles and edge lines, first with fixed points on a cube and
 * then against a slow search over each edge. Both rely on the snap moving the point it is given.
 */
import { Line3, Matrix4, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeBox, makeCellCube } from '../../tests/kernel/meshes';
import { makeRandom } from '../../tests/kernel/random';
import type { Mesh as AnyMesh } from '../geometry/contracts';
import { Mesh } from '../geometry/mesh';
import { endsOfEdge, placeInScene } from '../geometry/meshElements';
import { snapToMeshFeature } from './featureSnap';

// Limits are relative to the edge length of 20: a tenth is 2, a fifth is 4. So 1.8 reaches the
// corner and 2.1 does not, while 3 still reaches the line and 5 does not.
test.each([
  ['a corner within a tenth', [1.8, 20, 0], 'vertex', [0, 20, 0]],
  ['beyond it, the line', [2.1, 20, 0], 'line', [2.1, 20, 0]],
  ['the middle', [11.8, 20, 0], 'middle', [10, 20, 0]],
  ['a line within a fifth', [6, 20, 3], 'line', [6, 20, 0]],
  ['nothing near', [6, 20, 5], 'none', [6, 20, 5]],
])('a point on a cube of 20 snaps to %s', async (_, from, feature, to) => {
  const point = new Vector3().fromArray(from);
  expect(snapToMeshFeature(await makeBox(20), point).feature).toBe(feature);
  expect(point.distanceTo(new Vector3().fromArray(to))).toBeLessThan(1e-9);
});

/** Edge by edge, with vectors in the scene. */
function snapPlainly(mesh: AnyMesh, point: Vector3): Vector3 {
  // Two separate bests, because a corner or middle in reach wins even over a line that is nearer.
  let [best, bestLine] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  let found: Vector3 | undefined;
  let foot = point.clone();
  for (let edge = 0; edge < mesh.geometry.getEdgeAmount(); edge++) {
    const [a, b] = endsOfEdge(mesh.geometry, edge).map((id) => placeInScene(mesh, id));
    const line = new Line3(a, b);
    for (const place of [a, b, line.getCenter(new Vector3())]) {
      const distance = place.distanceTo(point);
      if (distance / line.distance() >= 0.1 || distance >= best) continue;
      [best, found] = [distance, place];
    }
    // Not clamped to the edge, so the foot may lie beyond its ends.
    const onLine = line.closestPointToPoint(point, false, new Vector3());
    const distance = onLine.distanceTo(point);
    if (distance / line.distance() >= 0.2 || distance >= bestLine) continue;
    [bestLine, foot] = [distance, onLine];
  }
  return found ?? foot;
}

test.each([1, 2, 3])('finds what a plain search finds, also on a turned and stretched solid: seed %i', async (seed) => {
  const random = makeRandom(seed);
  const mesh = new Mesh(await makeCellCube(5));
  // The seed is also the stretch along Y; 1 leaves the solid unstretched.
  mesh.matrix.copy(
    new Matrix4()
      .makeRotationX(random())
      .scale(new Vector3(1, seed, 1))
      .setPosition(5, 6, 7),
  );
  for (let run = 0; run < 200; run++) {
    const point = new Vector3(random() * 100, random() * 100, 100).applyMatrix4(mesh.matrix);
    // Has to be found first, since the next call moves the point.
    const expected = snapPlainly(mesh, point);
    snapToMeshFeature(mesh, point);
    expect(point.distanceTo(expected)).toBeLessThan(1e-6);
  }
});
