import { expect, test } from 'vitest';
import { PairTable } from './pairTable';
import { PointTable } from './weld';

function makeRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}

test.each([1, 2, 3])('numbers points and pairs as a map of texts does: seed %i', (seed) => {
  const random = makeRandom(seed);
  const pick = () => Math.round(random() * 14 - 7) * 1e5;
  const points = new PointTable(1);
  const pointKeys = new Map<string, number>();
  const pairs = new PairTable(1);
  const pairKeys = new Map<string, number>();
  for (let run = 0; run < 4000; run++) {
    const [x, y, z] = [pick(), pick(), pick()];
    const pointKey = `${x};${y};${z}`;
    if (!pointKeys.has(pointKey)) pointKeys.set(pointKey, pointKeys.size);
    expect(points.add(x, y, z)).toBe(pointKeys.get(pointKey));
    const [a, b] = [Math.floor(random() * 40), Math.floor(random() * 40)];
    const pairKey = [a, b].sort((one, other) => one - other).join(';');
    if (!pairKeys.has(pairKey)) pairKeys.set(pairKey, pairKeys.size);
    expect(pairs.add(a, b)).toBe(pairKeys.get(pairKey));
    expect(pairs.find(b, a)).toBe(pairKeys.get(pairKey));
  }
  expect(points.find(0.5, 0, 0)).toBe(-1);
  expect([points.size, pairs.size]).toEqual([pointKeys.size, pairKeys.size]);
});

test('negative zero is zero', () => {
  const points = new PointTable();
  expect([points.add(0, -0, 0), points.add(-0, 0, -0)]).toEqual([0, 0]);
});
