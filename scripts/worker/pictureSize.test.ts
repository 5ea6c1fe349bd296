import { expect, test } from 'vitest';
import { findMiddle } from './pictureSize';

test.each([
  ['upright', [300, 1000], [0, 390, 300, 220]],
  ['wide', [1000, 220], [350, 0, 300, 220]],
  ['of the same shape', [300, 220], [0, 0, 300, 220]],
])('a picture of 150 by 110 shows the middle of a view that is %s', (_, [width, height], part) => {
  expect(findMiddle({ width, height }, { width: 150, height: 110 })).toEqual(part);
});
