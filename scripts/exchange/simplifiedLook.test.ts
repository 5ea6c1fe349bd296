import { SphereGeometry } from 'three';
import { beforeAll, expect, test } from 'vitest';
import { isClosed } from '../../kernel/base/solids/triangles';
import { Geometry } from '../../kernel/geometry/geometry';
import { packTriangles, unpackTriangles } from '../../libs/native/geometry';
import type { SimplifierInput } from '../../libs/qeec/messages';
import { simplify, startSimplifier } from '../../libs/qeec/simplify';
import { trianglesOf } from '../../tests/kernel/solids';
import { joinCorners, restoreLook } from './simplifiedLook';

beforeAll(startSimplifier);

test('a picture stays in its place on a simplified model, also beside its seam', async () => {
  const sphere = new SphereGeometry(50, 128, 64);
  const mesh = packTriangles(await joinCorners(sphere.toNonIndexed()));
  const input = { mesh, targetSimplices: 2000, preserveTopology: true } as SimplifierInput;
  const simplified = await restoreLook(sphere, unpackTriangles(simplify(input, () => {})));
  const { uv, position } = simplified.attributes;
  expect(position.count).toBeGreaterThan(5000);
  expect(position.count).toBeLessThanOrEqual(6000);
  let widest = 0;
  for (let corner = 0; corner < position.count; corner++) {
    expect(uv.getY(corner)).toBeCloseTo(1 - Math.acos(position.getY(corner) / 50) / Math.PI, 3);
    const next = corner - (corner % 3) + ((corner + 1) % 3);
    widest = Math.max(widest, Math.abs(uv.getX(corner) - uv.getX(next)));
  }
  expect(widest).toBeLessThan(0.5);

  const solid = new Geometry();
  solid.convertFromBufferGeometry(simplified);
  await solid.mergeVerticesAndPopulateFaces();
  await solid.populateEdges();
  expect(solid.isManifold()).toBe(true);
});

test.each([
  ['in one piece', true],
  ['with a seam', false],
])('a rough model stays closed where simplifying would pinch it, with a picture %s', async (_, isWhole) => {
  const ball = new SphereGeometry(20, 100, 50).toNonIndexed();
  const { position, uv } = ball.attributes;
  for (let corner = 0; corner < position.count; corner++) {
    const [x, y, z] = [position.getX(corner), position.getY(corner), position.getZ(corner)];
    const wave = 1 + 0.2 * Math.sin(x * 917 + y * 573 + z * 771);
    position.setXYZ(corner, x * wave, y * wave, z * wave);
    if (isWhole) uv.setXY(corner, x / 40, y / 40);
  }
  const source = await joinCorners(ball);
  const input = { mesh: packTriangles(source), targetSimplices: 1000, preserveTopology: true, normalCheck: true };
  const simplified = unpackTriangles(simplify(input as SimplifierInput, () => {}));
  const { triangles } = trianglesOf(await restoreLook(source, simplified));
  expect(isClosed(triangles)).toBe(true);
});
