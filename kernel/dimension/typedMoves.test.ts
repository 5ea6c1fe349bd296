import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeBox } from '../../tests/kernel/meshes';
import { measureAngle } from './measureAngle';
import { findAngleMoves, findLengthMoves, findStretch, type MoveMode, moveVertices } from './typedMoves';

const at = (...point: number[]) => new Vector3().fromArray(point);
const UP = at(0, 1, 0);
const corner = at(-50, 100, -50);
const [right, front] = [at(50, 100, -50), at(-50, 100, 50)];

test.each<[MoveMode, number[], number[]]>([
  ['start', [-30, 0, 0], [0, 0, 0]],
  ['end', [0, 0, 0], [30, 0, 0]],
  ['both', [-15, 0, 0], [15, 0, 0]],
])('a typed length moves the ends: %s', (mode, first, last) => {
  const moves = findLengthMoves(at(0, 0, 0), at(100, 0, 0), 130, mode);
  expect(moves.map((way) => way.distanceTo(at(...(way === moves[0] ? first : last))))).toEqual([0, 0]);
  expect(findLengthMoves(corner, corner, 30, mode).every((way) => way.length() === 0)).toBe(true);
});

test.each([
  ['inner', [right, corner, front], 90],
  ['outer', [front, corner, right], 270],
  ['in no axis plane', [at(50, 0, 50), at(-50, 0, -50), at(50, 100, -50)], 60],
])('an angle takes the typed value, and its own changes nothing: %s', (_, points, degrees) => {
  const [first, middle, last] = points;
  const measure = (moves: readonly Vector3[]) =>
    (measureAngle(first.clone().add(moves[0]), middle, last.clone().add(moves[1])).angle * 180) / Math.PI;
  expect(measure([at(0, 0, 0), at(0, 0, 0)])).toBeCloseTo(degrees);
  for (const mode of ['start', 'end', 'both'] as const) {
    expect(Math.max(...findAngleMoves(points, degrees, mode, UP).map((way) => way.length()))).toBeLessThan(1e-9);
    expect(measure(findAngleMoves(points, 45, mode, UP))).toBeCloseTo(45);
  }
});

test('the last arm of a right angle turns towards the first, and a straight one bends in the plane of the drawing', () => {
  const [, way] = findAngleMoves([right, corner, front], 45, 'end', UP);
  expect(
    front
      .clone()
      .add(way)
      .distanceTo(at(20.71, 100, 20.71)),
  ).toBeLessThan(0.01);
  const [, bent] = findAngleMoves([at(-10, 0, 0), at(0, 0, 0), at(10, 0, 0)], 90, 'end', UP);
  const end = at(10, 0, 0).add(bent);
  expect([end.length(), end.y, Math.abs(end.z)]).toEqual([expect.closeTo(10), expect.closeTo(0), expect.closeTo(10)]);
});

test('a stretch keeps the end that stays, and is none for a length of 0', () => {
  const [first, last] = [at(-50, 0, 0), at(50, 0, 0)];
  const stretch = findStretch(first, last, 130, 'end');
  expect(first.clone().applyMatrix4(stretch).distanceTo(first)).toBeLessThan(1e-9);
  expect(
    at(50, 7, 9)
      .applyMatrix4(stretch)
      .distanceTo(at(80, 7, 9)),
  ).toBeLessThan(1e-9);
  expect(
    at(1, 2, 3)
      .applyMatrix4(findStretch(first, last, 0, 'both'))
      .distanceTo(at(1, 2, 3)),
  ).toBe(0);
});

test('a moved corner takes its faces along, what is drawn of them and their normals', async () => {
  const box = await makeBox(10);
  box.scale.setScalar(2);
  box.updateMatrix();
  moveVertices(box, [{ vertexId: 7, way: at(0, 20, 0) }]);
  const { geometry } = box;
  expect(geometry.getVertices().slice(21, 24)).toEqual(Float64Array.of(10, 20, 10));
  expect(Math.max(...geometry.getPositions())).toBe(20);
  expect(geometry.boundingBox?.max.y).toBe(20);
  expect(Array.from(geometry.getNormals()).every(Number.isFinite)).toBe(true);
});
