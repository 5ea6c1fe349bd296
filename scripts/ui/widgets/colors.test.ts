import { expect, test } from 'vitest';
import { hexToRgb, hsbToRgb, normalizeHex, PALETTE, rgbToHex, rgbToHsb } from './colors';

test.each([
  ['#ff0000', [0, 100, 100]],
  ['#ffff00', [60, 100, 100]],
  ['#008000', [120, 100, 50.2]],
  ['#4040bf', [240, 66.5, 74.9]],
  ['#808080', [0, 0, 50.2]],
  ['#000000', [0, 0, 0]],
])('%s has its hue, saturation and brightness, and comes back', (hex, hsb) => {
  const found = rgbToHsb(hexToRgb(hex));
  for (const [index, value] of hsb.entries()) expect(found[index]).toBeCloseTo(value, 0);
  expect(rgbToHex(hsbToRgb(found))).toBe(hex);
});

test('every named colour survives both ways', () => {
  for (const hex of Object.values(PALETTE)) expect(rgbToHex(hsbToRgb(rgbToHsb(hexToRgb(hex))))).toBe(hex);
});

test('only colours are read as colours', () => {
  expect(['3AF', '#33aaff', ' 33AAFF ', 'N/A', '#12345', ''].map(normalizeHex)).toEqual([
    '#33aaff',
    '#33aaff',
    '#33aaff',
    undefined,
    undefined,
    undefined,
  ]);
});
