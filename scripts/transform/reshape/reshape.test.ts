import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { createRegionParameters } from '../../../kernel/gizmos/regionParameters';
import { areaVectorOf } from '../../../kernel/profile/planes/planeFrames';
import { makeProfile, type Point, ring, square } from '../../../tests/kernel/profiles';
import { createTransforms, fitPaths, type ShapeMode } from './pathTransforms';
import { buildPathsProfile, planPath, splitIntoPaths } from './reshapePaths';

const DOWN = new Vector3(0, -1, 0);

function pickAll(points: Point[], edges: [number, number][], view: Vector3 | null = DOWN) {
  const geometry = makeProfile(points, edges);
  const region = { ...createRegionParameters(), _selectedEdgeIds: [...edges.keys()] };
  const paths = splitIntoPaths(buildPathsProfile(geometry, region, DOWN));
  for (const path of paths) planPath(path, geometry, view ?? undefined);
  return {
    paths,
    vertices: geometry.getVertices(),
    reshape: (mode: ShapeMode) => fitPaths(mode, geometry, paths, 4),
    hold: (mode: ShapeMode) => createTransforms(mode, geometry, paths, 4)[0],
  };
}

const chain = (count: number) => ring(count).slice(0, -1);
const row = (depths: number[]) => depths.map((z, at): Point => [at * 10, 0, z]);

test('paths are counted by kind, and an edge that points at the camera is in none', () => {
  const points: Point[] = [...square(10), ...square(10, 20), [40, 0, 0], [50, 0, 0], [60, 0, 0], [60, 9, 0]];
  const tee = [4, 6, 8].map((end): [number, number] => [5, end]);
  const { paths } = pickAll(points, [...ring(4), ...tee, [9, 10], [10, 11]]);
  expect(paths.map(({ name, indices }) => `${name} ${indices.length}`)).toEqual([
    'closedPath_0 4',
    'unresolvedPath_0 2',
    'unresolvedPath_1 2',
    'unresolvedPath_2 2',
    'openPath_0 2',
  ]);
});

test('a long rectangle keeps its four corners, also in a slanting plane', () => {
  const turn = (point: Point) => new Vector3(...point).applyAxisAngle(new Vector3(1, 0, 0), 0.6).toArray();
  const corners = square(100).map(([x, y, z]) => turn([x, y, z / 2]));
  const { reshape, hold, vertices } = pickAll(corners, ring(4), null);
  expect(reshape('rectangle')).toEqual([expect.closeTo(100), expect.closeTo(50)]);
  expect(hold('rectangle').transform(undefined, 20)).toEqual([expect.closeTo(100), 20]);
  expect(areaVectorOf(vertices).length() / 2).toBeCloseTo(2000);
});

test('an arc takes half the depth of its path, and a negative bulge goes to the other side', () => {
  const { reshape, hold, vertices } = pickAll(row([0, 8, 12, 8, 0]), chain(5));
  expect([reshape('arc'), vertices[2].z]).toEqual([[6], expect.closeTo(6)]);
  hold('arc').transform(-5);
  expect(vertices[2].z).toBeCloseTo(-5);
});

test('a spline smooths its path, keeps its ends and follows a control point', () => {
  const { reshape, hold, vertices, paths } = pickAll(row([0, 6, -6, 6, -6, 6, 0]), chain(7));
  reshape('spline');
  expect([vertices[0].length(), vertices[6].x]).toEqual([expect.closeTo(0), expect.closeTo(60)]);
  const spline = hold('spline');
  spline.points[0].position.z = 30;
  spline.transform();
  expect(vertices[paths[0].indices[0]].z).toBeCloseTo(30);
});

test.each<[ShapeMode, Point[], [number, number][]]>([
  ['line', [...row([0, 5]), [0, 0, 0]], chain(3)],
  ['arc', [...row([0, 5]), [0, 0, 0]], chain(3)],
  ['spline', new Array(3).fill([1, 0, 1]), chain(3)],
  ['rectangle', row([0, 0, 0, 0]), ring(4)],
  ['circle', new Array(3).fill([1, 0, 1]), ring(3)],
])('a %s without an answer leaves its path as it is', (mode, points, edges) => {
  const { reshape, hold, vertices } = pickAll(points, edges);
  reshape(mode);
  hold(mode).transform();
  expect(vertices.flatMap((vertex) => vertex.toArray())).toEqual(points.flat().map((value) => expect.closeTo(value)));
});
