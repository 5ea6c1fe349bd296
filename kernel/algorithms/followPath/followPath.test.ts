import { BoxGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeProfile, type Point, square } from '../../../tests/kernel/profiles';
import { createPathObject } from '../pathObject';
import { listPathObjects, PathWalk } from './pathWalk';
import { layDistances, wrapAlong } from './wrapping';

const at = (...point: Point) => new Vector3(...point);
const walkOf = (points: Point[], closed = false, near = at(0, 0, 0)) =>
  new PathWalk(
    createPathObject(
      points.map((point) => at(...point)),
      closed,
    ),
    near,
  );

test('a sketch is split into its chains, each in walking order', () => {
  const paths = listPathObjects(
    makeProfile(
      [...square(10), [50, 0, 0], [60, 0, 0]],
      [
        [1, 2],
        [0, 1],
        [4, 5],
        [3, 0],
        [2, 3],
      ],
    ),
  );
  expect(paths.map(({ points, closedPath, totalDistance }) => [points.length, closedPath, totalDistance])).toEqual([
    [4, true, 40],
    [2, false, 10],
  ]);
});

test('a walk begins at the nearer end, passes doubled points, and a ring at its nearest point', () => {
  const line = walkOf([
    [100, 0, 0],
    [40, 0, 0],
    [40, 0, 0],
    [0, 0, 0],
  ]);
  expect([0, 30, 100, 130].map((distance) => line.at(distance).point.x)).toEqual([0, 30, 100, 100]);
  const ring = walkOf(square(10), true, at(11, 0, 11));
  expect(ring.length).toBe(40);
  expect(ring.at(0).point.toArray()).toEqual([10, 0, 10]);
  expect(ring.at(40).point.distanceTo(ring.at(0).point)).toBeCloseTo(0);
});

test('the middle of every layer of a bent solid lies on the path, also where two solids meet', () => {
  const half = Array.from({ length: 65 }, (_, step): Point => {
    const angle = (Math.PI * step) / 64;
    return [100 * Math.cos(angle), 0, 100 * Math.sin(angle)];
  });
  const walk = walkOf(half, false, at(100, 0, 0));
  const box = new BoxGeometry(10, 10, 100, 1, 1, 10).getAttribute('position').array;
  const solid = { upscale: 1e6, getVertices: () => Float64Array.from(box) };
  const middle = walk.length / 2;
  const spans = [
    { start: 0, end: middle },
    { start: middle, end: walk.length },
  ];
  const bent = wrapAlong(
    spans.map((span) => ({ geometry: solid as never, span })),
    walk,
    { follow: true, scaleAt: () => 1 },
  );
  for (const [index, vertices] of bent.entries()) {
    for (const [layer, distance] of layDistances(
      [-50, -40, -30, -20, -10, 0, 10, 20, 30, 40, 50],
      spans[index],
    ).entries()) {
      const points: Vector3[] = [];
      for (let place = 0; place < box.length; place += 3) {
        if (Math.round(box[place + 2]) === layer * 10 - 50)
          points.push(at(vertices[place], vertices[place + 1], vertices[place + 2]));
      }
      const [low, high] = [at(Infinity, Infinity, Infinity), at(-Infinity, -Infinity, -Infinity)];
      for (const point of points) {
        low.min(point);
        high.max(point);
      }
      expect(low.add(high).multiplyScalar(0.5).distanceTo(walk.at(distance).point)).toBeLessThan(0.01);
    }
  }
});

test.each([
  ['on the floor', (across: number, on: number): Point => [across, 0, on], 1],
  ['over an arch', (across: number, on: number): Point => [across, on, 0], 2],
  ['over an arch behind a straight way', (across: number, on: number): Point => [0, on, across], 0, [200, 0]],
])('a strip bends the easy way %s', (_, place, axis, ...before: number[][]) => {
  const arc = Array.from({ length: 33 }, (_, step) => [
    100 * Math.cos((Math.PI * step) / 32),
    100 * Math.sin((Math.PI * step) / 32),
  ]);
  const walk = walkOf(
    [...before, ...arc].map(([across, on]) => place(across, on)),
    false,
    at(...place(200, 0)),
  );
  const box = new BoxGeometry(20, 2, 100, 1, 1, 10).getAttribute('position').array;
  const strip = { upscale: 1e6, getVertices: () => Float64Array.from(box) };
  const span = { start: walk.length / 3, end: walk.length };
  const [bent] = wrapAlong([{ geometry: strip as never, span }], walk, { follow: true, scaleAt: () => 1 });
  const width = bent.filter((_, coordinate) => coordinate % 3 === axis);
  expect(Math.max(...width) - Math.min(...width)).toBeCloseTo(20);
});
