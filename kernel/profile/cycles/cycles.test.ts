import { Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { makeCellCube, makeGeometry, solidOf } from '../../../tests/kernel/meshes';
import { makeGridProfile, makeProfile, type Point, ring, square } from '../../../tests/kernel/profiles';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import type { PathRecord } from '../coplanarPaths';
import { copyEdges } from '../edgeStructure';
import { triangulateProfileUsingPaths } from '../fill/profileFill';
import { findMinimalCyclesInProfile } from './faceWalk';
import { findMinimalCyclesInProfileSelectedEdges, findMinimalCyclesInProfileShortestPath } from './jointWalk';
import { findCoplanarPaths, generatePathOrders } from './projectedPaths';

const shapesOf = (paths: PathRecord[]) => paths.map(({ ids, closed }) => `${closed ? 'closed' : 'open'} ${ids.length}`);

async function makeWireCube(cells: number) {
  const cube = await makeCellCube(cells);
  const wire = copyEdges(cube, Array(cube.getEdgeAmount()).keys());
  wire.computeVertexRings();
  return wire;
}

describe.each([
  ['the face walk', findMinimalCyclesInProfile],
  ['the walk from joints', findMinimalCyclesInProfileShortestPath],
])('%s', (_, find) => {
  test.each([1, 3])('finds every cell of a wire cube with %i along an edge', async (cells) => {
    expect(shapesOf(await find(await makeWireCube(cells)))).toEqual(new Array(6 * cells * cells).fill('closed 4'));
  });

  test('finds the cells of a flat grid, also of a slanting one', async () => {
    const grid = makeGridProfile(4);
    for (const turn of [0, 0.7]) {
      for (const vertex of grid.getVertices()) vertex.applyAxisAngle(new Vector3(0, 0, 1), turn);
      const contour = find === findMinimalCyclesInProfile ? [] : ['closed 16'];
      expect(shapesOf(await find(grid)).sort()).toEqual([...contour, ...new Array(16).fill('closed 4')]);
    }
  });

  test('ends on nothing, on doubled edges and on edges without length', async () => {
    expect(await find(makeProfile([], []))).toEqual([]);
    const paths = await find(makeProfile(square(10), [...ring(4), [1, 0], [2, 2]]));
    expect(shapesOf(paths)).toEqual(['closed 4']);
  });
});

test('the faces that the face walk finds fill to a closed cube', async () => {
  const wire = await makeWireCube(1);
  const cube = triangulateProfileUsingPaths(wire, await findMinimalCyclesInProfile(wire));
  expect(solidOf(cube)).toMatchObject({ closed: true, faces: 6, volume: 1e6 });
});

test('a square with a tail, and a line apart', async () => {
  const line: Point[] = [30, 40, 50, 60].map((x) => [x, 0, x % 20]);
  const sketch = makeProfile([...square(10), [20, 0, -5], ...line], [...ring(4), [1, 4], [5, 6], [6, 7], [7, 8]]);
  expect(shapesOf(await findMinimalCyclesInProfile(sketch))).toEqual(['closed 4', 'open 2', 'open 4']);
  expect(shapesOf(await findMinimalCyclesInProfileShortestPath(sketch))).toEqual(['closed 4']);
  const picked = new Set([7, 6, 5, 4]);
  const plane = new IntersectionPlane(false);
  for (const paths of [
    findMinimalCyclesInProfileSelectedEdges(sketch, picked),
    findCoplanarPaths(sketch, plane, picked),
  ]) {
    expect((await paths).map(({ ids }) => ids.sort().join(''))).toEqual(['14', '5678']);
  }
});

test('outer contours are told from holes', async () => {
  const inner = square(4, 3).map(([x, y, z]) => [x, y, z + 3]);
  const mesh = await makeGeometry([...inner, ...square(10)].flat(), [0, 1, 2, 3]);
  expect(generatePathOrders(mesh, [4, 0, 1, 2, 3, 4, 4, 5, 6, 7], new Vector3(0, 1, 0))).toEqual([false, true]);
});
