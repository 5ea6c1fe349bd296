/*
 * Checks how `ParametricLoft.init` turns sketches and solids into outlines: which ones become
 * splines, in which order they are listed and where they stand in the scene.
 */
import { expect, test } from 'vitest';
import { makeBox } from '../../../tests/kernel/meshes';
import { makeProfile, type Point, ring, rings, square } from '../../../tests/kernel/profiles';
import { Profile } from '../../geometry/profile';
import { ParametricLoft } from './parametricLoft';

/**
 * A circle of radius 50 in steps of 15 degrees. Its 24 edges are above the limit of
 * `TOO_MANY_CURVES`, while a square with 4 stays below.
 */
const round: Point[] = Array.from({ length: 24 }, (_, at) => [
  Math.cos((at * Math.PI) / 12) * 50,
  30,
  Math.sin((at * Math.PI) / 12) * 50,
]);

test('only outlines of too many lines become curves, the others keep their corners', () => {
  const loft = new ParametricLoft();
  const outlines = [square(40), round].map((points) => new Profile(makeProfile(points, ring(points.length))));
  loft.init(outlines, undefined, true);
  expect(loft.getSegments().map(({ curves }) => curves.map(({ type }) => type))).toEqual([
    ['line', 'line', 'line', 'line'],
    ['spline'],
  ]);
});

test('outlines that become curves keep their place between the others', () => {
  const at = (points: readonly Point[], height: number) => points.map(([x, , z]): Point => [x, height, z]);
  const stack = [at(round, 0), at(square(40), 30), at(round, 60)];
  const sketch = new Profile(makeProfile(stack.flat(), rings(...stack.map(({ length }) => length))));
  const loft = new ParametricLoft();
  // Calling `init` again on the same loft is fine, since it replaces the outlines and their order.
  const listHeights = (...options: [convert: boolean, keepsOrder?: boolean]) => {
    loft.init([sketch], undefined, ...options);
    return loft.getSegments().map(({ curves }) => curves[0].vertices[0].y);
  };
  expect(listHeights(true)).toEqual([0, 30, 60]);
  // As earlier lessons have them.
  expect(listHeights(true, false)).toEqual([30, 0, 60]);
});

test('outlines stand where their objects were moved to', async () => {
  const sketch = new Profile(makeProfile(square(40), ring(4)));
  const box = await makeBox(10);
  const top = 3;
  const noIds = { _selectedSplineIds: [], _selectedArcIds: [], _selectedPolygonIds: [], _selectedVertexIds: [] };
  for (const object of [sketch, box]) {
    object.position.set(0, 70, 0);
    // The loft reads `matrix` and not `position`, so the move has no effect until this call.
    object.updateMatrix();
  }
  const loft = new ParametricLoft();
  // The region belongs to the box, so the sketch counts in full. With no edges picked, the box
  // gives just the border of its one face.
  loft.init([sketch, box], { _mesh: box, _selectedEdgeIds: [], _selectedFaceIds: [top], ...noIds });
  const heights = loft.getSegments().map(({ curves }) => curves.map(({ vertices }) => vertices[0].y));
  // The square lies at height 0 of its own object and the face at 10, both raised by 70.
  expect(heights).toEqual([Array(4).fill(70), Array(4).fill(80)]);
});
