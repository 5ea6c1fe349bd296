/*
 * Lays lines and closed outlines onto small meshes and checks where they end up. Cubes give places
 * that can be worked out by hand; on the sphere, rays cast from above find the surface to compare
 * with. The meshes are moved, turned, scaled or mirrored, because points go in and come out in the
 * scene while the search runs in the frame of the mesh.
 */
import { Raycaster, SphereGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeBox, makeSoupMesh } from '../../tests/kernel/meshes';
import type { Mesh } from '../geometry/contracts';
import { castRayOnFaces } from '../geometry/drawn/faceHits';
import { wrapEdge, wrapOutlines } from './wrapping';

const UP = new Vector3(0, 1, 0);
const toArrays = (points: readonly Vector3[]) => points.map((point) => point.toArray());
/**
 * 40 points, 9° apart, without repeating the first; closing the outline is left to `wrapOutlines`.
 */
const circle = (radius: number, y: number, x = 0) =>
  Array.from({ length: 40 }, (_, at) => {
    const angle = (at / 20) * Math.PI;
    return new Vector3(x + Math.cos(angle) * radius, y, Math.sin(angle) * radius);
  });

/** Turned, scaled and moved, so that nothing may take the mesh's frame for the scene's. */
function place(mesh: Mesh): Mesh {
  mesh.position.set(3, -4, 5);
  mesh.rotation.set(0.3, 0.5, 0.7);
  mesh.scale.set(2, 2, 2);
  // The wrapping reads `mesh.matrix`, which would otherwise still lack the new place.
  mesh.updateMatrix();
  mesh.updateMatrixWorld(true);
  return mesh;
}

test('a line over the rim of a cube gains one point, on the edge; a diagonal of a face none', async () => {
  const cube = await makeBox(100);
  const lean = new Vector3(1, 1, 0);
  // Halfway, at (75, 75, 40), the line moves 25 along x and y and meets the edge at (100, 100,
  // 40).
  expect(toArrays(wrapEdge(cube, new Vector3(50, 100, 40), new Vector3(100, 50, 40), lean))).toEqual([
    [50, 100, 40],
    [100, 100, 40],
    [100, 50, 40],
  ]);
  expect(wrapEdge(cube, new Vector3(10, 120, 80), new Vector3(80, 120, 10), UP)).toHaveLength(2);
});

test('on a mesh that is stored mirrored a line lies on the side that is looked at', async () => {
  const cube = await makeBox(100);
  cube.scale.x = -1;
  cube.updateMatrix();
  const line = wrapEdge(cube, new Vector3(-80, 120, 40), new Vector3(-20, 120, 40), UP);
  // The underside would give 0.
  expect(line.map(({ y }) => y)).toEqual([100, 100]);
});

test('an outline lies on a sphere that is turned and scaled, and follows its faces', async () => {
  const sphere = place(await makeSoupMesh(new SphereGeometry(20, 32, 24)));
  const [ring, ...others] = wrapOutlines(sphere, [circle(15, 60).map((point) => point.add(new Vector3(3, 0, 5)))], UP);
  expect(others).toEqual([]);
  // More than the 40 drawn, since crossings from face to face add points.
  expect(ring.length).toBeGreaterThan(60);
  expect(ring[0]).toEqual(ring[ring.length - 1]);
  // The midpoints show that the line between two points lies on the surface too, not just its
  // ends.
  for (const point of [...ring, ...ring.slice(1).map((next, at) => next.clone().lerp(ring[at], 0.5))]) {
    const above = new Raycaster(point.clone().setY(100), new Vector3(0, -1, 0));
    const hits: { point: Vector3 }[] = [];
    castRayOnFaces(sphere, above, hits as never);
    // A ray meets the sphere above and below, so the nearest hit counts; without a hit the minimum
    // is Infinity and fails.
    expect(Math.min(...hits.map((hit) => hit.point.distanceTo(point)))).toBeLessThan(0.03);
  }
});

test('an outline that leaves the mesh ends at its rim', async () => {
  // The circle around x = 1 passes the rim at x = 0 where z = ±√(30² - 1²) ≈ ±29.98.
  const chains = wrapOutlines(await makeBox(100, -100, 0, -50), [circle(30, 120, 1)], UP);
  expect(chains).toHaveLength(1);
  for (const end of [chains[0][0], chains[0][chains[0].length - 1]]) {
    expect([end.x, end.y]).toEqual([0, 100]);
    expect(Math.abs(end.z)).toBeGreaterThan(29);
  }
  expect(wrapOutlines(await makeBox(10, 500), [circle(30, 120)], UP)).toEqual([]);
});
