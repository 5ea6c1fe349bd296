import { expect, test } from 'vitest';
import { BoxScale, type SideUnit } from './boxScale';

test.each<[SideUnit, number, number]>([
  ['mm', 100.0000001, 100],
  ['mm', 25.4, 26],
  ['in', 25.4, 1],
  ['in', 30, 2],
  ['percent', 25.4, 100],
  ['percent', 0, 0],
])('the untouched box is the whole object: %s, %d long', (unit, extent, limit) => {
  const scale = new BoxScale(extent, unit);
  expect(scale.fromOffsets(0, 0)).toEqual({ low: 0, high: limit });
  expect(scale.toOffsets({ low: 0, high: limit })).toEqual([0, 0]);
  expect(scale.convert({ low: 0, high: 100 }, new BoxScale(extent, 'percent'))).toEqual({ low: 0, high: limit });
});

test.each<[SideUnit, number, number]>([
  ['mm', 4, 15],
  ['in', 0.15748, 0.59055],
  ['percent', 20, 75],
])('sides and offsets lead to each other: %s', (unit, low, high) => {
  const scale = new BoxScale(20, unit);
  const close = (...values: number[]) => values.map((value) => expect.closeTo(value, 3));
  expect(Object.values(scale.fromOffsets(4, -5))).toEqual(close(low, high));
  expect(scale.toOffsets({ low, high })).toEqual(close(4, -5));
  expect(Object.values(scale.convert({ low: 4, high: 15 }, new BoxScale(20, 'mm')))).toEqual(close(low, high));
});

test.each<[SideUnit, number, number]>([
  ['mm', 12.7, 20],
  ['in', 0.5, 20 / 25.4],
  ['percent', 50, 2000 / 25.4],
])('sides stand where their values say, also where no whole number is the end: %s', (unit, low, high) => {
  const offsets = new BoxScale(25.4, unit).toOffsets({ low, high });
  expect(offsets).toEqual([expect.closeTo(12.7, 6), expect.closeTo(-5.4, 6)]);
});
