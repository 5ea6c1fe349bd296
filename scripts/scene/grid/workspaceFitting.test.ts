/*
 * Checks enlargeFor with a main service reduced to a size variable and an object of unit matrix.
 */
import { Box3, Matrix4, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { WorkspaceFitting } from './workspaceFitting';

test.each([
  ['of its own size, but for rounding', 101.6 + 1e-9, 101.6],
  ['that is larger', 101.7, 102],
  ['that is larger than any workspace', 2_000_000, 1_000_000],
])('the workspace grows in whole steps, and only where it must: an object %s', (_, extent, expected) => {
  // An excess of a billionth is within the tolerance and changes nothing; 101.7 rounds up to 102;
  // two million stops at the largest workspace.
  let size = 101.6;
  const main = {
    getGridSize: () => size,
    withoutLentRoom: (present: number) => present,
    enlargeGrid: (wanted: number) => {
      size = wanted;
    },
  };
  const geometry = { computeBoundingBox: () => {}, boundingBox: new Box3(new Vector3(), new Vector3(extent, 1, 1)) };
  const fitting = new WorkspaceFitting({} as never, main as never);
  fitting.enlargeFor([{ geometry, matrixWorld: new Matrix4() } as never]);
  expect(size).toBe(expected);
});
