/*
 * Remeshes solids from three.js and small surfaces made by hand, and judges the results by their
 * geometry, not by exact vertices. `run` turns a geometry into the input arrays, remeshes it and
 * measures the volume before and after. `listSides` then gives the side lengths from which the
 * tests work out how even the triangles are. The last two tests call `remesh` and the text
 * functions directly.
 */
import { BoxGeometry, type BufferGeometry, CylinderGeometry, SphereGeometry, TorusGeometry } from 'three';
import { expect, test } from 'vitest';
import { measure, trianglesOf } from '../../tests/kernel/solids';
import { readOff, writeOff } from './offText';
import { remesh } from './remesh';

const cube = new BoxGeometry(100, 100, 100);

function run(
  geometry: BufferGeometry,
  { isSelected = (_triangle: number): boolean => true, slotOf = (_triangle: number): number => 0, length = 10 } = {},
) {
  const { positions, triangles } = trianglesOf(geometry);
  const selected = Int32Array.from({ length: triangles.length / 3 }, (_, triangle) => Number(isSelected(triangle)));
  const material = selected.map((_, triangle) => slotOf(triangle));
  const input = { vertices: positions, faces: Int32Array.from(triangles), selected, material };
  // `remesh` cuts the 100 rounds down to 12, and may stop from the fifth on when few edges change.
  const result = remesh(input, length, 100);
  const solid = measure({ positions: result.vertices, triangles: Uint32Array.from(result.faces) });
  return { ...result, ...solid, volumeBefore: measure({ positions, triangles }).volume };
}

/** Per triangle the lengths of its sides. */
function listSides({ vertices, faces }: { vertices: Float64Array; faces: Int32Array }): number[][] {
  const distance = (a: number, b: number) =>
    Math.hypot(...[0, 1, 2].map((axis) => vertices[a * 3 + axis] - vertices[b * 3 + axis]));
  return Array.from({ length: faces.length / 3 }, (_, triangle) => {
    const [a, b, c] = faces.subarray(triangle * 3, triangle * 3 + 3);
    return [distance(a, b), distance(b, c), distance(c, a)];
  });
}

/**
 * The smallest angle lies opposite the shortest side, here by the law of cosines: sides 3, 4, 5
 * give acos(0.8), about 37 degrees. Sorting a copy leaves the caller's list alone.
 */
function smallestAngle(sides: readonly number[]): number {
  const [a, b, c] = [...sides].sort((one, other) => one - other);
  return (Math.acos((b * b + c * c - a * a) / (2 * b * c)) * 180) / Math.PI;
}

const share = <Item>(items: readonly Item[], isGood: (item: Item) => boolean) =>
  items.filter(isGood).length / items.length;

test.each<[string, BufferGeometry, number]>([
  ['cube', cube, 0.0001],
  ['cylinder', new CylinderGeometry(50, 50, 100, 32), 0.01],
  ['sphere', new SphereGeometry(50, 32, 16), 0.02],
])('a %s gets even triangles and keeps its form', (_, geometry, tolerance) => {
  const result = run(geometry);
  const sides = listSides(result);
  expect(result.closed).toBe(true);
  expect(Math.abs(result.volume / result.volumeBefore - 1)).toBeLessThan(tolerance);
  // Wider than the remesher's own limits, which for length 10 split above 13.3 and collapse below
  // 8, as some edges can't be changed.
  expect(share(sides.flat(), (length) => length > 5 && length < 15)).toBeGreaterThan(0.98);
  expect(share(sides, (triangle) => smallestAngle(triangle) >= 25)).toBeGreaterThan(0.98);
});

test.each<[string, BufferGeometry]>([
  ['ball', new SphereGeometry(50, 32, 16)],
  ['ring', new TorusGeometry(50, 20, 16, 48)],
])('a %s stays one, however long the edges are to be', (_, geometry) => {
  // The ball is only 100 wide, so `remesh` may have to try again with 70, 35 and 17.5 when too
  // much area is lost.
  const { closed, volume, volumeBefore } = run(geometry, { length: 140 });
  expect([closed, volume > volumeBefore / 4]).toEqual([true, true]);
});

test('only selected triangles are divided, their neighbours meet them, and slots stay', () => {
  const { closed, volume, material } = run(cube, {
    isSelected: (triangle) => triangle < 2,
    slotOf: (triangle) => triangle >> 1,
  });
  expect([closed, volume]).toEqual([true, expect.closeTo(1e6, 3)]);
  // Each side of the cube has its own slot. An even triangle with sides of 10 covers about 43, so
  // the selected side's 10,000 make room for some 230.
  expect(material.filter((slot) => slot === 0).length).toBeGreaterThan(150);
  // The side opposite has no new vertex.
  expect(material.filter((slot) => slot === 1).length).toBe(2);
});

test('a fin on an edge stays still; broken input is an error', () => {
  const fins = {
    vertices: Float64Array.of(0, 0, 0, 0, 0, 90, 90, 0, 0, 0, 90, 0, -90, -90, 0),
    faces: Int32Array.of(0, 1, 2, 0, 1, 3, 0, 1, 4, 2, 2, 1),
    selected: new Int32Array(4).fill(1),
    material: new Int32Array(4),
  };
  const { vertices, faces } = remesh(fins, 10, 100);
  expect(vertices.every(Number.isFinite)).toBe(true);
  // Three triangles share the edge from vertex 0 to 1, so it is frozen at length 90 and counted
  // once for each; the other edges of 90 are split.
  expect(
    listSides({ vertices, faces })
      .flat()
      .filter((length) => length === 90),
  ).toHaveLength(3);
  expect(() => remesh(fins, 0, 100)).toThrow(/length 0/);
  expect(() => remesh({ ...fins, faces: fins.faces.map((vertex) => vertex + 1) }, 10, 100)).toThrow(/vertex 5/);
});

test('the surface survives its way as text', () => {
  const surface = { vertices: Float64Array.of(0.1, -2e-7, 3, 1e21, 5, 6, 7, 8, 9), faces: Int32Array.of(0, 1, 2) };
  expect(readOff(writeOff(surface))).toEqual(surface);
  // The header promises nine coordinates but three follow, so reading the fourth throws.
  expect(() => readOff('OFF\n3 1 0\n\n1 2 3\n')).toThrow(/ends/);
});
