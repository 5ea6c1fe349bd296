import { expect, test } from 'vitest';
import { FLOAT, getSliderParameters, INT } from './numberTexts';

test.each<readonly [string, number | undefined, number | undefined]>([
  ['1,5', 1.5, undefined],
  ['-2', -2, undefined],
  ['−2', -2, undefined],
  ['12', 12, 12],
  ['1.2.3', 1.2, undefined],
  ...['', '.5', '5.', '+1', ' 1', '1e3'].map((text) => [text, undefined, undefined] as const),
])('reads "%s"', (text, float, int) => {
  expect([FLOAT.parseNumber(text), INT.parseNumber(text)]).toEqual([float, int]);
});

test('computed numbers are rounded, given ones are whole', () => {
  const texts = [FLOAT.toText(0.123, 2), FLOAT.toText(0.123, 2, true), FLOAT.toText(100, 2), INT.toText(-2.5, 2, true)];
  expect(texts).toEqual(['0.12', '0.123', '100', '-3']);
});

test.each([
  [FLOAT, [0, 10], ['0.0', '10.0', '0.1']],
  [INT, [0, 10], ['0', '10', '1']],
  [FLOAT, [0, 365], ['0', '360', '10']],
  [FLOAT, [0.07, 0.57], ['0.07', '0.57', '0.01']],
  [FLOAT, [5, 5], ['5', '5', '0']],
])('a slider has round ends and steps: %#', (kind, bounds, expected) => {
  expect(Object.values(getSliderParameters(kind, bounds, bounds))).toEqual(expected);
});
