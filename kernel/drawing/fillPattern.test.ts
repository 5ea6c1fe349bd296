/*
 * Brings outlines to the common size with `scalePattern`, then counts the tiles of the
 * `FillPattern` made from them, or clips strokes with it and compares the areas that are left.
 */
import { expect, test } from 'vitest';
import { PATH_SCALE, type PathSet, pathArea } from '../profile/outlines/paths';
import { FillPattern, scalePattern } from './fillPattern';

const box = (left: number, low: number, right: number, high: number): PathSet => [
  [
    { X: left, Y: low },
    { X: right, Y: low },
    { X: right, Y: high },
    { X: left, Y: high },
  ],
];
const area = (paths: PathSet) => paths.reduce((sum, path) => sum + pathArea(path), 0) / PATH_SCALE ** 2;

test('a drawing around the origin tiles like any other; one without height, or of hairlines, is refused', () => {
  const outlines = scalePattern(box(-50, -25, 50, 25)) ?? [];
  // The longer side becomes a tile of 50: 700 / 50 gives 14 columns, and tiles half as high give
  // 28 rows.
  expect(new FillPattern(outlines, 1, 700).tileCount).toBe(14 * 28);
  expect(new FillPattern(outlines, 2, 700).tileCount).toBe(7 * 14);
  expect(scalePattern(box(0, 5, 10, 5))).toBeUndefined();
  // Scaled to 50000 by 50 path units, of which cleaning by 50 leaves nothing.
  expect(scalePattern(box(0, 0, 1000, 1))).toBeUndefined();
  expect(scalePattern([])).toBeUndefined();
});

test('a stroke shows the pattern alone, wherever it lies, and only within the workspace', () => {
  // Half of each tile of 50 is filled: the left half above, the right half below.
  const halves = scalePattern([...box(0, 0, 50, 50), ...box(50, 50, 100, 100)]) ?? [];
  const pattern = new FillPattern(halves, 1, 700);
  const stroke = (left: number, low: number, right: number, high: number) =>
    box(left * PATH_SCALE, low * PATH_SCALE, right * PATH_SCALE, high * PATH_SCALE);
  expect(area(pattern.clip(stroke(-100, -100, 100, 100)))).toBeCloseTo(20_000, 1);
  // Only 300 to 350 lies within the workspace: 50 x 50, half of it filled.
  expect(area(pattern.clip(stroke(300, 300, 500, 500)))).toBeCloseTo(1250, 1);
  expect(pattern.clip([])).toEqual([]);
  const corner = stroke(0, 0, 25, 25);
  // Tiles meet at the origin. Flipping one axis puts the corner on an empty quarter, flipping both
  // on a filled one.
  expect([pattern.clip(corner), pattern.clip(corner, 1, -1), pattern.clip(corner, -1, -1)].map(area)).toEqual([
    625, 0, 625,
  ]);
});
