/*
 * Checks how fast the path tracer converges, on a white plate lit by a glowing panel. The scene is
 * built from text and from meshes written to PLY and read back, then one row of pixels is traced
 * at 16, 64 and 256 samples. Each fourfold step must bring the error below half, which is better
 * than the average gain of independent random samples.
 */
import { PlaneGeometry } from 'three';
import { expect, test } from 'vitest';
import { writePly } from '../../../scripts/render/plyExporter';
import { lines } from '../../../tests/renderHands';
import { readPly } from '../files/ply';
import { describeScene } from '../texts/describeScene';
import { parseFilmSettings } from '../texts/filmSettings';
import { parseElements } from '../texts/properties';
import { PathTracer } from './pathTracer';
import { buildTree } from './tree';
import { gatherTriangles } from './triangles';

/** What a glowing square of 100 gives a white plate 50 beneath its centre. */
const EXACT = 0.55413;

test('four times the samples at least halve the error', () => {
  // The very narrow view, from below the panel, lets one exact value serve all 200 pixels.
  const text =
    lines('scene.camera', { 'lookat.orig': [0, 0, 10], fieldofview: 0.1 }) +
    lines('scene.materials', { 'plate.kd': [1, 1, 1], 'panel.kd': [0, 0, 0], 'panel.emission': [1, 1, 1] }) +
    ['plate', 'panel'].map((name) => lines(`scene.objects.${name}`, { ply: name, material: name })).join('');
  const description = describeScene(parseElements(text));
  const triangles = gatherTriangles(
    description.objects.map(({ matrix }, at) => ({
      matrix,
      mesh: readPly(writePly(new PlaneGeometry(100, 100).translate(0, 0, at * 50))),
    })),
  );
  const built = { creases: undefined, texelTriangles: undefined, environment: undefined, textures: new Map() };
  const scene = { ...description, ...built, triangles, tree: buildTree(triangles) };
  const tracer = new PathTracer(scene, parseFilmSettings(lines('film', { width: 200, height: 200 })));
  const findError = (samples: number) => {
    const errors = Array.from({ length: 200 }, (_, column) => {
      let sum = 0;
      for (let index = 0; index < samples; index++) {
        // `trace` refills the same `sample` array, so its value is added before the next call.
        tracer.trace(column, 100, index);
        sum += tracer.sample[0];
      }
      // The exact value is (4 / pi) * atan(1 / sqrt(2)) / sqrt(2) = 0.55413, the cosine-weighted
      // share of the plate's view that the panel fills.
      return sum / samples - EXACT;
    });
    // Squares keep errors of opposite sign from cancelling between pixels.
    return Math.hypot(...errors);
  };
  expect(findError(64)).toBeLessThan(findError(16) / 2);
  expect(findError(256)).toBeLessThan(findError(64) / 2);
});
