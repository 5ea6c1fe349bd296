/*
 * Cuts a square, a half circle and a spline by planes and checks the pieces, their flags and the
 * vertices on the plane. Flags are listed in the order in which the pieces are added, which for
 * each line runs from its start to its end.
 */
import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeProfile, ring, square } from '../../../tests/kernel/profiles';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { splitProfileByPlane } from './planeSplit';

const planeAt = (x: number, z = 0, normal = new Vector3(1, 0, 0)) =>
  new IntersectionPlane(false).setFromPointAndNormal(new Vector3(x, 0, z), normal);

// At x = 4 two of the four sides are cut, which gives six edges and two new vertices. At x = 0 one
// side lies in the plane, and its two corners are the vertices on it.
test.each([
  ['crossing edges are cut', 4, true, [false, true, true, true, false, false], 2],
  ['or count as behind', 4, false, [false, true, false, false], 0],
  ['edges that only touch stay whole', 0, true, [true, true, true, true], 2],
])('a square: %s', (_, x, splits, flagged, onPlane) => {
  const split = splitProfileByPlane(makeProfile(square(10), ring(4)), planeAt(x), splits);
  expect(split.flags[0]).toEqual(flagged);
  expect(split.onPlane).toHaveLength(onPlane);
});

// Each cut away from the middle adds a vertex, and each piece without the old middle needs a new
// one: 3 + 2 + 2 = 7 for two cuts.
test.each([
  ['once, before its middle', planeAt(-30), [false, true], 5],
  ['at its middle', planeAt(0), [false, true], 5],
  ['twice', planeAt(0, 20, new Vector3(0, 0, 1)), [false, true, false], 7],
  ['not by a plane that touches it', planeAt(0, 50, new Vector3(0, 0, -1)), [true], 3],
])('a half circle is cut %s, and stays on its circle', (_, plane, flagged, vertices) => {
  const source = makeProfile(
    [
      [-50, 0, 0],
      [0, 0, 50],
      [50, 0, 0],
    ],
    [],
    [],
    [[0, 1, 2]],
  );
  source.getArcs()[0]._groupID = 2;
  const { geometry, flags } = splitProfileByPlane(source, plane, true);
  expect(flags[2]).toEqual(flagged);
  expect(geometry.getVertexAmount()).toBe(vertices);
  expect(geometry.getArcs().every(({ _groupID }) => _groupID === 2)).toBe(true);
  const drawn = geometry.getPositions();
  for (let at = 0; at < drawn.length; at += 3) {
    expect(Math.hypot(drawn[at], drawn[at + 2])).toBeCloseTo(50, 2);
    // A piece that went the wrong way round would still be on the circle, but at negative z.
    expect(drawn[at + 2]).toBeGreaterThan(-1e-3);
  }
});

// The plane at 20.05 is within 0.1 of vertex 1, which is reused; at 30 a new vertex 4 is made.
test.each([
  [
    'at a vertex that is near',
    20.05,
    [
      [0, 1],
      [1, 2, 3],
    ],
  ],
  [
    'between its vertices',
    30,
    [
      [0, 1, 4],
      [4, 2, 3],
    ],
  ],
])('a spline is cut %s', (_, x, pieces) => {
  const source = makeProfile(
    [
      [0, 0, 0],
      [20, 0, 10],
      [40, 0, 0],
      [60, 0, 10],
    ],
    [],
    [[0, 1, 2, 3]],
  );
  const { geometry, flags } = splitProfileByPlane(source, planeAt(x), true);
  expect(geometry.getSplines().map(({ vertexIds }) => vertexIds)).toEqual(pieces);
  expect(flags[1]).toEqual([false, true]);
});
