import { SphereGeometry } from 'three';
import { expect, test } from 'vitest';
import { Geometry } from '../../kernel/geometry/geometry';
import { packTriangles, unpackTriangles } from '../../libs/native/geometry';
import type { SimplifierInput } from '../../libs/qeec/messages';
import { simplify, startSimplifier } from '../../libs/qeec/simplify';
import { joinCorners, restoreLook } from './simplifiedLook';

test('a picture stays in its place on a simplified model, also beside its seam', async () => {
  await startSimplifier();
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
