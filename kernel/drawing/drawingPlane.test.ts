import { MathUtils, Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import { connectKernel } from '../base/hooks';
import type { Units } from '../base/units';
import { arePointsInLine, DrawingPlane, type DrawingPlaneType } from './drawingPlane';
import { measureCorner } from './measurements';

const makePlane = (type: DrawingPlaneType, units: Units = 'mm') =>
  new DrawingPlane(type, 'p', 'Plane', true, true, 700, 50, units);
const rounded = (vector: Vector3) => vector.toArray().map((value) => Math.round(value * 100) / 100 + 0);

test.each([
  ['xz', 1000, 0, [0, 700, 0], [0, 1, 0]],
  ['xy', 20, 0, [0, 350, 20], [0, 0, 1]],
  ['xy', 20, 90, [0, 0, 370], [0, -1, 0]],
  ['yz', -400, 0, [-350, 350, 0], [1, 0, 0]],
] as const)('a plane %s at offset %d, tilted by %d', (type, offset, tilt, centre, normal) => {
  const plane = makePlane(type);
  plane.setOffsetAndRotation(offset, tilt, 0);
  expect([rounded(plane._center), rounded(plane._normal)]).toEqual([centre, normal]);
  expect(plane.distanceToVector(plane._planeMesh.position)).toBeCloseTo(0);
  expect(plane._planeMesh.children).toHaveLength(2);
});

test.each([
  ['straight on', [20, 0], 0, 10],
  ['to one side', [10, 5], 270, 5],
  ['to the other', [10, -5], 90, 5],
  ['half back', [0, 10], 315, Math.SQRT2 * 10],
])('the angle at a corner, %s', (_, [x, z], expected, length) => {
  const [previous, corner, point] = [new Vector3(), new Vector3(10, 0, 0), new Vector3(x, 0, z)];
  const { angle, distance } = measureCorner(previous, corner, point, makePlane('xz'));
  expect([MathUtils.radToDeg(angle), distance]).toEqual([expect.closeTo(expected), expect.closeTo(length)]);
});

test('in inches the slider has whole limits, its controls hear the exact ones, and the plane stays', () => {
  const tellControl = vi.fn();
  connectKernel({ tellControl });
  const plane = makePlane('xy');
  plane.setOffset(254);
  plane.updateUnits('in');
  expect(plane._offset).toMatchObject({ min: -14, max: 14, staticMax: 350, value: expect.closeTo(10) });
  expect(tellControl.mock.lastCall).toMatchObject([
    'p_editable',
    'rightbox:limits-changed',
    { newLimits: { max: 13.78 } },
  ]);
  plane.updateGridDimensions(200, 10);
  expect(rounded(plane._center)).toEqual([0, 100, 100]);
});

test('a level plane through three points has exact axes, keeps them square when turned, and comes back to rest', () => {
  const plane = makePlane('custom');
  plane.setFromPoints(new Vector3(0, 5, 0), new Vector3(0, 5, 10), new Vector3(10, 5, 10));
  expect([plane._dx.y + 0, plane._dy.y + 0, plane._normal.y]).toEqual([0, 0, 1]);
  plane.setOffsetAndRotation(10, 0, 90);
  expect([rounded(plane._center), rounded(plane._normal)]).toEqual([
    [0, 15, 10],
    [0, 1, 0],
  ]);
  plane.resetAndHide();
  expect([rounded(plane._center), plane._isVisible, plane._amountOfCopies]).toEqual([[0, 5, 10], false, 2]);
});

test('a plane slides until it holds a point, up to its limits, in inches too; three points in a line span none', () => {
  for (const units of ['mm', 'in'] as const) {
    const floor = makePlane('xz', units);
    floor.setOffset(100);
    floor.slideTo(new Vector3(12, 30, 5));
    expect(floor._center.y).toBeCloseTo(30);
    floor.slideTo(new Vector3(0, 900, 0));
    expect(floor._center.y).toBeCloseTo(700);
  }
  const tilted = makePlane('xy');
  tilted.setOffsetAndRotation(0, 30, 0);
  tilted.slideTo(new Vector3(40, 50, 60));
  expect(tilted.distanceToVector(new Vector3(40, 50, 60))).toBeCloseTo(0);
  const [a, b, c] = [new Vector3(), new Vector3(5, 0, 0), new Vector3(10, 0, 0)];
  for (const points of [
    [a, b, c],
    [a, c, b],
    [c, a, b],
    [a, a, c],
  ] as const) {
    expect(arePointsInLine(points[0], points[1], points[2])).toBe(true);
  }
  expect(arePointsInLine(a, c, new Vector3(10, 0, 10))).toBe(false);
});
