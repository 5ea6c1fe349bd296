import { PlaneGeometry, TorusGeometry } from 'three';
import { expect, test } from 'vitest';
import { boxOf, type Triangles } from '../../kernel/base/solids/triangles';
import {
  asOneMesh,
  asThePageWelds,
  boxSolid,
  cubeSolid,
  errorOf,
  looseCube,
  measure,
  moved,
  randomTilt,
  seededRandom,
  trianglesOf,
} from '../../tests/kernel/solids';
import { bytesOf, readArray } from '../native/messages';
import { contour } from './core';
import { type ContouringInput, FLAGS, MODE } from './messages';

const DEFAULTS = { flags: FLAGS.FLOOD_FILL, mode: MODE.CENTROID, depth: 4, threshold: 1, hermiteNum: 1, scale: 0.9 };

function remesh({ positions, triangles }: Triangles, options: Partial<ContouringInput> = {}): Triangles {
  const input = { vertices: bytesOf(new Float32Array(positions)), faceIndices: bytesOf(triangles), bytesPerIndex: 4 };
  const { mesh } = contour({ ...DEFAULTS, mesh: input, ...options });
  return asThePageWelds(readArray(Float32Array, mesh.vertices), readArray(Uint32Array, mesh.faceIndices));
}

test('a cube becomes fifteen blocks each way', () => {
  const blocks = remesh(cubeSolid());
  const box = boxOf(blocks.positions);
  expect([blocks.triangles.length / 6, box[3] - box[0]]).toEqual([6 * 15 * 15, expect.closeTo(104.17, 2)]);
});

test('a torus is closed and keeps its hole', () => {
  const torus = remesh(trianglesOf(new TorusGeometry(40, 10, 16, 48)), { depth: 5 });
  expect([measure(torus).closed, torus.positions.length / 3 - torus.triangles.length / 6]).toEqual([true, 0]);
});

test.each([
  ['MASS_POINT', 0.01],
  ['SHARP_FEATURES', 0.001],
] as const)('%s follows a tilted cube', (mode, tolerance) => {
  const found = measure(remesh(moved(cubeSolid(), randomTilt(seededRandom(1))), { mode: MODE[mode], depth: 6 }));
  expect(found.closed).toBe(true);
  expect(errorOf(found.volume, 1e6)).toBeLessThan(tolerance);
});

test('walls that do not hang together are filled, and a large sheet beside a cube is left out', () => {
  const filled = measure(remesh(moved(looseCube(), randomTilt(seededRandom(1))), { depth: 6 }));
  expect(errorOf(filled.volume, 1_100_000)).toBeLessThan(0.02);
  expect(remesh(asOneMesh(cubeSolid(), trianglesOf(new PlaneGeometry(500, 500))))).toEqual(remesh(cubeSolid()));
});

test.each([
  [{}, 1],
  [{ threshold: 0.1 }, 2],
  [{ flags: 0 }, 3],
])('small pieces are dropped: %o leaves %i', (options, shells) => {
  const pieces = asOneMesh(cubeSolid(), boxSolid([120, 0, 0], [170, 50, 50]), boxSolid([120, 80, 80], [135, 95, 95]));
  expect(measure(remesh(pieces, { depth: 5, ...options }))).toMatchObject({ closed: true, shells });
});
