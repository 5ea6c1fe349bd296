import { expect, test } from 'vitest';
import { readRatio, readValue, sheetSizeOf, stepRatio } from './sheetValues';

test('ratios and values are read strictly', () => {
  expect(['2:1', '1.5:3'].map(readRatio)).toEqual([2, 0.5]);
  for (const text of ['2', '0:1', 'x:y', '1:2:3', ':1', 'Infinity:1', '1e200:1e-200'])
    expect(readRatio(text)).toBeUndefined();
  expect(['12.5', '12,5'].map(readValue)).toEqual([12.5, 12.5]);
  for (const text of ['.5', '5.', ',5', '1,000.5', '0', '', '-1', '1e999']) expect(readValue(text)).toBeUndefined();
});

test('a ratio steps by tenths, down to one tenth', () => {
  expect([stepRatio('1:1', 1), stepRatio('1:2', -1), stepRatio('0.1:1', -1)]).toEqual(['1.1:1', '0.9:2', '0.1:1']);
});

test.each([
  [420, 297, 'A3', 'landscape'],
  [148, 210, 'A5', 'portrait'],
  [300, 200, 'custom', 'portrait'],
])('a sheet of %d by %d is %s', (width, height, name, orientation) => {
  expect(sheetSizeOf({ width, height })).toEqual({ name, orientation });
});
