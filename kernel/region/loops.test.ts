/*
 * Checks the loops that two picks lead to, and how they are thinned out. Faces and edges are tried
 * on a small sheet of quads, flat in its connections or closed to a tube, and sketch loops on a
 * ring beside an open chain. Expected results are written as column numbers and turned into edge
 * ids by the helpers of the sheet, so they don't depend on how the geometry numbers its edges.
 */
import { describe, expect, test } from 'vitest';
import { makeGeometry } from '../../tests/kernel/meshes';
import { makeProfile, type Point, ring } from '../../tests/kernel/profiles';
import { endsOfEdge } from '../geometry/meshElements';
import { allIds } from './idLists';
import {
  findEdgeLoop,
  findEdgeRing,
  findFaceLoop,
  findSketchEdgeLoop,
  findSketchVertexLoop,
  inLoopOrder,
  type Loop,
  thinOut,
} from './loops';

/** Three rows of quads, so many wide; `closed` rolls them into a tube. Vertices go by column and row. */
async function makeSheet(width: number, closed: boolean) {
  // A tube needs no last column, since its last quads end at the first one: 8 quads take 8 columns
  // there and 9 on a sheet.
  const columns = closed ? width : width + 1;
  // The remainder closes the tube: with 8 columns, column 8 in row 1 is vertex 8, the same as
  // column 0.
  const at = (column: number, row: number) => row * columns + (column % columns);
  const vertices = allIds(columns * 4).flatMap((id) => {
    // Dividing by two more than the width keeps the columns apart: a sheet of 8 has columns 0 to 8
    // on a circle of 10 parts. Only the shared vertices close a tube, not the positions.
    const angle = ((id % columns) / (width + 2)) * 2 * Math.PI;
    return [Math.cos(angle), Math.floor(id / columns), Math.sin(angle)];
  });
  const faces = allIds(width * 3).flatMap((id) => {
    const [column, row] = [id % width, Math.floor(id / width)];
    return [at(column, row), at(column, row + 1), at(column + 1, row + 1), at(column + 1, row)];
  });
  const geometry = await makeGeometry(vertices, faces);
  const between = (a: number, b: number) =>
    allIds(geometry.getEdgeAmount()).findIndex((edge) =>
      [a, b].every((end) => endsOfEdge(geometry, edge).includes(end)),
    );
  // These edges follow one another on the line between the first two rows of quads, while those of
  // the next helper are the sides of the quads in the middle row.
  const along = (column: number) => between(at(column, 1), at(column + 1, 1));
  const across = (column: number) => between(at(column, 1), at(column, 2));
  return { geometry, along, across };
}

const listed = (loop: Loop | undefined) => loop && inLoopOrder(loop);

// On a tube of 8, going from 1 to 6 takes three steps back over 0 and 7, against five forward.
// Neighbours go all the way round instead, in the direction of the second pick.
describe.each([
  ['neighbours on a tube', true, 2, 3, [2, 3, 4, 5, 6, 7, 0, 1]],
  ['the shorter way round a tube', true, 1, 6, [1, 0, 7, 6]],
  ['apart on a sheet', false, 5, 1, [5, 4, 3, 2, 1]],
])('%s', (_, closed, first, second, columns) => {
  test('as faces, as a loop of edges and as a ring', async () => {
    const { geometry, along, across } = await makeSheet(8, closed);
    expect(findFaceLoop(geometry, first, second)?.forward).toEqual(columns);
    expect(listed(findEdgeLoop(geometry, along(first), along(second)))).toEqual(columns.map(along));
    expect(listed(findEdgeRing(geometry, across(first), across(second)))).toEqual(columns.map(across));
  });
});

// Six quads in a row have seven edges across them, hence the 7 in the ring. Edges are followed
// from both picks outwards, whereas faces 0 and 1 are missing because the way back holds only the
// first face.
test('on a sheet, neighbouring edges reach both borders, and faces go on from the first', async () => {
  const { geometry, along, across } = await makeSheet(6, false);
  expect(findFaceLoop(geometry, 2, 3)?.forward).toEqual([2, 3, 4, 5]);
  expect(listed(findEdgeLoop(geometry, along(2), along(3)))).toEqual(allIds(6).map(along));
  expect(listed(findEdgeRing(geometry, across(2), across(3)))).toEqual(allIds(7).map(across));
});

test('picks that no strip joins give no loop', async () => {
  const { geometry, along, across } = await makeSheet(6, false);
  // Face 8 is in column 2 of the second row; the strips from face 0 stay in its own row or column.
  expect(findFaceLoop(geometry, 0, 8)).toBeUndefined();
  for (const find of [findEdgeLoop, findEdgeRing]) {
    // These two edges share a vertex and a quad, so they neither continue each other nor lie
    // opposite.
    expect(find(geometry, along(2), across(2))).toBeUndefined();
    expect(find(geometry, along(0), across(4))).toBeUndefined();
  }
});

test('loops of a sketch follow its chains whichever way their edges point', () => {
  const points = allIds(12).map((id): Point => [Math.cos(id), id, Math.sin(id)]);
  // The open chain runs from 8 to 11, and its edges point against each other on purpose: 9 to 8, 9
  // to 10, 11 to 10.
  const sketch = makeProfile(points, [...ring(8), [9, 8], [9, 10], [11, 10]]);
  expect(findSketchVertexLoop(sketch, 0, 3)?.forward).toEqual([0, 1, 2, 3]);
  // On the ring of eight, 5 is three steps away over 7 and five steps the other way.
  expect(findSketchVertexLoop(sketch, 0, 5)?.forward).toEqual([0, 7, 6, 5]);
  expect(findSketchVertexLoop(sketch, 9, 10)?.forward).toEqual([8, 9, 10, 11]);
  expect(findSketchVertexLoop(sketch, 0, 9)).toBeUndefined();
  // Without a compare function, sort compares numbers as text, which puts 10 before 8.
  expect(findSketchEdgeLoop(sketch, 9, 10)?.forward.sort()).toEqual([10, 8, 9]);
  expect(findSketchEdgeLoop(sketch, 0, 9)).toBeUndefined();
});

test.each([
  ['two taken, one skipped', { step: 2 }, 12, [0, 1, 3, 4, 6, 7, 9, 10]],
  ['three segments of thirteen', { segmentBased: true, segmentsAmount: 3, selectRatio: 2 }, 13, [0, 1, 5, 6, 10, 11]],
  ['three segments of twelve', { segmentBased: true, segmentsAmount: 3, selectRatio: 2 }, 12, [0, 1, 4, 5, 8, 9]],
  ['no more than the segments', { segmentBased: true, segmentsAmount: 2, selectRatio: 0 }, 10, [0, 5]],
])('thins a loop of twelve out: %s', (_, given, length, expected) => {
  // The gap of 1 makes a step of 2 repeat every 3 places. In segments the period is rounded up: 13
  // / 3 gives 5, with starts at 0, 5 and 10. With a length of 10 and two segments, place 10 still
  // counts from the last start, 5, so no third segment begins.
  const pattern = { fullSelection: false, segmentBased: false, step: 1, gap: 1, segmentsAmount: 1, selectRatio: 1 };
  expect(thinOut(allIds(12), { ...pattern, ...given }, length)).toEqual(expected);
});
