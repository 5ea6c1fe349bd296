/*
 * Builds small sketches and checks which lines findLooseChains reports as hanging on others by one
 * end. Each expectation holds three id lists, for edges, splines and arcs. The triangle has no
 * loose end itself, so it serves as the body that chains hang on.
 */
import { expect, test } from 'vitest';
import { ProfileArc, ProfileEdge, ProfileSpline, ProfileVertex } from '../geometry/sketch/profileElements';
import { ProfileGeometry } from '../geometry/sketch/profileGeometry';
import { findLooseChains } from './looseChains';

const TRIANGLE = [
  [0, 1],
  [1, 2],
  [2, 0],
];

function makeSketch(edges: number[][], splines: number[][] = [], arcs: number[][] = []): ProfileGeometry {
  const geometry = new ProfileGeometry();
  // Only the vertex ids decide the outcome, so the places can be arbitrary and ids up to 9 may be
  // used freely.
  geometry.setVertices(Array.from({ length: 10 }, (_, at) => new ProfileVertex(at, at % 3, at % 2)));
  geometry.setEdges(edges.map(([a, b]) => new ProfileEdge(a, b)));
  geometry.setSplines(splines.map((vertexIds) => Object.assign(new ProfileSpline(), { vertexIds })));
  geometry.setArcs(arcs.map((vertexIds) => Object.assign(new ProfileArc(), { vertexIds })));
  return geometry;
}

test.each([
  ['a chain at a corner goes', makeSketch([...TRIANGLE, [2, 3], [3, 4]]), [[4, 3], [], []]],
  ['a line of its own stays, a closed one too', makeSketch([...TRIANGLE, [5, 6], [6, 7]]), [[], [], []]],
  ['curves go with their chain', makeSketch([...TRIANGLE, [4, 5]], [[2, 3, 4]], [[5, 6, 7]]), [[3], [0], [0]]],
  ['a chain ends where it meets the inside of a curve', makeSketch([[3, 4]], [[0, 1, 3, 2]]), [[], [], []]],
  [
    'between a branch and a curve that is met inside',
    makeSketch(
      [
        [0, 1],
        [5, 4],
      ],
      [[1, 2, 4, 3]],
    ),
    [[0], [], []],
  ],
])('%s', (_, sketch, expected) => {
  // The order counts: ids come from the loose end inwards, hence 4 before 3 in the first case.
  expect(findLooseChains(sketch)).toEqual(expected);
});
