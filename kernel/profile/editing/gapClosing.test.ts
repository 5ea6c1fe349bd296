import { expect, test } from 'vitest';
import { makeProfile, type Point } from '../../../tests/kernel/profiles';
import type { ProfileGeometry } from '../../geometry/contracts';
import { closeGaps } from './gapClosing';

/** Pairs of x and z. */
const flat = (...numbers: number[]): Point[] =>
  numbers.flatMap((x, at): Point[] => (at % 2 ? [] : [[x, 0, numbers[at + 1]]]));
const lines = (...numbers: number[]) =>
  makeProfile(
    flat(...numbers),
    Array.from({ length: numbers.length / 4 }, (_, at) => [at * 2, at * 2 + 1]),
  );

function listJoins(source: ProfileGeometry, angle = 10): number[][] {
  const target = source.topologyClone();
  closeGaps(source, target, { distance: 10, angle });
  return target
    .getEdges()
    .slice(source.getEdges().length)
    .map(({ a, b }) => [a, b]);
}

test.each([
  ['in line, 9 apart', lines(0, 0, 20, 0, 29, 0, 50, 0), [[1, 2]]],
  ['in line, 11 apart', lines(0, 0, 20, 0, 31, 0, 50, 0), []],
  ['side by side', lines(0, 0, 20, 0, 25, 5, 50, 5), []],
  ['straight on from one end only', lines(0, 0, 20, 0, 25, 0, 25, 30), [[1, 2]]],
  ['two ends that want the same third', lines(0, 0, 20, 0, 28, 1, 50, 1, 24, 0, 24, -30), [[1, 4]]],
  [
    'an arc whose tangent points at a line',
    makeProfile(flat(-20, 0, 0, 20, 20, 0, 20, -5, 50, -5), [[3, 4]], [], [[0, 1, 2]]),
    [[3, 2]],
  ],
])('%s', (_, profile, joins) => {
  expect(listJoins(profile)).toEqual(joins);
});

test('ends at one place count as a right angle', () => {
  const touching = lines(0, 0, 20, 0, 20, 0, 50, 0);
  expect([listJoins(touching, 89), listJoins(touching, 90)]).toEqual([[], [[1, 2]]]);
});
