import { expect, test } from 'vitest';
import { IDENTITY, type Matrix, placeMesh } from '../model';
import { writeBinaryStl, writeBinaryStlInTurns } from './writeStl';

const TURNED: Matrix = [0, 2, 0, 0, -1, 0, 0, 0, 0, 0, 3, 0, 10, 20, 30, 1];
const MIRRORED: Matrix = [-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

test.each([
  ['where it is', IDENTITY],
  ['turned and scaled', TURNED],
  ['mirrored', MIRRORED],
])('a large STL file is the same when it is written in turns: %s', async (_, matrix) => {
  const positions = Float32Array.from({ length: 45_000 * 9 }, (_, at) => Math.sin(at * 12.9898) * 50);
  const whole = writeBinaryStl({ meshes: [placeMesh({ name: 'Ball', positions }, matrix)] });
  const inTurns = await writeBinaryStlInTurns(positions, matrix);
  expect(Buffer.compare(Buffer.from(await inTurns.arrayBuffer()), Buffer.from(whole))).toBe(0);
});
