import { Box3, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeRandom } from '../../tests/kernel/random';
import { BoxGrid } from './boxGrid';
import { PairTable } from './pairTable';
import { PointTable } from './weld';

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

test.each([1, 2])('finds the boxes that a test of all finds: seed %i', (seed) => {
  const random = makeRandom(seed);
  const point = () => new Vector3(random(), random(), random());
  const grid = new BoxGrid();
  const boxes: Box3[] = [];
  for (let run = 0; run < 1500; run++) {
    const box = new Box3().setFromCenterAndSize(
      point().subScalar(0.5).multiplyScalar(20),
      point().setLength(random() ** 8 * 30),
    );
    expect(grid.find(box)).toEqual([...boxes.keys()].filter((id) => boxes[id].intersectsBox(box)));
    boxes[grid.add(box)] = box;
    if (run % 5 !== 0) continue;
    grid.remove(run >> 1);
    boxes[run >> 1].makeEmpty();
  }
});
