import { expect, test } from 'vitest';
import { makeProfile, ring, square } from '../../../tests/kernel/profiles';
import {
  buildSegmentChains,
  type ChangedSegments,
  flattenProfileSegments,
  rebuildProfileFromSegments,
} from './segmentExchange';

test.each([
  ['a closed square', ring(4), [[0, 1, 2, 3, 0]]],
  [
    'a star',
    [
      [0, 1],
      [0, 2],
      [0, 3],
    ] as const,
    [
      [1, 0, 2],
      [0, 3],
    ],
  ],
  [
    'two paths',
    [
      [4, 3],
      [0, 1],
    ] as const,
    [
      [0, 1],
      [3, 4],
    ],
  ],
])('%s is walked into paths', (_, pieces, chains) => {
  expect(buildSegmentChains(pieces)).toEqual(chains);
});

/** What the module answers when nothing changes: equal points are one. */
function weld({ positions, segments }: ReturnType<typeof flattenProfileSegments>): ChangedSegments {
  const ids = new Map<string, number>();
  const vertices: number[] = [];
  const edges = segments.map((entry) => {
    const place = positions.subarray(entry * 3, entry * 3 + 3);
    const known = ids.get(`${place}`);
    if (known !== undefined) return known;
    ids.set(`${place}`, ids.size);
    vertices.push(...place);
    return ids.size - 1;
  });
  return {
    vertices: Float32Array.from(vertices),
    edges,
    edge_map: Int32Array.from({ length: segments.length / 2 }, (_, at) => at),
  };
}

const sketch = makeProfile(
  [...square(40), [60, 0, 0], [80, 0, 20], [100, 0, 0], [120, 0, 0], [130, 0, 10], [140, 0, 0]],
  [
    [0, 1],
    [1, 2],
    [2, 3],
  ],
  [[4, 5, 6]],
  [[7, 8, 9]],
);

test.each([
  ['keep', 'keep', [1, 0]],
  ['edges', 'edges', [0, 0]],
  ['splines', 'splines', [3, 0]],
] as const)('lines come back as the mode says: %s', (_, convertTo, [splines, arcs]) => {
  const set = flattenProfileSegments(sketch);
  expect(set.selected).toHaveLength(set.positions.length / 3);
  const { geometry } = rebuildProfileFromSegments(weld(set), set, { convertTo, tidies: false });
  expect([geometry.getSplineAmount(), geometry.getArcAmount()]).toEqual([splines, arcs]);
  if (convertTo === 'splines') expect(geometry.getEdgeAmount()).toBe(0);
});

test('of a region only whole corners may change, and what was picked is picked again', () => {
  const picked = { edges: new Set([0, 1]), splines: new Set<number>(), arcs: new Set<number>() };
  const set = flattenProfileSegments(sketch, picked);
  // Both ends at vertex 0 and 1 are free, vertex 2 belongs to the third edge too.
  expect([...set.selected]).toEqual([0, 1, 2]);
  const { picked: result } = rebuildProfileFromSegments(weld(set), set, { convertTo: 'keep', tidies: true });
  expect(result.edges).toHaveLength(2);
});
