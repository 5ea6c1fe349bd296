/*
 * Checks the loft builder on small shapes whose volume, topology or vertex positions can be worked
 * out by hand. The helpers draw outlines as curves, `build` fills in default settings, and `loft`
 * adds what `checkSolid` finds out about the mesh. Many cases draw the same shape from another
 * start or in the other direction, because the result must not depend on that.
 */
import { Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import type { LoftCurve, LoftPoint, ParametricLoftSettings } from '../../kernel/base/loftRecords';
import { checkSolid } from '../../kernel/base/solidCheck';
import { buildLoft } from './surface';

type Point = readonly [x: number, y: number, z: number];

const curve = (type: LoftCurve['type'], ...points: Point[]): LoftCurve => ({
  name: type,
  objectUUID: '',
  regionId: 0,
  vertices: points.map(([x, y, z]): LoftPoint => ({ x, y, z })),
  type,
});

/** Two half circles about the y axis, begun anywhere. */
function circle(radius: number, y: number, start = 0): LoftCurve[] {
  // `start` turns the points along the circle, so the outline begins elsewhere while its shape
  // stays.
  const at = (degrees: number): Point => {
    const angle = ((degrees + start) * Math.PI) / 180;
    return [radius * Math.cos(angle), y, radius * Math.sin(angle)];
  };
  return [curve('arc', at(0), at(90), at(180)), curve('arc', at(180), at(270), at(360))];
}

function rectangle(width: number, depth: number, y: number, start = 0): LoftCurve[] {
  const [x, z] = [width / 2, depth / 2];
  const corners: Point[] = [
    [x, y, z],
    [-x, y, z],
    [-x, y, -z],
    [x, y, -z],
  ];
  // Begins at corner `start` and wraps round: with 3 the first side runs from the fourth corner to
  // the first.
  return corners.map((_, at) => curve('line', corners[(at + start) % 4], corners[(at + start + 1) % 4]));
}

/**
 * The order of the curves and the points within each must both flip, or the curves would no longer
 * join end to start.
 */
const reversed = (outline: LoftCurve[]) =>
  outline.toReversed().map((part) => ({ ...part, vertices: part.vertices.toReversed() }));

type Settings = Partial<ParametricLoftSettings> & { smooth?: boolean };

function build(outlines: LoftCurve[][], { smooth = true, ...settings }: Settings = {}) {
  const profiles = outlines.map((curves) => ({ curves, smooth }));
  return buildLoft({
    profiles,
    rails: [],
    maxh: 5,
    quad_dominated: 1,
    fillFirst: true,
    fillLast: true,
    isLoftClosed: false,
    ...settings,
  } as ParametricLoftSettings);
}

/**
 * The mesh arrays are renamed because `checkSolid` brings its own `vertices` and `faces`, which
 * are counts.
 */
function loft(outlines: LoftCurve[][], settings?: Settings) {
  const { vertices, faces } = build(outlines, settings);
  return { points: vertices, faceIds: faces, ...checkSolid(vertices, faces) };
}

/** Those whose distance from something is nothing. */
function countVertices(
  { points }: { points: Float32Array },
  away: (x: number, y: number, z: number) => number | false,
) {
  let count = 0;
  for (let at = 0; at < points.length; at += 3) {
    const distance = away(points[at], points[at + 1], points[at + 2]);
    // `false` leaves a vertex out; without the test it would count as a distance of 0.
    if (distance !== false && Math.abs(distance) < 1e-3) count++;
  }
  return count;
}

describe('closed outlines give a closed solid that faces outward, however they were drawn', () => {
  test.each([
    ['a cone', 513_127, (start: number) => [circle(50, 0), circle(30, 100, start)]],
    ['a waist', 366_519, (start: number) => [circle(50, 0), circle(25, 50, start), circle(50, 100)]],
    ['a vase', 557_533, (start: number) => [circle(30, 0), circle(50, 40, start), circle(20, 100), circle(30, 130)]],
    ['a square to a circle', 895_238, (start: number) => [rectangle(100, 100, 0), circle(50, 100, start)]],
  ])('%s', (_, volume, outlines) => {
    for (const start of [0, 37]) {
      const [first, second, ...rest] = outlines(start);
      for (const drawn of [
        [first, second, ...rest],
        [reversed(first), second, ...rest],
        [first, reversed(second), ...rest],
      ]) {
        const result = loft(drawn);
        expect(result).toMatchObject({ closed: true, outward: true });
        // The cone holds pi * 100 / 3 * (50² + 50 * 30 + 30²), about 513,127. The waist has the
        // radius 25 + 25u² for u from -1 to 1, which gives 366,519. One percent allows for flat
        // faces.
        expect(Math.abs(result.volume / volume - 1)).toBeLessThan(0.01);
      }
    }
  });

  test('with sharp corners, corner goes to corner', () => {
    for (const start of [0, 1, 2, 3]) {
      const result = loft([rectangle(100, 100, 0), rectangle(100, 20, 100, start)], { smooth: false });
      expect(result.closed).toBe(true);
      // The width stays 100 while the depth shrinks evenly from 100 to 20, so the mean section is
      // 100 * 60 and the volume 600,000. A twisted match would miss it.
      expect(result.volume).toBeCloseTo(600_000, 0);
    }
    const smooth = loft([rectangle(100, 100, 0), circle(50, 100, 20)]);
    // The four corners of the square must be vertices even when the outlines are smooth.
    expect(countVertices(smooth, (x, y, z) => Math.hypot(Math.abs(x) - 50, y, Math.abs(z) - 50))).toBe(4);
  });

  test('a loop of circles has no ends and no twist', () => {
    const stand = (turn: number) =>
      circle(10, 0, turn * 50).map((part) => ({
        ...part,
        vertices: part.vertices.map(({ x, z }) => {
          // Stands the circle upright, 50 away from the y axis, and turns it by an eighth of a
          // round per step.
          const point = new Vector3(x + 50, z, 0).applyAxisAngle(new Vector3(0, 1, 0), (turn * Math.PI) / 4);
          return { x: point.x, y: point.y, z: point.z };
        }),
      }));
    const ring = loft(
      [0, 1, 2, 3, 4, 5, 6, 7].map((turn) => (turn % 3 === 0 ? reversed(stand(turn)) : stand(turn))),
      { isLoftClosed: true, fillFirst: false, fillLast: false, maxh: 2 },
    );
    expect(ring).toMatchObject({ closed: true, outward: true });
    // A torus has the Euler number 0, where a closed surface without a hole has 2.
    expect(ring.vertices - ring.edges + ring.faces).toBe(0);
    // A torus holds 2 * pi² * R * r², here with R = 50 and r² = 100.
    expect(Math.abs(ring.volume / (2 * Math.PI ** 2 * 50 * 100) - 1)).toBeLessThan(0.02);
  });
});

test('a column follows the rail, and far from it the surface stays', () => {
  const rail = [curve('arc', [30, 0, 0], [50, 50, 0], [30, 100, 0])];
  const contact = (point: number) => [{ profile: [0, 0] as [number, number], rail: [0, point] as [number, number] }];
  const result = loft([circle(30, 0), circle(30, 100)], { rails: [{ curves: rail, map: [contact(0), contact(2)] }] });
  expect(result).toMatchObject({ closed: true, outward: true });
  // The arc through (30, 0), (50, 50) and (30, 100) has its centre at (-22.5, 50) and the radius
  // 72.5.
  const column = countVertices(result, (x, y, z) => x > 0 && Math.hypot(x + 22.5, y - 50, z) - 72.5);
  const opposite = countVertices(result, (x, _, z) => x < 0 && Math.hypot(x + 30, z));
  expect(column).toBeGreaterThan(20);
  // Each ring has one vertex on the rail and one on the straight line opposite.
  expect(opposite).toBe(column);
  // The plain cylinder holds pi * 30² * 100; the rail bulges outward and can only add to it.
  expect(result.volume).toBeGreaterThan(Math.PI * 90_000);
});

test('finer settings give more faces within a limit, and triangles when asked', () => {
  const outlines = [circle(50, 0), circle(50, 100)];
  const [coarse, fine, finest] = [10, 1, 0.1].map((maxh) => build(outlines, { maxh }).faces.length / 4);
  expect(coarse).toBeLessThan(fine);
  expect(fine).toBeLessThan(finest);
  // The limit of 500,000 holds for the walls; the triangles of the caps come on top.
  expect(finest).toBeLessThan(510_000);
  const { faceIds, closed } = loft(outlines, { quad_dominated: 0 });
  expect(closed).toBe(true);
  expect(faceIds.every((id, at) => at % 4 < 3 || id === -1)).toBe(true);
});

test('a spline may have thousands of points, as one made of a traced outline has', () => {
  const traced = (y: number) => {
    const points = Array.from({ length: 2000 }, (_, at): Point => {
      const angle = (at * Math.PI) / 1000;
      return [50 * Math.cos(angle), y, 50 * Math.sin(angle)];
    });
    // Repeating the first point closes the spline.
    return [curve('spline', ...points, points[0])];
  };
  expect(loft([traced(0), circle(30, 100)])).toMatchObject({ closed: true, outward: true });
});

test('two open outlines give one open sheet', () => {
  const spline = (z: number, bend: number) => [curve('spline', [0, 0, z], [20, bend, z], [50, 0, z], [80, 5, z])];
  const sheet = loft([spline(0, 10), reversed(spline(60, -8))], { fillFirst: false, fillLast: false });
  expect(sheet.closed).toBe(false);
  // A sheet with a single border and no hole has the Euler number 1.
  expect(sheet.vertices - sheet.edges + sheet.faces).toBe(1);
});

test('an outline that crosses itself gets its walls and no cap', () => {
  const bow = (y: number) => {
    const points: Point[] = [
      [-40, y, -40],
      [40, y, 40],
      [40, y, -40],
      [-40, y, 40],
    ];
    return points.map((point, at) => curve('line', point, points[(at + 1) % 4]));
  };
  const result = loft([bow(0), bow(50)]);
  // Caps consist of triangles, marked by -1 as the fourth id, so its absence shows that there are
  // only wall quads.
  expect(result.faceIds.every((id) => id >= 0)).toBe(true);
});

test.each([
  ['one outline', [circle(50, 0)]],
  ['an open outline among closed ones', [circle(50, 0), [curve('line', [0, 50, 0], [10, 50, 0])]]],
  ['an outline without length', [circle(50, 0), [curve('line', [0, 50, 0], [0, 50, 0])]]],
  ['two outlines in one place', [circle(50, 0), circle(50, 0)]],
])('%s cannot be lofted', (_, outlines) => {
  expect(() => loft(outlines)).toThrow();
});
