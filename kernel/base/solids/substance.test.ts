import { expect, test } from 'vitest';
import { asOneMesh, boxSolid, cubeSolid, insideOut } from '../../../tests/kernel/solids';
import { measureSubstance } from './substance';

const cube = cubeSolid();

test.each([
  ['a hollow cube', asOneMesh(cube, insideOut(boxSolid([10, 10, 10], [90, 90, 90]))), 488_000, 2],
  ['a cube that another one crosses counts once', asOneMesh(cube, boxSolid([50, 0, 0], [120, 100, 100])), 1e6, 2],
  ['a cube without a face', { ...cube, triangles: cube.triangles.slice(6) }, 0, 1],
])('%s', (_, mesh, volume, pieces) => {
  expect(measureSubstance(mesh)).toEqual({ volume: expect.closeTo(volume, 3), pieces });
});
