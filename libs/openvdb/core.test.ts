import { PlaneGeometry, SphereGeometry } from 'three';
import { expect, test } from 'vitest';
import { boxOf, type Triangles } from '../../kernel/base/solids/triangles';
import {
  asOneMesh,
  asThePageWelds,
  boxSolid,
  cubeSolid,
  errorOf,
  insideOut,
  looseCube,
  measure,
  moved,
  randomTilt,
  seededRandom,
  teapot,
  trianglesOf,
} from '../../tests/kernel/solids';
import { bytesOf, readArray } from '../native/messages';
import { InputMessage } from '../qeec/messages';
import { simplify, startSimplifier } from '../qeec/simplify';
import { remeshVolume } from './core';

function remesh({ positions, triangles }: Triangles, voxelSize: number): Triangles {
  const result = remeshVolume({ vertices: new Float32Array(positions), triangles }, voxelSize);
  return asThePageWelds(result.vertices, result.triangles);
}

const VOXEL = 100 / 104;
const cube = cubeSolid();
const cup = [
  boxSolid([0, 0, 0], [100, 10, 100]),
  ...[0, 90].flatMap((at) => [boxSolid([at, 0, 0], [at + 10, 90, 100]), boxSolid([0, 0, at], [100, 90, at + 10])]),
];

test.each([
  ['a cube', cube, VOXEL, 1_000_000],
  ['a cube without a face', { ...cube, triangles: cube.triangles.slice(6) }, VOXEL, 1_000_000],
  ['a hollow cube', asOneMesh(cube, insideOut(boxSolid([10, 10, 10], [90, 90, 90]))), VOXEL, 1_000_000],
  ['a cup whose lid leaves a crack', asOneMesh(...cup, boxSolid([0, 90.6, 0], [100, 100, 100])), VOXEL, 1_000_000],
  ['a cube whose faces do not hang together', looseCube(), VOXEL, 1_100_000],
  ['two crossing cubes', asOneMesh(cube, cubeSolid(50, 50, 50)), VOXEL * 1.5, 1_874_415],
  ['a sphere', trianglesOf(new SphereGeometry(50, 128, 64)), VOXEL, 522_859],
])('%s becomes one closed shell in the same box', (_, mesh, voxelSize, volume) => {
  const result = remesh(mesh, voxelSize);
  const found = measure(result);
  expect(found).toMatchObject({ closed: true, shells: 1 });
  expect(errorOf(found.volume, volume), `${found.volume}`).toBeLessThan(0.005);
  const box = boxOf(mesh.positions);
  expect(Math.max(...boxOf(result.positions).map((end, at) => Math.abs(end - box[at])))).toBeLessThan(voxelSize);
});

test('the four open shells of a teapot become one', () => {
  const found = measure(remesh(teapot(), VOXEL));
  expect(found).toMatchObject({ closed: true, shells: 1 });
  expect(errorOf(found.volume, 97_556)).toBeLessThan(0.03);
});

test('a sheet gives nothing, and a voxel without size an error', () => {
  expect(remesh(trianglesOf(new PlaneGeometry(10, 10)), 0.1).triangles).toHaveLength(0);
  expect(() => remesh(cube, 0)).toThrow(/size 0/);
});

test('thin walls are still closed after they have been simplified', async () => {
  await startSimplifier();
  const walls = asOneMesh(...[0, 1, 2].map((at) => boxSolid([at * 8, 0, 0], [at * 8 + 0.3 + at * 0.1, 30, 30])));
  const { positions, triangles } = remesh(moved(walls, randomTilt(seededRandom(2))), 0.5);
  const mesh = { vertices: bytesOf(new Float32Array(positions)), faceIndices: bytesOf(triangles), bytesPerIndex: 4 };
  const closedAfter = (normalCheck: boolean) => {
    const input = { ...InputMessage.empty(), mesh, targetSimplices: 300, normalCheck };
    const { vertices, faceIndices } = simplify(input, () => {});
    return measure(asThePageWelds(readArray(Float32Array, vertices), readArray(Uint32Array, faceIndices))).closed;
  };
  expect([closedAfter(false), closedAfter(true)]).toEqual([false, true]);
});
