import { Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { makeProfile, type Point, ring, rings, square } from '../../tests/kernel/profiles';
import { checkSolid } from '../base/solidCheck';
import { polygonsAndGroupsOf } from '../geometry/layout';
import { ExtrudeGeometry } from './extrudeGeometry';
import { createPathObject } from './pathObject';

const pathOf = (points: Point[], closed = false) =>
  createPathObject(
    points.map((point) => new Vector3(...point)),
    closed,
  );
const STRAIGHT = pathOf([
  [0, 0, 0],
  [0, 100, 0],
]);
const CORNER = pathOf([
  [0, 0, 0],
  [60, 0, 0],
  [60, 0, 0],
  [60, 0, 40],
]);

const BEFORE_MIDDLE = pathOf([
  [0, 0, 0],
  [48, 0, 0],
  [48, 0, 52],
]);

describe.each([
  ['one way round', square(10)],
  ['the other way round', square(10).reverse()],
])('a square drawn %s', (_, corners) => {
  test.each([
    ['along a line', STRAIGHT, 0, 100, 0, 0, [8, 8, 10_000]],
    ['with a taper from the start', STRAIGHT, 0, 100, 100, 0, [8, 8, 23_333.3]],
    ['with a taper from the middle', STRAIGHT, 0, 100, 100, 50, [12, 12, 23_333.3]],
    ['with a taper below -100', STRAIGHT, 0, 100, -300, 0, [8, 8, 3333.3]],
    ['round a corner with a doubled point', CORNER, 0, 100, 0, 0, [12, 12, 10_000]],
    ['with the centre of its taper just behind a corner', BEFORE_MIDDLE, 0, 100, 50, 50, [12, 12, 16_068]],
    ['over a part of the path', CORNER, 20, 80, 0, 0, [12, 12, 6000]],
    ['round a closed path', pathOf(square(100), true), 0, 100, 0, 0, [16, 16, 40_000]],
  ])('is a solid %s', (_, path, start, end, taper, centre, [vertices, faces, volume]) => {
    const swept = new ExtrudeGeometry(makeProfile(corners, ring(4)), path, start, end, taper, centre, true, true, true);
    const solid = checkSolid(swept.getVertices(), swept.getFaces());
    expect(solid).toMatchObject({ vertices, faces, closed: true });
    expect(solid.volume).toBeCloseTo(volume, 0);
  });
});

test.each([
  ['along a line', STRAIGHT],
  ['round a closed path', pathOf(square(100), true)],
])('holes stay open and islands in them solid %s, and a line that sticks out is left out', (_, path) => {
  const around = (size: number) => square(size).map(([x, y, z]): Point => [x - size / 2, y, z - size / 2]);
  const section = makeProfile([...around(4), ...around(10), ...around(20), [30, 0, 0]], [...rings(4, 4, 4), [9, 12]]);
  const swept = new ExtrudeGeometry(section, path, 0, 100, 0, 0, true, true, true);
  const solid = checkSolid(swept.getVertices(), swept.getFaces());
  expect(solid).toMatchObject({ closed: true, outward: true });
  expect(solid.volume).toBeCloseTo((400 - 100 + 16) * path.totalDistance, 0);
  expect(swept.getPolygonAmount()).toBe(path.closedPath ? 48 : 12 + 4);
});

test('a section that is level but for rounding is not turned', () => {
  const corners = square(10, -5).map(([x, y, z], at): Point => [x, at === 0 ? y + 1e-6 : y, z - 5]);
  const swept = new ExtrudeGeometry(makeProfile(corners, ring(4)), STRAIGHT, 0, 100, 0, 0, true, true, true);
  expect([...swept.getVertices()].filter((_, at) => at % 3 !== 1).map((side) => Math.abs(side))).toEqual(
    new Array(16).fill(expect.closeTo(5, 5)),
  );
});

test('the kept first ring is the section to the bit, and each cap is one polygon', async () => {
  const corners = square(10.1, -5.05);
  const path = pathOf([
    [0, 0, 5.05],
    [0, 100, 5.05],
  ]);
  const up = new Vector3(0, 1, 0);
  const swept = new ExtrudeGeometry(makeProfile(corners, ring(4)), path, 0, 100, 1, 0, true, true, true, true, up);
  const firstRing = corners.map((_, point) => [...swept.getVertices().subarray(point * 6, point * 6 + 3)]);
  expect(firstRing.toSorted()).toEqual(corners.toSorted());
  expect([...polygonsAndGroupsOf(swept).filter((_, at) => at % 2 === 0)]).toEqual([0, 1, 2, 3, 4, 4, 5, 5]);
  expect([...swept.getPolygonVertexStartCount().subarray(8)]).toEqual([16, 4, 20, 4]);
  await swept.populateEdges();
  expect([swept.isManifold(), swept.getPositions().length]).toEqual([true, 12 * 9]);
});

test.each([
  ['a range without length', CORNER, 50, 50],
  [
    'a path that turns straight back',
    pathOf([
      [0, 0, 0],
      [50, 0, 0],
      [0, 0, 0],
    ]),
    0,
    100,
  ],
])('%s gives finite coordinates, and an outline that crosses itself no cap', (_, path, start, end) => {
  const [a, b, c, d] = square(10);
  const swept = new ExtrudeGeometry(makeProfile([a, c, b, d], ring(4)), path, start, end, 20, 50, true, true, true);
  expect(swept.getVertices().every(Number.isFinite)).toBe(true);
  expect(swept.getFaces().includes(-1)).toBe(false);
});
