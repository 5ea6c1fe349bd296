import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { distance2PointTriangleEdges } from '../base/triangleDistance';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { lineLineIntersection, lookAtMatrix } from './lines';
import { checkPointsOrientation } from './orientation';
import { intersectionRayTriangle, pointInsideTriangle } from './triangleIntersections';

const at = (x: number, y: number, z: number) => new Vector3(x, y, z);
const origin = at(0, 0, 0);
const digits = (point: { toArray(): number[] }, places = 6) =>
  point.toArray().map((value) => Number(value.toFixed(places)) + 0);

test.each([
  [at(0, 0, 1), [-1, 0, 0], [0, 1, 0]],
  [at(1, 0, 0), [0, 0, 1], [0, 1, 0]],
  [at(0, 1, 0), [1, 0, 0], [0, 0.0000999999995, 0.999999995]],
  [at(0, -1, 0), [1, 0, 0], [0, 0.0000999999995, -0.999999995]],
])('the axes of a plane follow from its normal %o', (normal, dx, dy) => {
  const plane = new IntersectionPlane(false).setFromPointAndNormal(origin, normal);
  expect([digits(plane._dx, 13), digits(plane._dy, 13)]).toEqual([dx, dy]);
  expect(digits(plane._dx.clone().cross(plane._dy), 3)).toEqual(digits(normal.clone().negate(), 3));
  plane.negate();
  expect(digits(plane._dx.clone().cross(plane._dy), 3)).toEqual(digits(normal, 3));
});

test('projecting moves the point onto the plane and answers its plane coordinates', () => {
  const plane = new IntersectionPlane(false).setFromPointAndNormal(origin, at(0, 1, 0));
  const point = at(3, 7, 5);
  expect(digits(plane.projectPoint(point), 4)).toEqual([3, 5.0007]);
  expect(digits(point, 4)).toEqual([3, 0.0005, 5.0007]);
});

test.each([
  ['two points', [at(1, 2, 3), at(2, 2, 3)], [0, 1, 0], false],
  ['a line along x', [origin, at(1, 0, 0), at(2, 0, 0)], [0, 1, 0], true],
  ['a line along y', [origin, at(0, 1, 0), at(0, 2, 0)], [1, 0, 0], true],
  ['a line with equal parts', [origin, at(1, 1, 1), at(2, 2, 2)], [0, 1, 0], true],
  ['a square above the reference point', [at(0, 0, 5), at(1, 0, 5), at(1, 1, 5), at(0, 1, 5)], [0, 0, -1], true],
  ['what is level but for rounding', [at(-50, -1e-6, -40), at(50, 0, -40), at(-50, 0, 40)], [0, 1, 0], true],
])('fits a plane through %s', (_, points, normal, fitted) => {
  const plane = new IntersectionPlane(false);
  expect(plane.setFromNeighborPoints(origin, points)).toBe(fitted);
  expect(digits(plane._normal)).toEqual(normal);
  expect(plane._center).toEqual(origin);
});

test('a loop runs one way or the other, seen from the tip of the normal', () => {
  const square = [origin, at(1, 0, 0), at(1, 1, 0), at(0, 1, 0)];
  expect(checkPointsOrientation(square, at(0, 0, 1))).toBe(true);
  expect(checkPointsOrientation([...square].reverse(), at(0, 0, 1))).toBe(false);
  expect(checkPointsOrientation(square, at(0, 0, -1))).toBe(false);
});

const [a, b, c] = [origin, at(2, 0, 0), at(0, 2, 0)];

test('rays hit a triangle from both sides, its corners and sides included', () => {
  const down = at(0, 0, -1);
  expect(intersectionRayTriangle(at(0.5, 0.5, 3), down, a, b, c)).toBe(3);
  expect(intersectionRayTriangle(at(0, 0, 3), down, a, b, c)).toBe(3);
  expect(intersectionRayTriangle(at(0.5, 0.5, -3), at(0, 0, 1), a, b, c)).toBe(3);
  expect(intersectionRayTriangle(at(0.5, 0.5, -3), down, a, b, c)).toBe(-1);
  expect(intersectionRayTriangle(at(0.5, 0.5, 3), at(1, 0, 0), a, b, c)).toBe(-1);
});

test.each([
  [at(0.5, 0.5, 3), 9, 0],
  [at(-1, -1, 0), 2, 4],
  [at(-1, 1, 0), 1, 3],
  [at(1, -1, 0), 1, 5],
  [at(2, 2, 0), 2, 1],
  [at(-1, 4, 0), 5, 2],
  [at(4, -1, 0), 5, 6],
])('the nearest point of a triangle to %o', (point, squaredDistance, region) => {
  const out: number[] = [];
  expect(distance2PointTriangleEdges(point, b.clone(), c.clone(), a, 4, 0, 4, out)).toBeCloseTo(squaredDistance);
  expect(out[3]).toBe(region);
  expect(at(out[0], out[1], out[2]).distanceToSquared(point)).toBeCloseTo(squaredDistance);
});

test('points of a triangle far from the origin count as inside, those off its plane do not', () => {
  const far = at(120.3, -45.7, 88.1);
  const corners = [at(0.31, 0, 0.07), at(3.1, 0.4, 0), at(0.2, 2.9, 1.3)].map((corner) => corner.add(far));
  for (let step = 1; step < 200; step++) {
    const [s, t] = [(step % 14) / 15, ((step * 7) % 13) / 13];
    const inside = corners[0]
      .clone()
      .addScaledVector(corners[1].clone().sub(corners[0]), s)
      .addScaledVector(corners[2].clone().sub(corners[0]), t * (1 - s));
    expect(pointInsideTriangle(inside, corners[0], corners[1], corners[2])).toBe(true);
  }
  expect(pointInsideTriangle(at(0.5, 0.5, 0.01), a, b, c)).toBe(false);
});

test('segments that touch at an end meet, but not inside', () => {
  expect(lineLineIntersection(0, 0, 2, 0, 1, -1, 1, 1)).toMatchObject({ x: 1, y: 0, onA: true, onB: true });
  expect(lineLineIntersection(0, 0, 1, 0, 1, -1, 1, 1)).toMatchObject({ x: 1, y: 0, onA: false, onB: true });
  expect(lineLineIntersection(0, 0, 1, 0, 0, 1, 1, 1)).toMatchObject({ x: 0, y: 0, hasSolution: false });
});

test('a view of nothing is the identity', () => {
  const matrix = lookAtMatrix(new Array(16).fill(7), a, a, at(0, 1, 0));
  expect(matrix).toEqual([1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]);
});
