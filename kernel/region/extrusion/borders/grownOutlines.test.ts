import { expect, test } from 'vitest';
import { type PathPoint, pathArea } from '../../../profile/outlines/paths';
import { growOutlines } from './grownOutlines';

const RADIUS = 1e6;

const makeCircle = (corners: number): PathPoint[] =>
  Array.from({ length: corners }, (_, at) => {
    const angle = (at * 2 * Math.PI) / corners;
    return { X: Math.round(RADIUS * Math.cos(angle)), Y: Math.round(RADIUS * Math.sin(angle)) };
  });

test.each([40, 800])('the middle of a hole with %d corners stays open until the last', (corners) => {
  const border = [-2, 2].flatMap((x) => [x, -x].map((y) => ({ X: x * RADIUS, Y: -y * RADIUS })));
  const inner = RADIUS * Math.cos(Math.PI / corners);
  for (const share of [0.3, 0.7, 0.95, 0.99]) {
    const rest = growOutlines([border, makeCircle(corners)], share * inner)[1];
    const radius = Math.sqrt(Math.abs(pathArea(rest)) / corners / Math.tan(Math.PI / corners));
    expect(radius / inner).toBeCloseTo(1 - share, 4);
  }
  expect(growOutlines([border, makeCircle(corners)], RADIUS)).toHaveLength(1);
});
