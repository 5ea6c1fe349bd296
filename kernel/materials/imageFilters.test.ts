/*
 * Checks the box blur and the slope map on tiny grey pictures whose expected bytes can be worked
 * out by hand, using plain pixel records instead of canvases.
 */
import { expect, test } from 'vitest';
import { blurPixels, computeNormalPixels } from './imageFilters';

/**
 * Alpha takes the pixel's index, so a blur that touched it would show up in the comparison.
 */
const picture = (greys: number[], width = greys.length) => ({
  width,
  height: greys.length / width,
  data: Uint8ClampedArray.from(greys.flatMap((grey, at) => [grey, grey, grey, at])),
});
const STEP = [0, 0, 0, 255, 255, 255];

test.each([
  ['a row', 6, 2.9, [0, 51, 102, 153, 204, 255]],
  ['a column', 1, 2.9, [0, 51, 102, 153, 204, 255]],
  ['below radius 1', 6, 0.5, STEP],
  ['without a number', 6, Number.NaN, STEP],
])('blurs %s and leaves alpha alone', (_, width, radius, expected) => {
  const pixels = picture(STEP, width);
  blurPixels(pixels, radius, 0);
  expect(pixels).toEqual(picture(expected, width));
});

test('an even colour stays exact at every radius, and has no slope', () => {
  for (const grey of [1, 127, 254, 255]) {
    const pixels = picture([grey, grey, grey, grey], 2);
    // Runs past the radius cap of 254 and the cap of three rounds, so the clamping is covered too.
    for (let radius = 1; radius <= 260; radius++) blurPixels(pixels, radius, 7);
    expect(pixels).toEqual(picture([grey, grey, grey, grey], 2));
    expect([...computeNormalPixels(pixels).slice(0, 4)]).toEqual([0, 0, 255, 255]);
  }
});

test('the slope of the first pixel looks round to the last ones', () => {
  // The row wraps: left of pixel 0 lie 0, 9 and 9, right of it three 9s, so dx is 9 - 0 and red is
  // 255.
  expect([...computeNormalPixels(picture([9, 9, 9, 9, 9, 9, 9, 0])).slice(0, 2)]).toEqual([255, 0]);
});
