/*
 * Checks the removal of edges and loops and the collapse of vertices on meshes small enough to
 * work out by hand. Ids are looked up by place or by their two ends, the functions under test
 * return plain arrays, and these are either compared directly or rebuilt into a geometry that
 * solidOf measures. Source meshes pass through ready first, which computes the vertex rings before
 * any edge is looked up.
 */
import { Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { makeCellCube, makeGeometry, solidOf } from '../../tests/kernel/meshes';
import type { Geometry } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { edgeIdsOfFace, endsOfEdge } from '../geometry/meshElements';
import { facesOfEdge } from '../region/elements';
import { crossAlongEdge, insertCrossings } from './crossings';
import {
  canEdgeBeRemoved,
  findRemovableLoop,
  findSecondEdge,
  removeEdgeFromMesh,
  removeLoopEdgesFromMesh,
  removeTwoEdgesFromMesh,
} from './edgeRemoval';
import { getEdgeIdFromAB, prepareEdgeLoopData, withoutRepeatedStep } from './edgeWalks';
import { buildGeometry, type MeshArrays } from './meshArrays';
import { collapseMeshVertices } from './vertexCollapse';

async function ready(made: Promise<Geometry>): Promise<Geometry> {
  const geometry = await made;
  geometry.computeVertexEdgeRings(true);
  return geometry;
}
const cellCube = (cells: number) => ready(makeCellCube(cells));
const rebuild = (arrays: MeshArrays, source: Geometry) => buildGeometry(arrays, source);
/**
 * Compares coordinates exactly, so it suits only places that the mesh holds without rounding;
 * NO_ID when there is none.
 */
const vertexAt = (geometry: Geometry, ...place: [number, number, number]) =>
  Array.from({ length: geometry.getVertexAmount() }, (_, id) => id).find((id) =>
    new Vector3().fromArray(geometry.getVertices(), id * 3).equals(new Vector3(...place)),
  ) ?? NO_ID;
const edgeBetween = (geometry: Geometry, a: [number, number, number], b: [number, number, number]) =>
  getEdgeIdFromAB(geometry, vertexAt(geometry, ...a), vertexAt(geometry, ...b));

describe('edges', () => {
  test('a loop that was added goes again, and an edge within cells stays', async () => {
    const cube = await cellCube(10);
    const edge = edgeIdsOfFace(cube, 44)[0];
    const offset = { alpha: 3, isPercentage: false };
    const steps = withoutRepeatedStep(prepareEdgeLoopData(cube, edge, facesOfEdge(cube, edge)[0], offset, true));
    const loop = steps.map(({ edgeId, faceId }) => crossAlongEdge(cube, faceId, edgeId, offset));
    const { arrays, placed } = insertCrossings(cube, loop);
    const wider = await rebuild(arrays, cube);
    const added = getEdgeIdFromAB(wider, placed[0][0].vertexId, placed[0][1].vertexId);
    // An edge of the new loop can go neither alone nor with a second one; only the loop as a whole
    // can.
    expect([canEdgeBeRemoved(wider, added), findSecondEdge(wider, added)]).toEqual([false, NO_ID]);
    const { canLoopBeRemoved, edges } = findRemovableLoop(wider, added);
    // Ten cells on each of four sides make 40 edges, and the walk ends on the edge it was asked
    // about, which makes 41.
    expect([canLoopBeRemoved, edges.length, edges.at(-1)]).toEqual([true, 41, added]);
    const narrow = await rebuild(removeLoopEdgesFromMesh(wider, edges), wider);
    // Everything must match the first cube exactly except the volume, which may carry rounding
    // from the cuts.
    expect(solidOf(narrow)).toMatchObject({ ...solidOf(cube), volume: expect.closeTo(1_000_000, 3) });
  });

  test('a loop that ends at corners of a cube stays', async () => {
    const cube = await cellCube(1);
    expect(findRemovableLoop(cube, 0).canLoopBeRemoved).toBe(false);
  });

  test('a loop between triangles stays where a new one would lie on its neighbour', async () => {
    // Of a pyramid, with one vertex in its base and another in a triangle there.
    const vertices = [0, 0, 0, 100, 0, 0, 0, 100, 0, 0, 0, -100, 30, 30, 0, 30, 10, 0];
    // Vertex 4 splits the base 0,1,2 into three triangles, and vertex 5 splits the one at 0,1,4
    // again, which makes five. The three faces added at vertex 3 close the solid.
    const base = [1, 2, 4, -1, 2, 0, 4, -1, 0, 1, 5, -1, 1, 4, 5, -1, 4, 0, 5, -1];
    const solid = await ready(makeGeometry(vertices, [...base, 0, 3, 1, -1, 1, 3, 2, -1, 2, 3, 0, -1]));
    const { canLoopBeRemoved, edges } = findRemovableLoop(solid, getEdgeIdFromAB(solid, 4, 5));
    // That the solid is closed is checked too, so an open mesh cannot be the cause of the refusal.
    expect([solidOf(solid).closed, edges.length, canLoopBeRemoved]).toEqual([true, 2, false]);
  });

  test.each([
    ['in a flat sheet', 0],
    ['bent', 20],
  ])('two triangles become a quad that keeps their shape: %s', async (_, z) => {
    // Hollow at the third vertex.
    const vertices = [0, 0, 0, 100, 0, 0, 30, 30, z, 0, 100, 0, 0, 0, -100];
    // The first two triangles share the edge 0-2, and vertex 4 closes the solid below them.
    const faces = [0, 1, 2, -1, 0, 2, 3, -1, 0, 4, 1, -1, 1, 4, 2, -1, 2, 4, 3, -1, 3, 4, 0, -1];
    const solid = await ready(makeGeometry(vertices, faces));
    const edge = getEdgeIdFromAB(solid, 0, 2);
    expect(canEdgeBeRemoved(solid, edge)).toBe(true);
    const merged = await rebuild(removeEdgeFromMesh(solid, edge), solid);
    // Two of six triangles become one quad, so five faces remain. In the bent case the quad must
    // still fold along 0-2: a fold from 1 to 3 would shift the volume by about 33,333.
    expect(solidOf(merged)).toMatchObject({ faces: 5, closed: true, volume: expect.closeTo(solidOf(solid).volume, 3) });
  });

  test('an edge across a strip goes with its ends', async () => {
    const vertices = [0, 0, 0, 50, 0, 0, 100, 0, 0, 0, 50, 0, 50, 50, 0, 100, 50, 0];
    const strip = await ready(makeGeometry(vertices, [0, 1, 4, 3, 1, 2, 5, 4]));
    const { vertices: left, faces } = removeEdgeFromMesh(strip, getEdgeIdFromAB(strip, 1, 4));
    // Vertices 1 and 4 lay straight on the long sides and go with the edge. The others move up, 2
    // to 1, 3 to 2 and 5 to 3, so the outline 0,2,5,3 reads 0,1,3,2.
    expect([[...left], [...faces]]).toEqual([
      [0, 0, 0, 100, 0, 0, 0, 50, 0, 100, 50, 0],
      [0, 1, 3, 2],
    ]);
  });

  test.each([
    ['two quads', [0, 1, 2, 3, 0, 4, 2, 1], [0, 3, 2, 1]],
    ['a quad and a triangle', [0, 1, 2, 3, 0, 2, 1, -1], [0, 1, 2, -1]],
    ['a triangle and a quad', [0, 2, 1, -1, 0, 1, 2, 3], [0, 1, 2, -1]],
  ])('both edges of a vertex that has no others go: %s', async (_, faces, left) => {
    // Vertex 1 lies halfway between 0 and 2. The triangle 0,2,1 therefore has no area and vanishes
    // with the edges, while the quad beside it becomes the triangle 0,2,3.
    const sheet = await ready(makeGeometry([0, 0, 0, 50, 50, 0, 100, 100, 0, 0, 100, 0, 100, 0, 0], faces));
    const edge = getEdgeIdFromAB(sheet, 0, 1);
    const second = findSecondEdge(sheet, edge);
    expect([...endsOfEdge(sheet, second)]).toEqual([1, 2]);
    // Sorting leaves open at which corner the face starts and which way round it runs; only its
    // vertices are checked.
    expect([...removeTwoEdgesFromMesh(sheet, edge, second).faces].toSorted()).toEqual(left.toSorted());
  });
});

describe('collapsed vertices', () => {
  test('a cube becomes a wedge', async () => {
    let cube = await cellCube(1);
    for (const x of [0, 100]) {
      // Looked up anew in each pass, because the first collapse takes a vertex away and ids may
      // shift.
      const [back, front] = [vertexAt(cube, x, 100, 0), vertexAt(cube, x, 100, 100)];
      const arrays = collapseMeshVertices(cube, back, front, 'start', 0);
      cube = arrays ? await rebuild(arrays, cube) : cube;
    }
    // Each pass merges two corners, so 8 vertices become 6. The side at y = 100 shrinks to a line
    // and goes, leaving five faces and half the volume.
    expect(solidOf(cube)).toMatchObject({ vertices: 6, faces: 5, closed: true, volume: 500_000 });
  });

  test('with a gap both stay, that far apart about their middle', async () => {
    const cube = await cellCube(1);
    const [first, second] = [vertexAt(cube, 0, 0, 0), vertexAt(cube, 100, 0, 0)];
    const { vertices = [] } = collapseMeshVertices(cube, first, second, 'both', 5) ?? {};
    // The middle of 0 and 100 is 50, and each vertex stands half the gap of 5 away from it. No
    // vertex goes, so the old ids still fit the new array.
    expect([vertices[first * 3], vertices[second * 3]]).toEqual([47.5, 52.5]);
  });

  test('the last face stays', async () => {
    const triangle = await ready(makeGeometry([0, 0, 0, 1, 0, 0, 0, 1, 0], [0, 1, 2, -1]));
    // With two of its three corners made one, the triangle is no face any more, and nothing else
    // would be left.
    expect(collapseMeshVertices(triangle, 0, 1, 'start', 0)).toBeUndefined();
  });
});

test('what is left of the parts keeps their names', async () => {
  const cube = await cellCube(1);
  const parts = cube.getFacePolygonsAndGroups() ?? new Uint32Array();
  // The second number of each pair is the group: three faces get 3 and three get 7, with a gap
  // between so that renumbering shows.
  for (let face = 0; face < 6; face++) parts[face * 2 + 1] = face < 3 ? 3 : 7;
  cube._groupObject.unpack('0,-1,-1,box+1,0,3,left+2,0,7,right+');
  const edge = edgeBetween(cube, [0, 0, 0], [100, 0, 0]);
  const arrays = collapseMeshVertices(cube, ...endsOfEdge(cube, edge), 'start', 0);
  const left = await rebuild(arrays ?? expect.fail(), cube);
  const groups = new Set(left.getFacePolygonsAndGroups()?.filter((_, at) => at % 2 === 1));
  // The groups come out as 0 and 1, so the leaves are matched by name and must point to groups
  // that faces still use.
  expect([...groups].toSorted()).toEqual([0, 1]);
  const leaves = left._groupObject.getAllLeaves().map(({ _name, _groupId }) => [_name, groups.has(_groupId)]);
  expect(leaves).toEqual([
    ['left', true],
    ['right', true],
  ]);
});
