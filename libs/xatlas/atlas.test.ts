/*
 * Checks createAtlas with the real generator: the layouts of whole shapes for overlaps, mirroring
 * and cover, then that quads stay whole, and last the way from OBJ text to triangles, layout and
 * text again.
 */
import { BoxGeometry } from 'three';
import { TeapotGeometry } from 'three/addons/geometries/TeapotGeometry.js';
import { beforeAll, expect, test } from 'vitest';
import { makeBumpyRing, measureLayout, weldShape } from '../../tests/uvLayouts';
import { createAtlas, startGenerator } from './atlas';
import type { AtlasConfig } from './messages';
import { readTriangles, writeWithUvs } from './objText';

const CONFIG: AtlasConfig = {
  normalDeviationWeight: 2,
  roundnessWeight: 0.01,
  straightnessWeight: 6,
  normalSeamWeight: 4,
  textureSeamWeight: 0.5,
  maxCost: 2,
  maxIterations: 1,
  padding: 4,
  rotateChartsToAxis: true,
  rotateCharts: true,
};

// The generator has to be ready before the first atlas is made.
beforeAll(startGenerator);

// The last value is the share of the square that the charts must exceed.
test.each([
  ['a cube', () => weldShape(new BoxGeometry(10, 10, 10)), 0.5],
  ['a bumpy ring of quads', makeBumpyRing, 0.45],
  ['a teapot', () => weldShape(new TeapotGeometry(50, 18)), 0.6],
])('lays out %s without overlaps, mirrored charts or waste', (_, make, leastCover) => {
  const layout = measureLayout(createAtlas(make(), CONFIG));
  expect(layout).toMatchObject({ mirrored: 0, outside: 0, overlapping: 0 });
  expect(layout.covered).toBeGreaterThan(leastCover);
});

test('the two triangles of a quad stay together', () => {
  const uvs = createAtlas(makeBumpyRing(60, 30), CONFIG);
  // A quad takes twelve numbers, as triangles a b c and a c d. Both must put a (0, 1 and 6, 7) and
  // c (4, 5 and 8, 9) in the same place.
  const torn = Array.from({ length: uvs.length / 12 }, (_, quad) => uvs.subarray(quad * 12, quad * 12 + 12)).filter(
    (quad) => Math.hypot(quad[0] - quad[6], quad[1] - quad[7], quad[4] - quad[8], quad[5] - quad[9]) > 1e-5,
  );
  expect(torn).toEqual([]);
});

test('answers every triangle in its order, those without area beside their neighbours', () => {
  const obj = 'v 0 0 0\nv 10 0 0\nv 10 0 10\nv 5 0 0\nf 1 2 3\nf 1//1 4//2 2//3\nf 3 2 1\n';
  const triangles = readTriangles(obj);
  const uvs = createAtlas(triangles, CONFIG);
  expect(uvs).toHaveLength(18);
  // Vertex 4 lies between 1 and 2, so the second triangle has no area; its corners 1 and 2 must
  // take their places from the first.
  expect([...uvs.subarray(6, 8), ...uvs.subarray(10, 12)]).toEqual([...uvs.subarray(0, 4)]);
  const lines = new TextDecoder().decode(writeWithUvs(triangles, uvs)).trim().split('\n');
  expect(lines.filter((line) => line.startsWith('vt'))).toHaveLength(9);
  expect(lines.at(-1)).toBe('f 7/7 8/8 9/9');
  expect(() => readTriangles('v 0 0 0\nf 1 2 3\n')).toThrow('lacks');
});
