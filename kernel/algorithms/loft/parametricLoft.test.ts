import { expect, test } from 'vitest';
import { makeProfile, type Point, ring, square } from '../../../tests/kernel/profiles';
import { Profile } from '../../geometry/profile';
import { ParametricLoft } from './parametricLoft';

const round: Point[] = Array.from({ length: 24 }, (_, at) => [
  Math.cos((at * Math.PI) / 12) * 50,
  30,
  Math.sin((at * Math.PI) / 12) * 50,
]);

test('only outlines of too many lines become curves, the others keep their corners', () => {
  const loft = new ParametricLoft();
  const outlines = [square(40), round].map((points) => new Profile(makeProfile(points, ring(points.length))));
  loft.init(outlines, undefined, true);
  expect(loft.getSegments().map(({ curves }) => curves.map(({ type }) => type))).toEqual([
    ['line', 'line', 'line', 'line'],
    ['spline'],
  ]);
});
