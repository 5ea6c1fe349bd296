import { expect, test } from 'vitest';
import { estimateTimeLeft } from './timeLeft';

test.each([
  ['the rest takes as long per item as what is done', 25_000, 10, 60, '2m 5s'],
  ['less than a minute', 4000, 4, 10, '0m 6s'],
  ['all is done', 5000, 60, 60, '0m 0s'],
])('%s', (_, elapsed, done, total, expected) => {
  expect(estimateTimeLeft(elapsed, done, total)).toBe(expected);
});
