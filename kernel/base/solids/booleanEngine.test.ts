import { expect, test } from 'vitest';
import {
  asOneMesh,
  boxSolid,
  insideOut,
  measure,
  moved,
  randomTilt,
  seededRandom,
  startEngine,
  traced,
} from '../../../tests/kernel/solids';
import { cutOut } from './booleanEngine';

test('sheets that came out inside out leave the hole that the others cut as it is', async () => {
  const random = seededRandom(3);
  const sheets = Array.from({ length: 8 }, () => {
    const place = randomTilt(random).setPosition(20 + random() * 5, 20 + random() * 5, 5);
    return insideOut(moved(boxSolid([-5, -5, 0], [5, 5, 1e-6]), place));
  });
  const tool = traced(asOneMesh(boxSolid([5, 5, 1], [50, 35, 9]), ...sheets));
  const rest = cutOut(await startEngine(), traced(boxSolid([0, 0, 0], [60, 40, 10])), [tool], []);
  expect(rest.sources).toHaveLength(24);
  expect(measure(rest)).toMatchObject({ closed: true, volume: expect.closeTo(60 * 40 * 10 - 45 * 30 * 8, 6) });
});
