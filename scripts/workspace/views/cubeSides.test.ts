import { expect, test } from 'vitest';
import { CELLS, followArrow } from './cubeSides';

test('the 54 cells name 26 sides, and those that touch name the same', () => {
  expect([CELLS.size, new Set([...CELLS.values()].map(({ name }) => name)).size]).toEqual([54, 26]);
  const namesOf = (...cells: string[]) => [...new Set(cells.map((cell) => CELLS.get(cell)?.name))];
  expect(namesOf('topBottomRight', 'frontTopRight', 'rightTopLeft')).toEqual(['topFrontRight']);
  expect(namesOf('bottomBottomLeft', 'backBottomRight', 'leftBottomLeft')).toEqual(['bottomBackLeft']);
});

test.each([
  ['front', 'rightArrow', 'frontRight'],
  ['backLeft', 'leftArrow', 'back'],
  ['back', 'mainUpArrow', 'top'],
  ['right', 'downLeftArrow', 'bottomFrontRight'],
  ['topFront', 'mainUpArrow', undefined],
  ['topFront', 'mainDownArrow', 'bottomFront'],
  ['top', 'secondaryDownArrow', 'topFront'],
  ['top', 'secondaryUpArrow', 'topBack'],
  ['top', 'leftArrow', 'topLeft'],
  ['top', 'mainDownArrow', 'front'],
  ['bottom', 'secondaryUpArrow', 'bottomFront'],
] as const)('from %s the %s leads to %s', (side, arrow, next) => {
  expect(followArrow(side, arrow)).toBe(next);
});
