/*
 * Checks how many faces a loop of edges takes from a cube with 10 by 10 cells on each of its six
 * sides, 600 in all. The edges are picked by where their ends lie.
 */
import { expect, test } from 'vitest';
import { makeCellCube } from '../../tests/kernel/meshes';
import type { Geometry } from '../geometry/contracts';
import { endsOfEdge } from '../geometry/meshElements';
import { findLoopRegion } from './loopRegion';

const cube = await makeCellCube(10);

/** The edges whose ends are both there. */
function findEdges(geometry: Geometry, isThere: (x: number, y: number, z: number) => boolean): number[] {
  const isVertexThere = (vertex: number) => {
    const [x, y, z] = geometry.getVertices().subarray(vertex * 3, vertex * 3 + 3);
    return isThere(x, y, z);
  };
  return Array.from({ length: geometry.getEdgeAmount() }, (_, edge) => edge).filter((edge) =>
    endsOfEdge(geometry, edge).every(isVertexThere),
  );
}

const ring = findEdges(cube, (_x, y) => y === 50);
/**
 * Within the cube, x % 60 === 20 holds at 20 and 80 only. The square between them is 6 cells wide,
 * hence the 36 faces expected.
 */
const isBorder = (x: number, z: number) =>
  (x % 60 === 20 && z >= 20 && z <= 80) || (z % 60 === 20 && x >= 20 && x <= 80);

test.each([
  ['a ring round the middle takes a half', ring, 300],
  ['in any order', [...ring.slice(13), ...ring.slice(0, 13)].reverse(), 300],
  [
    'a square on the top takes its inside or its outside',
    findEdges(cube, (x, y, z) => y === 100 && isBorder(x, z)),
    36,
  ],
  ['an open chain takes nothing', ring.slice(1), undefined],
  ['two rings take nothing', [...ring, ...findEdges(cube, (_x, y) => y === 20)], undefined],
])('%s', (_, edges, expected) => {
  const region = findLoopRegion(cube, edges);
  // Either side of the loop is a right answer, so the smaller one is compared: 36 and 564 faces
  // both give 36.
  expect(region && Math.min(region.length, 600 - region.length)).toBe(expected);
});
