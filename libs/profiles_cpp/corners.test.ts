/*
 * Runs the corner operations directly, without worker or messages, on small outlines whose results
 * can be worked out by hand. Outlines come from `makeLoop`, and most results are judged by their
 * number of edges and by the area that `areaOf` finds. The table's results are computed while the
 * tests are being collected, so an operation that throws there fails the whole file and not one
 * row.
 */
import { expect, test } from 'vitest';
import { chamfer, fillet, subdivide } from './corners';
import type { LineInput, LineOutput } from './lineNetwork';
import { simplify } from './simplify';

/** Each side has end points of its own, as a sketch sends them. */
function makeLoop(corners: readonly (readonly number[])[], isSelected = (_corner: number) => true): LineInput {
  // Four corners give 0, 1, 1, 2, 2, 3, 3, 0: eight vertices, each corner twice, and the edges
  // pair them up in order. The sides meet only by position, not by index.
  const entries = corners.flatMap((_, at) => [at, (at + 1) % corners.length]);
  return {
    vertices: Float32Array.from(entries.flatMap((corner) => corners[corner])),
    edges: Uint32Array.from(entries.keys()),
    selected: Uint32Array.from([...entries.keys()].filter((entry) => isSelected(entries[entry]))),
  };
}

/** On a tilted plane. */
const square = makeLoop([
  [0, 0, 0],
  [24, 32, 0],
  [24, 32, 40],
  [0, 0, 40],
]);
/** The same with points every five millimetres. */
const dots = Array.from({ length: 32 }, (_, at) => {
  // Dot 9, for instance, has side 1 and along 5, which is (40, 5) in the plane.
  const [along, side] = [(at % 8) * 5, Math.floor(at / 8)];
  const [u, v] = [
    [along, 0],
    [40, along],
    [40 - along, 40],
    [0, 40 - along],
  ][side];
  // (0.6, 0.8) has length 1, so the tilt changes neither lengths nor areas.
  return [u * 0.6, u * 0.8, v];
});
const dottedSquare = makeLoop(dots);
const heldSquare = makeLoop(dots, (dot) => dot !== 1);
const circle = makeLoop(
  Array.from({ length: 100 }, (_, at) => [20 * Math.cos((at * Math.PI) / 50), 20 * Math.sin((at * Math.PI) / 50), 0]),
);

/** Of what the lines enclose, whatever their order and direction. */
function areaOf({ vertices, edges }: LineOutput): number {
  // Each point's neighbours, entered from both ends because edges may run either way.
  const around = new Map<number, number[]>();
  for (let at = 0; at < edges.length; at += 2) {
    for (const [a, b] of [
      [edges[at], edges[at + 1]],
      [edges[at + 1], edges[at]],
    ])
      around.set(a, [...(around.get(a) ?? []), b]);
  }
  const area = [0, 0, 0];
  // Walks on to the neighbour it did not come from, one step per edge. That covers the outline
  // only if it is a single closed loop whose sides share their points.
  for (let before = -1, at = edges[0], steps = edges.length / 2; steps > 0; steps--) {
    const next = around.get(at)?.find((other) => other !== before) ?? at;
    for (let axis = 0; axis < 3; axis++) {
      const [u, v] = [(axis + 1) % 3, (axis + 2) % 3];
      // Half the cross product of neighbouring points, summed per axis; the length of the sum is
      // the area in whatever plane the loop lies.
      area[axis] += (vertices[at * 3 + u] * vertices[next * 3 + v] - vertices[at * 3 + v] * vertices[next * 3 + u]) / 2;
    }
    [before, at] = [at, next];
  }
  return Math.hypot(...area);
}

// The square has an area of 1600. Cuts of 10 take 50 at each corner and leave 1400; a cut of 30
// stops at 20, half a side, and leaves 800 with four edges. A fillet has four edges per corner, so
// 4 + 16 = 20. Beside the held dot, 5 from its corner, the cut is only 2.5: 1600 - 150 - 3.1 =
// 1446.9.
test.each<[string, LineOutput, number, number]>([
  ['chamfer', chamfer(square, 10), 8, 1400],
  ['chamfer as large as it can be', chamfer(square, 30), 4, 800],
  ['fillet', fillet(square, 10, 1, 4), 20, 1506.1],
  ['fillet past points on the sides', fillet(dottedSquare, 10, 1, 4), 32, 1506.1],
  ['chamfer up to the middles of dotted sides', chamfer(dottedSquare, 30), 4, 800],
  ['chamfer beside a point that has to stay', chamfer(heldSquare, 10), 24, 1446.9],
  ['fillet without bulge', fillet(square, 10, 0, 4), 20, 1400],
  ['subdivision', subdivide(square, 1), 8, 1200],
  ['second subdivision', subdivide(square, 2), 16, 1112.5],
  ['simplified circle', simplify(circle, 0.2, 0), 20, 1232.95],
  ['loop that is thinned out', simplify(circle, 0, 0), 3, 0],
])('%s', (_, result, edges, area) => {
  expect(result.edges.length / 2).toBe(edges);
  // As many points as edges: the doubled end points have to be merged into one closed loop.
  expect(result.vertices.length / 3).toBe(edges);
  // An expected area of 0 skips this check. A precision of -0.5 allows a difference of about 1.6.
  if (area) expect(areaOf(result)).toBeCloseTo(area, -0.5);
});

test.each([
  ['a square', [0, 0, 80, 0, 80, 80, 0, 80], 4],
  ['a lean bar, though it is no wider than a line may move', [0, 0, 200, 0, 200, 0.8, 0, 0.8], 4],
  ['an outline without a step too small to be seen', [0, 0, 80, 0, 80, 40, 80.1, 40, 80.1, 80, 0, 80], 5],
])('simplifying keeps the corners that show: %s', (_, flat, kept) => {
  const corners = Array.from({ length: flat.length / 2 }, (_, at) => [flat[at * 2], 0, flat[at * 2 + 1]]);
  // A share of 0.84 asks for one point less, of four corners as of six, yet only the step of 0.1
  // may go. For the bar, 0.005 of its length of 200 is 1, more than its width of 0.8.
  const { vertices, asked, removed } = simplify(makeLoop(corners), 0.84, 0.005);
  expect([vertices.length / 3, removed, asked]).toEqual([kept, corners.length - kept, 1]);
});

test('only corners all of whose entries are selected change, and each edge names the one it stems from', () => {
  const one = makeLoop(
    [
      [0, 0, 0],
      [40, 0, 0],
      [40, 40, 0],
      [0, 40, 0],
    ],
    (corner) => corner === 1,
  );
  const { edges, edgeMap } = chamfer(one, 10);
  expect(edges.length / 2).toBe(5);
  // The cut adds a fifth edge, so one of the four old numbers, 0, comes twice.
  expect([...edgeMap].sort()).toEqual([0, 0, 1, 2, 3]);
  const untouched = chamfer({ ...one, selected: new Uint32Array(0) }, 10);
  expect(areaOf(untouched)).toBeCloseTo(1600);
  // Corner 1 is made of entries 1 and 2; with only one of them selected it stays, and so do the
  // four edges.
  const halfSelected = chamfer({ ...one, selected: Uint32Array.of(1) }, 10);
  expect(halfSelected.edges.length / 2).toBe(4);
});

test('ends, crossings and straight points stay; broken input is an error', () => {
  const open = {
    vertices: Float32Array.of(0, 0, 0, 10, 0, 0, 20, 0, 0, 30, 10, 0),
    edges: Uint32Array.of(0, 1, 1, 2, 2, 3),
  };
  // All four points are selected, but 0 and 3 are ends and 1 lies on a straight line, so only
  // point 2 is cut and three edges become four.
  const result = chamfer({ ...open, selected: Uint32Array.of(0, 1, 2, 3) }, 2);
  expect(result.edges.length / 2).toBe(4);
  expect(
    simplify({ vertices: new Float32Array(0), edges: new Uint32Array(0), selected: new Uint32Array(0) }, 0.5, 0).edges,
  ).toHaveLength(0);
  expect(() => chamfer({ ...open, edges: Uint32Array.of(0, 9), selected: new Uint32Array(0) }, 2)).toThrow(/not there/);
});
