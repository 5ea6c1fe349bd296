import { CatmullRomCurve3 } from 'three';
import { expect, test } from 'vitest';
import { checkSolid } from '../base/solidCheck';
import { SpiralGeometry } from './spiralGeometry';

const guide = new CatmullRomCurve3(
  Array.from({ length: 101 }, (_, point) => SpiralGeometry.getPoint(point / 100, 40, 100, 0.5)),
);

test('two turns of eight corners are a closed tube that faces outward', () => {
  const { vertices, faces } = new SpiralGeometry(guide, 100, 40, 40, 5, 5, 8, 100, 0.5);
  const solid = checkSolid(
    vertices.flatMap((vertex) => vertex.toArray()),
    faces.flatMap(({ a, b, c }) => [a, b, c, -1]),
  );
  expect(solid).toMatchObject({ vertices: 808, faces: 1612, closed: true, outward: true });
  const octagon = 2 * Math.SQRT2 * 25;
  expect(solid.volume / (octagon * Math.hypot(4 * Math.PI * 40, 100))).toBeCloseTo(1, 1);
});

test('two corners give a ribbon that widens from the bottom to the top; 0 segments are 64', () => {
  const { vertices, faces } = new SpiralGeometry(guide, 0, 40, 20, 6, 2, 2, 100, 0.5);
  expect([vertices.length, faces.length]).toEqual([130, 128]);
  expect(vertices[0].distanceTo(vertices[1])).toBeCloseTo(4);
  expect(vertices[128].distanceTo(vertices[129])).toBeCloseTo(12);
  expect(vertices[0].clone().lerp(vertices[1], 0.5).x).toBeCloseTo(20);
});
