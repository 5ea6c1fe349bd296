/*
 * Checks the arc builders against small arcs that can be worked out by hand, then against
 * thousands of random half circles and straight lines. The builders return lists that their next
 * call refills, so a result is compared or copied before the same builder runs again. The last
 * test covers the separate circle computation of `Triangle`.
 */
import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { Triangle } from '../../mesh/circumcircle';
import {
  arcPointsFrom1Vertex,
  arcPointsFrom2Vertices,
  arcPointsFrom3Vertices,
  arcPointsFromCenterStartAndEndPoint,
  getArcAnglesFromVertices,
} from './arcPoints';

const at = (x: number, y: number, z = 0) => new Vector3(x, y, z);
const HALF_DIAGONAL = Math.round(Math.SQRT1_2 * 1e4) / 1e4;
const record = () => ({ _center: at(0, 0), _v0: at(0, 0), _v1: at(0, 0), _v2: at(0, 0), _flipped: false });
/**
 * Adding 0 turns -0 into 0, which `toEqual` tells apart.
 */
const flat = (points: readonly Vector3[]) => points.map(({ x, y }) => [x, y].map((n) => Math.round(n * 1e4) / 1e4 + 0));

test('an arc runs from start through middle to end, the short way or the long', () => {
  const arc = record();
  const out = { angle: 0 };
  const half = arcPointsFrom3Vertices(at(1, 0), at(0, 1), at(-1, 0), 4, arc, null, out);
  expect(flat(half)).toEqual([
    [1, 0],
    [HALF_DIAGONAL, HALF_DIAGONAL],
    [0, 1],
    [-HALF_DIAGONAL, HALF_DIAGONAL],
    [-1, 0],
  ]);
  // This is a full turn less the angle at the middle point, not the sweep: 360° - 90° = 270°,
  // though the arc itself spans 180°.
  expect(out.angle).toBeCloseTo(1.5 * Math.PI);
  expect(arc._flipped).toBe(false);
  // The angle at the middle is 45°, below 90°, so the arc takes the long way: 270° in three steps
  // of 90°.
  const long = arcPointsFrom3Vertices(at(1, 0), at(-1, 0), at(0, 1), 3, arc);
  expect(flat(long)).toEqual([
    [1, 0],
    [0, -1],
    [-1, 0],
    [0, 1],
  ]);
  expect(arc._flipped).toBe(true);
});

test('an arc between two vertices bulges as far as the third point', () => {
  const arc = record();
  const points = arcPointsFrom2Vertices(at(2, 0), at(-2, 0), at(0, 1), 4, arc);
  // Half the chord is 2 and the bulge 1, so the radius is (4 + 1) / 2 = 2.5 and the centre lies at
  // 1 - 2.5.
  expect(arc._center.y).toBeCloseTo(-1.5);
  expect(arc._center.distanceTo(points[1])).toBeCloseTo(2.5);
  expect(flat([points[0], points[2], points[4]])).toEqual([
    [-2, 0],
    [0, 1],
    [2, 0],
  ]);
  // A bulge of 3 gives the radius 13/6 and puts the centre at 3 - 13/6 = 5/6, on the bulge's side
  // of the chord, hence the long way.
  arcPointsFrom2Vertices(at(2, 0), at(-2, 0), at(0, 3), 4, arc);
  expect([arc._center.y, arc._flipped]).toEqual([expect.closeTo(5 / 6), true]);
});

test('arcs around a centre', () => {
  // The end gives only a direction; the radius 1 comes from the start.
  const around = arcPointsFrom1Vertex(at(0, 0), at(1, 0), at(0, 2), 2);
  expect(flat(around)).toEqual([
    [1, 0],
    [HALF_DIAGONAL, HALF_DIAGONAL],
    [0, 1],
  ]);
  const old = { _flipped: false, smoothness: 2 };
  const stored = arcPointsFromCenterStartAndEndPoint(at(0, 0), at(1, 0), at(0, 1), old);
  expect(flat(stored)).toEqual([
    [0, 1],
    [HALF_DIAGONAL, HALF_DIAGONAL],
    [1, 0],
  ]);
});

test('angles between the vertices of an arc', () => {
  const onCircle = (...degrees: number[]) =>
    degrees.map((degree) => at(Math.cos((degree * Math.PI) / 180), Math.sin((degree * Math.PI) / 180)));
  const toDegrees = (angles: number[]) => angles.map((angle) => Math.round((angle * 180) / Math.PI));
  const arc = { _center: at(0, 0), _flipped: false };
  expect(toDegrees(getArcAnglesFromVertices(arc, [0, 1, 2], onCircle(0, 30, 90)))).toEqual([0, 30, 60]);
  arc._flipped = true;
  // Flipped arcs count backwards: from 0° down to 250° is -110, and from there to 300° is 50 - 360
  // = -310.
  expect(toDegrees(getArcAnglesFromVertices(arc, [0, 1, 2], onCircle(0, 250, 300)))).toEqual([0, -110, -310]);
});

test('no number is lost on half circles and straight lines (seed 7)', () => {
  let seed = 7;
  const random = () => {
    seed = (seed * 16807) % 2147483647;
    return (seed / 2147483647 - 0.5) * 200;
  };
  for (let round = 0; round < 10_000; round++) {
    const [middle, arm, other] = [0, 1, 2].map(() => at(random(), random(), random()));
    // Perpendicular to the arm and equally long, so the three points span a half circle, where
    // rounding can push a cosine past 1 and `Math.acos` would give NaN.
    const across = arm.clone().cross(other).setLength(arm.length());
    const start = middle.clone().add(arm);
    const end = middle.clone().sub(arm);
    // Spreading copies each list; the fourth call would otherwise overwrite the first one's
    // result.
    const lists = [
      [...arcPointsFrom3Vertices(start, middle.clone().add(across), end, 5)],
      [...arcPointsFrom2Vertices(start, end, middle.clone().add(across), 5)],
      [...arcPointsFrom1Vertex(middle, start, end, 5)],
      [...arcPointsFrom3Vertices(start, middle, end, 5)],
    ];
    for (const points of lists) {
      expect(points.length).toBe(6);
      // One NaN or infinite coordinate spoils the sum. The `expect` runs only on failure, to print
      // the points.
      if (!points.every(({ x, y, z }) => Number.isFinite(x + y + z))) expect(points).toBe('finite');
    }
  }
});

test('the circle through three points, or around their box when they lie on one line', () => {
  const triangle = new Triangle();
  triangle.b.set(2, 0);
  triangle.c.set(0, 2);
  triangle.computeCircle();
  expect([triangle.center.x, triangle.center.y, triangle.radius]).toEqual([1, 1, Math.SQRT2]);
  // Now the points lie on one line, and the circle is centred on their box with half its diagonal
  // as radius.
  triangle.b.set(1, 1);
  triangle.c.set(2, 2);
  triangle.computeCircle();
  expect([triangle.center.x, triangle.center.y, triangle.radius]).toEqual([1, 1, Math.SQRT2]);
});
