/*
 * Checks how lines are followed, grouped, welded, divided and simplified in sketches, and how
 * borders are found on meshes. The first group works on small profiles, the second on open or flat
 * meshes, and the last on the edge structure that is built from selected polygons or edges. Many
 * of the functions under test write into lists or objects that the caller passes in, so the tests
 * create these empty and inspect them afterwards.
 */
import { Matrix4, Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { makeBox, makeCellCube, makeGeometry } from '../../tests/kernel/meshes';
import { makeProfile, type Point, ring, square } from '../../tests/kernel/profiles';
import type { Geometry } from '../geometry/contracts';
import { endsOfEdge, isOpenEdge } from '../geometry/meshElements';
import { Profile } from '../geometry/profile';
import { createRegionParameters } from '../gizmos/regionParameters';
import { checkPointsOrientation } from '../mesh/orientation';
import {
  checkEdgeToFaceOrientation,
  cleanEdgePath,
  createPathOutOfTwoEdges,
  findMeshEdgePath,
  findNonManifoldEdgePaths,
  sortMultiplePathEdges,
} from './borders/meshBorders';
import { sortCoplanarPaths } from './coplanarPaths';
import { checkEdgeGraphClassification, findEdgePath } from './edgePaths';
import { createEdgeStructureFromSelection, type EdgeReference } from './edgeStructure';
import { addEdgesFromBufferArray, cutEdges } from './editing/edgeEditing';
import { ramerDouglasPeucker, simplifyPath } from './pathSimplifying';
import { findPrimitivePath, type PrimitiveKind } from './primitivePaths';

const UP = new Vector3(0, 1, 0);
const TOP = 3;
/**
 * Neighbouring points differ in both x and z: (0, 0, 0), (10, 0, 10), (20, 0, 0) and so on.
 */
const zigzag = (count: number) => Array.from({ length: count }, (_, at): Point => [at * 10, 0, (at % 2) * 10]);
/**
 * Finds an edge only in the direction in which its ends are stored; for the opposite order the
 * answer is -1.
 */
const edgeBetween = (geometry: Geometry, a: number, b: number) =>
  Array.from({ length: geometry.getEdgeAmount() }, (_, edge) => endsOfEdge(geometry, edge).join()).indexOf(`${a},${b}`);

describe('paths of a sketch', () => {
  // Edge, arc, edge up to a T at vertex 4; one leg of the T ends at the inner vertex of a spline.
  const sketch = makeProfile(
    zigzag(9),
    [
      [0, 1],
      [4, 3],
      [4, 5],
      [4, 7],
    ],
    [[6, 7, 8]],
    [[3, 2, 1]],
  );
  // Expected are the ids of edges, splines and arcs, in this order. Edge 3 stays alone: vertex 4
  // is shared by three edges, and vertex 7 is no end of the spline.
  test.each<[PrimitiveKind, number, number[][]]>([
    ['edge', 0, [[0, 1], [], [0]]],
    ['arc', 0, [[1, 0], [], [0]]],
    ['edge', 1, [[1, 0], [], [0]]],
    ['edge', 3, [[3], [], []]],
    ['spline', 0, [[], [0], []]],
  ])('the chain through %s %i', (kind, id, expected) => {
    const [edges, splines, arcs]: number[][] = [[], [], []];
    findPrimitivePath(sketch, id, kind, edges, splines, arcs);
    expect([edges, splines, arcs]).toEqual(expected);
  });

  // The path holds edge ids in the order of the chain, so going from 5 to 1 gives the same list as
  // going from 1 to 5.
  test.each([
    [1, 5, [1, 2, 3, 4, 5]],
    [0, 4, [0, 1, 2, 3, 4]],
    [5, 1, [1, 2, 3, 4, 5]],
    [2, 3, [2, 3]],
  ])('on an open chain the way from edge %i to %i is the one that arrives', (start, end, path) => {
    expect(findEdgePath(makeProfile(zigzag(8), ring(8).slice(0, -1)), start, end)).toEqual(path);
  });

  test('a loop with a tail: paths end at the junction, and only the loop is a cycle', () => {
    // Edge 4 is the tail from vertex 1 to vertex 4. Edge 5 joins vertex 2 to itself and must
    // neither form a path nor turn that vertex into a junction.
    const lasso = makeProfile([...square(10), [20, 0, 0]], [...ring(4), [1, 4], [2, 2]]);
    expect(findNonManifoldEdgePaths(lasso)).toEqual([
      [1, 2, 3, 0, 1],
      [1, 4],
    ]);
    expect([0, 3, 4].map((edge) => checkEdgeGraphClassification(lasso, edge))).toEqual([true, true, false]);
  });

  test('paths are grouped by their planes', () => {
    // Three corners of a square and one point away from it, so that this loop is the group that
    // isn't coplanar.
    const bent: Point[] = [...square(10, 0, 30).slice(1), [0, 40, 0]];
    const profile = makeProfile([...square(10), ...square(10, 0, 10), ...square(10, 20), ...bent], []);
    const paths = [0, 4, 8, 12].map((first) => ({ ids: [0, 1, 2, 3].map((at) => first + at), closed: true }));
    const groups = sortCoplanarPaths([...paths, { ids: [0, 4], closed: false }], profile);
    expect(groups.map(({ paths, isCoplanar }) => [paths.length, isCoplanar])).toEqual([
      [2, true],
      [1, true],
      [1, false],
      [1, true],
    ]);
    // Two points leave the plane free to turn about their line, so this pins down the normal that
    // is chosen for them.
    expect(groups[3].plane._normal.toArray()).toEqual([1, 0, 0]);
  });

  test('segments are welded in once, and long edges are divided', async () => {
    const profile = makeProfile(square(10), [[0, 1]]);
    // The first segment repeats edge 0 backwards and the last has no length. Only the one from
    // (10, 0, 0) to (10, 0, 2) adds an edge, with one new vertex.
    await addEdgesFromBufferArray(profile, [10, 0, 0, 0, 0, 0, 10, 0, 0, 10, 0, 2, 10, 0, 2, 10, 0, 2]);
    expect([profile.getVertexAmount(), profile.getEdgeAmount()]).toEqual([5, 2]);
    // With 0 nothing is divided.
    cutEdges(profile, new Matrix4(), 0);
    expect(profile.getEdgeAmount()).toBe(2);
    cutEdges(profile, new Matrix4(), 2);
    // The edge of length 10 becomes five pieces that end at 2, 4, 6, 8 and 10; the last 10 belongs
    // to the edge of length 2, which stays whole.
    expect(profile.getEdges().map(({ b }) => profile.getVertices()[b].x)).toEqual([2, 4, 6, 8, 10, 10]);
    // Where rounding leaves the sides unequal in their last digits.
    const moved = makeProfile(square(50), ring(4));
    cutEdges(moved, new Matrix4().makeTranslation(35.07, 0, 0), 2);
    // Five pieces for each of the four sides.
    expect(moved.getEdgeAmount()).toBe(20);
  });

  test('simplifying keeps the corners, wherever a closed outline begins', () => {
    // Seen from the chord between the ends, the point at x = 10 is farthest off and is kept. The
    // bump of 0.05 at x = 5 is within the tolerance, and x = 15 lies on the line from 10 to 20.
    const line = [0, 0.05, 0, 3, 6].map((z, at) => new Vector3(at * 5, 0, z));
    expect(ramerDouglasPeucker(line, 0.1).map(({ x }) => x)).toEqual([0, 10, 20]);
    // The list starts halfway along a side, at (50, 0), which has to go although it comes first.
    // The point (50, 101) bulges by only 1, less than the tolerance of 2.
    const outline = [50, 0, 100, 0, 100, 100, 50, 101, 0, 100, 0, 0];
    const path = [0, 2, 4, 6, 8, 10].map((at) => ({ X: outline[at], Y: outline[at + 1] }));
    expect(simplifyPath(path, 2)).toEqual([path[1], path[2], path[4], path[5]]);
  });
});

describe('borders of a mesh', () => {
  test('the rim of an open box', async () => {
    const box = await makeCellCube(1, (side) => side === TOP);
    box.computeVertexEdgeRings();
    const [path, ...others] = findNonManifoldEdgePaths(box);
    // Four edges make five vertex ids, as a closed path repeats its first vertex at the end.
    expect([path.length, path[0] === path[4], others]).toEqual([5, true, []]);
    const open = [...Array(12).keys()].filter((edge) => isOpenEdge(box, edge));
    const rim = findMeshEdgePath(box, open[0]);
    // The path may start anywhere and run either way, so only its members are compared.
    expect([...rim].sort()).toEqual([...open].sort());
    // Edges two places apart on a rim of four are opposite sides and share no vertex, which shows
    // that the path is in order.
    expect(endsOfEdge(box, rim[0]).some((end) => endsOfEdge(box, rim[2]).includes(end))).toBe(false);
    expect(createPathOutOfTwoEdges(box, [rim[0], rim[1]])).toMatchObject([{ length: 3 }]);
    expect(createPathOutOfTwoEdges(box, [rim[0], edgeBetween(box, 0, 3)])).toBe(false);
  });

  test('two edges that are shifted along each other are joined without a crossing', async () => {
    // Joining 1 to 3 and 4 to 0 would make the connections cross at (15, 0, 5), hence the expected
    // order 0, 1, 4, 3.
    const vertices = [0, 0, 0, 10, 0, 0, 0, 0, -5, 20, 0, 10, 30, 0, 10, 20, 0, 15];
    const apart = await makeGeometry(vertices, [0, 1, 2, -1, 3, 5, 4, -1]);
    expect(createPathOutOfTwoEdges(apart, [edgeBetween(apart, 0, 1), edgeBetween(apart, 3, 4)])).toEqual([
      [0, 1, 4, 3],
    ]);
    // The first face doesn't contain the edge. The second runs 3, 5, 4 and back to 3, so it passes
    // the edge from 3 to 4 backwards.
    expect([0, 1].map((face) => checkEdgeToFaceOrientation(apart, edgeBetween(apart, 3, 4), face))).toEqual([
      undefined,
      false,
    ]);
  });

  test('the outline of a polygon has no diagonal, and can be turned by a normal', async () => {
    const flat = await makeGeometry(square(10).flat(), [0, 2, 1, -1, 0, 3, 2, -1], [0, 0, 0, 0]);
    const [loop] = cleanEdgePath(flat, 0);
    // The two triangles share the diagonal between 0 and 2, which drops out; the other edges keep
    // the direction in which their triangle runs.
    expect(loop.map(({ _v0, _v1 }) => `${_v0}${_v1}`).sort()).toEqual(['03', '10', '21', '32']);
    const points: Vector3[][] = [];
    const [turned] = sortMultiplePathEdges(flat, new Map(loop.entries()), points, null, UP);
    expect(checkPointsOrientation(points[0], UP)).toBe(false);
    // Each edge ends where the next one starts, and the last leads back to the first.
    expect(turned.every(({ _v1 }, at) => _v1 === turned[(at + 1) % 4]._v0)).toBe(true);
  });
});

describe('the edge structure of a region', () => {
  test('two sides of a cube give their outline, in the scene', async () => {
    const cube = await makeBox(100);
    // The shift of 5 must show up in the result, where the height of 100 becomes 105.
    cube.matrix.makeTranslation(0, 5, 0);
    const region = { ...createRegionParameters(), _mesh: cube, _selectedPolygonIds: [TOP, 0] };
    const paths: number[][] = [];
    const reference: EdgeReference = { _edgeId: edgeBetween(cube.geometry, 3, 7) };
    const structure = createEdgeStructureFromSelection(cube, region, paths, UP, reference);
    if (!structure) throw new Error('No structure');
    const [vertices, edges] = [structure.geometry.getVertices(), structure.geometry.getEdges()];
    // Two squares with a common side leave 4 + 4 - 2 = 6 edges, and the closed path repeats its
    // first vertex as a seventh id.
    expect([edges.length, paths[0].length, structure.nonManifoldEdgesFound]).toEqual([6, 7, true]);
    expect(vertices[edges[reference._newEdgeId ?? -1].b].toArray()).toEqual([100, 105, 100]);
    expect(createEdgeStructureFromSelection(cube, region, null, UP, null, 5)).toBe(false);
    const whole = createEdgeStructureFromSelection(cube, createRegionParameters(), null, UP, null, null, false, true);
    // Without a selection all 12 edges of the cube are taken, and none of them is an open border.
    expect(whole && [whole.geometry.getEdgeAmount(), whole.nonManifoldEdgesFound]).toEqual([12, false]);
  });

  test.each([1, -1])('the loop of a sketch runs clockwise about the normal (%i)', (sign) => {
    const sketch = new Profile(makeProfile([...square(10), [50, 0, 0]], [...ring(4), [1, 4]]));
    // The tail, edge 4, isn't selected and must stay out of the loop.
    const region = { ...createRegionParameters(), _mesh: sketch, _selectedEdgeIds: [0, 1, 2, 3] };
    const [paths, normal] = [[] as number[][], new Vector3(0, sign, 0)];
    const structure = createEdgeStructureFromSelection(sketch, region, paths, normal);
    // The first id is skipped because the closed path has it again at its end.
    const points = paths[0].slice(1).map((id) => (structure ? structure.geometry.getVertices()[id] : UP));
    expect([points.length, checkPointsOrientation(points, normal)]).toEqual([4, false]);
  });
});
