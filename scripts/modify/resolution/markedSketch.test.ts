import { expect, test } from 'vitest';
import { Resolution } from '../../../kernel/algorithms/resolution';
import { Profile } from '../../../kernel/geometry/profile';
import { makeProfile, square } from '../../../tests/kernel/profiles';
import { copyMarkedSketch } from './markedSketch';

test.each([
  ['an edge', { edges: [0] }, 8 + 1 + 1],
  ['the curve', { splines: [0] }, 1 + 1 + 8],
])('of a sketch with a curve, only %s that is picked is cut finer', async (_, region, edges) => {
  const corners = square(80);
  const original = makeProfile(
    corners,
    [
      [0, 1],
      [1, 2],
    ],
    [[2, 3]],
  );
  const sketch = new Profile(copyMarkedSketch(original, region, true));
  const resolution = new Resolution();
  resolution.init([sketch], 3, false, true);
  await resolution.applyResolution();
  expect(Math.abs(sketch.geometry.getEdgeAmount() - edges)).toBeLessThanOrEqual(1);
  expect(sketch.geometry.getEdges().filter(({ _selected }) => !_selected)).toHaveLength(2);
  expect(original.getEdges().some(({ _selected }) => _selected)).toBe(false);
});
