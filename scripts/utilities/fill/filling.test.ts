import { expect, test } from 'vitest';
import { checkSolid } from '../../../kernel/base/solidCheck';
import { makeCellCube } from '../../../tests/kernel/meshes';
import { fillHoles } from './filling';

const progress = { aborting: false, signal: new AbortController().signal, beginStage() {}, report() {} };
const settings = { convex: false, cutNeighborFaces: true, width: 10, height: 10, rotation: 0 };

test.each([
  ['basic' as const, 6],
  ['gridBased' as const, 145],
])('a cube without its top is closed again, exactly: %s', async (mode, faces) => {
  const open = await makeCellCube(1, (side) => side === 3);
  const filled = await fillHoles(open, undefined, { ...settings, mode }, [], progress);
  expect(filled && checkSolid(filled.getVertices(), filled.getFaces())).toMatchObject({
    closed: true,
    volume: expect.closeTo(1e6, 2),
    faces,
  });
  expect(open.getFaceAmount()).toBe(5);
});
