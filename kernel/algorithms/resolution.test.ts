import { expect, test, vi } from 'vitest';
import { makeCellCube } from '../../tests/kernel/meshes';
import { makeProfile, type Point, ring } from '../../tests/kernel/profiles';
import { checkSolid } from '../base/solidCheck';
import type { ProfileGeometry, SceneObject } from '../geometry/contracts';
import { Mesh } from '../geometry/mesh';
import { Profile } from '../geometry/profile';
import { Resolution } from './resolution';

async function resolve(object: SceneObject, level: number, faces?: number[], aborting = false) {
  const resolution = new Resolution();
  const progress = { aborting, markAsCompleted: vi.fn(), markAsCanceled: vi.fn() };
  resolution.init([object], level, faces);
  resolution._blockingProcess = progress;
  return { isDone: await resolution.applyResolution(), progress, processed: resolution._processedFaceIdMap };
}

const check = ({ geometry }: Mesh) => checkSolid(geometry.getVertices(), geometry.getFaces());

test('a cube of many cells becomes six quads, and at level 1 is cut finer again', async () => {
  const [plain, finer] = [new Mesh(await makeCellCube(10)), new Mesh(await makeCellCube(10))];
  plain.geometry.computeUVs(null, 'Box UV');
  const { progress } = await resolve(plain, 0);
  expect(check(plain)).toMatchObject({ closed: true, vertices: 8, faces: 6, volume: 1e6 });
  expect(progress.markAsCompleted).toHaveBeenCalledWith('Operation Completed');
  // A picture lies on the sides as before.
  const uvs = plain.geometry.getFaceUVs()?.slice();
  plain.geometry.computeUVs(null, 'Box UV');
  expect(uvs).toEqual(plain.geometry.getFaceUVs());
  await resolve(finer, 1);
  expect(check(finer)).toMatchObject({ closed: true, vertices: 26, volume: 1e6 });
});

test('a hole stays open, and a painted cell keeps its slot', async () => {
  const holed = new Mesh(await makeCellCube(5, (side, row, column) => side === 1 && row === 2 && column === 2));
  await resolve(holed, 0);
  expect(check(holed)).toMatchObject({ vertices: 12, faces: 13 });

  const painted = new Mesh(await makeCellCube(5));
  painted.geometry.setFaceTexturesUsed(true);
  painted.geometry.setFaceTextures(new Uint8Array(150).fill(1, 12, 13));
  await resolve(painted, 0);
  expect(check(painted)).toMatchObject({ closed: true, vertices: 12 });
  expect(painted.geometry.getFaceTextures()?.filter(Boolean)).toHaveLength(1);
});

test('only picked faces are merged, and the solid stays closed; a cancelled pass changes nothing', async () => {
  const cube = new Mesh(await makeCellCube(4));
  const { geometry } = cube;
  const cancelled = await resolve(cube, 0, undefined, true);
  expect([cancelled.isDone, cube.geometry === geometry]).toEqual([false, true]);
  expect(cancelled.progress.markAsCanceled).toHaveBeenCalledExactlyOnceWith('Operation Cancelled');

  const { processed } = await resolve(
    cube,
    0,
    Array.from({ length: 16 }, (_, face) => face),
  );
  expect(check(cube)).toMatchObject({ closed: true, vertices: 98 - 9, faces: 80 + 14 });
  expect(Object.keys(processed ?? {})).toHaveLength(14);
});

test.each([1, 3])('beside picked faces that are cut finer, the solid stays closed: cells %d', async (cells) => {
  const cube = new Mesh(await makeCellCube(cells));
  const { processed } = await resolve(cube, 3, [0]);
  expect(check(cube)).toMatchObject({ closed: true, outward: true, volume: expect.closeTo(1e6, 3) });
  const { geometry } = cube;
  const picked = Object.keys(processed ?? {}).map(Number);
  const sideOf = (face: number) =>
    `${geometry
      .getFaceNormals()
      .slice(face * 3, face * 3 + 3)
      .map(Math.round)}`;
  expect(picked.length).toBeGreaterThan(8);
  expect(new Set(picked.map(sideOf)).size).toBe(1);
});

const circle = Array.from(
  { length: 1024 },
  (_, at): Point => [Math.cos((at * Math.PI) / 512) * 40, 0, Math.sin((at * Math.PI) / 512) * 40],
);
const line = (): ProfileGeometry =>
  makeProfile(
    [0, 10, 25, 80].map((x): Point => [x, 0, 0]),
    ring(4).slice(0, 3),
  );

test.each([
  ['a straight chain', line(), 0, 1, 1],
  ['the same at level 3', line(), 3, 9, 9],
  ['a finely drawn circle', makeProfile(circle, ring(1024)), 0, 300, 400],
  ['a sketch with an arc', makeProfile([circle[0], circle[256], circle[512]], ring(3), [], [[0, 1, 2]]), 3, 3, 3],
])('%s', async (_, geometry, level, least, most) => {
  const sketch = new Profile(geometry);
  expect((await resolve(sketch, level)).isDone).toBe(true);
  expect(sketch.geometry.getEdges().length).toBeGreaterThanOrEqual(least);
  expect(sketch.geometry.getEdges().length).toBeLessThanOrEqual(most);
});
