/*
 * Checks listEdges against a plain map from vertex pairs to faces, built from the same random
 * triangles. Both must agree on the edges, their order and their first two faces.
 */
import { expect, test } from 'vitest';
import { makeRandom } from '../../../tests/kernel/random';
import { listEdges } from './listEdges';

/** Triangles between random vertices: fans, open borders and edges of many faces. */
function makeFaces(random: () => number, count: number): Int32Array {
  // Squaring favours low numbers, so that faces share vertices. With 30 faces, 0.5 gives 7 and
  // thus vertex 21, 22 or 23 by corner; no triangle can repeat a vertex.
  const pick = () => Math.floor(random() ** 2 * count);
  return Int32Array.from({ length: count * 4 }, (_, at) => (at % 4 === 3 ? -1 : pick() * 3 + (at % 4)));
}

test.each([1, 2, 3])('finds the edges that a map of texts finds: seed %i', async (seed) => {
  const faces = makeFaces(makeRandom(seed), 30 * seed);
  const count = faces.length / 4;
  const faceTriangles = Int32Array.from({ length: count * 2 }, (_, at) => (at % 2 === 0 ? at / 2 : -1));
  const source = { faces, faceTriangles, polygonsAndGroups: new Uint32Array(count * 2), stateAmount: count * 9 };
  const table = await listEdges(source);
  const facesByEdge = new Map<string, number[]>();
  for (let face = 0; face < count; face++) {
    for (let corner = 0; corner < 3; corner++) {
      const ends = [faces[face * 4 + corner], faces[face * 4 + ((corner + 1) % 3)]].sort((a, b) => a - b);
      // A map keeps keys in the order they were first set, which matches the order of edge ids.
      facesByEdge.set(ends.join(), [...(facesByEdge.get(ends.join()) ?? []), face]);
    }
  }
  const found = Array.from({ length: (table?.edges.length ?? 0) / 6 }, (_, edge) => {
    const [low, high, , , first, second] = table?.edges.subarray(edge * 6, edge * 6 + 6) ?? [];
    return [`${low},${high}`, first, second];
  });
  expect(found).toEqual([...facesByEdge].map(([ends, [first, second = -1]]) => [ends, first, second]));
  const hasMany = [...facesByEdge.values()].some((list) => list.length > 2);
  expect([table?.isManifold, table?.hasCorrectStructure]).toEqual([false, !hasMany]);
});
