import { expect, test } from 'vitest';
import { limitsOfSize } from './bevelSettings';

test.each([
  [50, 'mm', 0.1, 49],
  [100, 'mm', 0.1, 98],
  [1000, 'mm', 0.1, 100],
  [0.5, 'mm', 0.01, 0.49],
  [0.04, 'mm', 0.01, 0.039],
  [50, 'in', 0.254, 48.99],
  [1.5, 'in', 0.254, 1.45],
  [0.02, 'in', 0, 0],
])('a bevel that may have %d mm is offered up to less, in %s', (limit, units, smallest, largest) => {
  const { min, max } = limitsOfSize(limit, false, units);
  expect(min).toBeCloseTo(smallest, 1);
  expect(max).toBeCloseTo(largest, 1);
  expect(max).toBeLessThanOrEqual(limit * 0.981);
  expect(max).toBeGreaterThan(0);
  expect(min).toBeLessThanOrEqual(max);
});

test('in percent all of it is offered', () => {
  expect(limitsOfSize(0.3, true, 'in')).toMatchObject({ min: 1, max: 100, unit: '%' });
});
