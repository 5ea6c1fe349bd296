import { expect, test } from 'vitest';
import { seededRandom } from '../../../tests/kernel/solids';
import { runAtOnce } from '../slices';
import { checkSolid } from '../solidCheck';
import { BitGrid } from './bitGrid';
import { fillPinches, floodOutside } from './flood';
import { castNet } from './nets';

const DIMS = [70, 9, 8] as const;
const POINTS = Array.from({ length: DIMS[0] * DIMS[1] * DIMS[2] }, (_, at): [number, number, number] => [
  at % DIMS[0],
  Math.floor(at / DIMS[0]) % DIMS[1],
  Math.floor(at / (DIMS[0] * DIMS[1])),
]);

/** The border stays free. */
function scatter(random: () => number, share: number): BitGrid {
  const grid = new BitGrid(DIMS);
  for (const point of POINTS)
    if (point.every((at, axis) => at > 0 && at < DIMS[axis] - 1) && random() < share) grid.set(...point);
  return grid;
}

test.each([1, 2, 3])('the flood by words reaches what one point by point reaches: seed %i', (seed) => {
  const random = seededRandom(seed);
  const crossed = [scatter(random, 0.6), scatter(random, 0.8), scatter(random, 0.8)] as const;
  const barred = scatter(random, 0.1);
  const plain = new BitGrid(DIMS);
  const queue: (typeof POINTS)[number][] = [[0, 0, 0]];
  for (const point of queue) {
    if (point.some((at, axis) => at < 0 || at >= DIMS[axis]) || plain.get(...point) || barred.get(...point)) continue;
    plain.set(...point);
    for (const axis of [0, 1, 2]) {
      const [before, after]: typeof queue = [[...point], [...point]];
      before[axis]--;
      after[axis]++;
      if (!crossed[axis].get(...point)) queue.push(after);
      if (before[axis] >= 0 && !crossed[axis].get(...before)) queue.push(before);
    }
  }
  const fast = runAtOnce(floodOutside(crossed, barred));
  expect(POINTS.filter((point) => fast.get(...point) !== plain.get(...point))).toEqual([]);
});

test.each([0.05, 0.2, 0.5, 0.8])('scattered points, a share of %f, give a closed net of as many blocks', (share) => {
  const open = new BitGrid(DIMS);
  const inside = runAtOnce(fillPinches(scatter(seededRandom(share * 100), share), [open, open, open]));
  const { vertices, quads } = runAtOnce(castNet(inside, { origin: [0, 0, 0], scale: [1, 1, 1] }, () => {}));
  const blocks = POINTS.filter((point) => inside.get(...point)).length;
  expect(checkSolid(vertices, quads)).toMatchObject({ closed: true, volume: blocks });
});
