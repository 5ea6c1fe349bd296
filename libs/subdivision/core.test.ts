/*
 * Runs subdivision and winding repair on a small cube, a flat sheet and a cube with a hollow, and
 * checks what must hold for the outcome: closed and outward solids, counts, volumes, unmoved
 * corners and traceable sources. The tests share one cube and one set of default options, and each
 * changes just the options it is about. Solids are judged by `checkSolid`, the sheet by the signed
 * area of its triangles.
 */
import { describe, expect, test } from 'vitest';
import { checkSolid } from '../../kernel/base/solidCheck';
import { MODES } from './messages';
import { orient } from './orient';
import { subdivide } from './subdivide';

/**
 * The bits of a vertex number choose its place: vertex 5 is binary 101, so x and z are 50 and y is
 * -50. The cube has side 100 and a volume of 1,000,000.
 */
const cube = {
  vertices: Float64Array.from({ length: 24 }, (_, at) => ((Math.floor(at / 3) >> (at % 3)) & 1) * 100 - 50),
  // biome-ignore format: a face per line
  quads: Int32Array.of(
    0, 2, 3, 1,
    4, 5, 7, 6,
    0, 1, 5, 4,
    2, 6, 7, 3,
    0, 4, 6, 2,
    1, 3, 7, 5,
  ),
};
/** Bent quads count as the mean of both ways to cut them. */
function findVolume(vertices: Float64Array, quads: Int32Array): number {
  // Starting each quad one corner later makes a cut from its first corner run along the other
  // diagonal. Triangles keep their order, as their fourth entry is -1 and no corner.
  const otherWay = quads.map((_, at) => quads[quads[at | 3] < 0 ? at : (at & ~3) + ((at + 1) & 3)]);
  return (checkSolid(vertices, quads).volume + checkSolid(vertices, otherWay).volume) / 2;
}

/**
 * An empty selection stands for the whole mesh.
 */
const options = { ...cube, steps: 1, mode: 0, selected: new Uint32Array(0), triangulate: false, linear: false };
const modes = Object.entries(MODES);

// The counts follow from 8 corners, 12 edges and 6 faces. Catmull-Clark gives 8 + 12 + 6 = 26
// vertices, Doo-Sabin 6 + 12 + 8 = 26 faces. Loop starts from 12 triangles with 18 edges, hence 8
// + 18 = 26 vertices and 12 * 4 = 48 faces. Linear steps must leave the volume as it was.
test.each([
  ['Catmull-Clark once', { mode: 0 }, 26, 24, 427_083],
  ['Catmull-Clark twice', { mode: 0, steps: 2 }, 98, 96, 350_192],
  ['Loop', { mode: 1 }, 26, 48, undefined],
  ['Doo-Sabin', { mode: 2 }, 24, 26, 708_333],
  ['the root of three', { mode: 3 }, 20, 36, undefined],
  ...modes.map(([name, mode]): [string, object, undefined, undefined, number] => [
    `linear ${name}`,
    { mode, linear: true, steps: 3 },
    undefined,
    undefined,
    1_000_000,
  ]),
])('a cube after %s', (_, changes, vertices, faces, volume) => {
  const result = subdivide({ ...options, ...changes });
  const solid = checkSolid(result.vertices, result.quads);
  expect(solid).toMatchObject({ closed: true, outward: true });
  if (vertices) expect(solid).toMatchObject({ vertices, faces });
  // A precision of -0.5 allows a difference of about 1.58, enough for the rounded volumes in the
  // table.
  if (volume) expect(findVolume(result.vertices, result.quads)).toBeCloseTo(volume, -0.5);
});

describe.each(modes)('%s', (_, mode) => {
  test.each([
    ['one face', [1]],
    ['two faces with a common edge', [1, 3]],
    ['two faces apart', [0, 1]],
    ['all but one', [0, 1, 2, 3, 4]],
  ])('keeps the solid closed and the rest in place with %s selected', (_name, selected) => {
    // Odd and even counts both matter, because the root of three scheme treats the rim differently
    // in every second step.
    for (const steps of [1, 2, 3, 4]) {
      const result = subdivide({ ...options, mode, steps, selected: Uint32Array.from(selected) });
      expect(checkSolid(result.vertices, result.quads)).toMatchObject({ closed: true, outward: true });
      const corners = Array.from({ length: 8 }, (__, vertex) => cube.vertices.subarray(vertex * 3, vertex * 3 + 3));
      // Corners of at least one face outside the selection; `at >> 2` is the face of an entry.
      const kept = new Set(cube.quads.filter((__, at) => !selected.includes(at >> 2)));
      const places = new Set(
        Array.from(
          { length: result.vertices.length / 3 },
          (__, at) => `${result.vertices.subarray(at * 3, at * 3 + 3)}`,
        ),
      );
      // Places are compared as text, since the output numbers its vertices anew and an old index
      // says nothing there.
      for (const vertex of kept) expect(places).toContain(`${corners[vertex]}`);
    }
  });

  test('keeps an open sheet whole', () => {
    const vertices = Float64Array.of(0, 0, 0, 10, 0, 0, 20, 0, 0, 0, 10, 0, 10, 10, 0, 20, 10, 0);
    const quads = Int32Array.of(0, 1, 4, 3, 1, 2, 5, 4);
    const result = subdivide({ ...options, vertices, quads, mode, steps: 3, triangulate: true });
    let area = 0;
    for (let at = 0; at < result.tris.length; at += 3) {
      const [a, b, c] = [0, 1, 2].map((corner) => result.tris[at + corner] * 3);
      const [x, y] = [result.vertices[b] - result.vertices[a], result.vertices[b + 1] - result.vertices[a + 1]];
      const [u, v] = [result.vertices[c] - result.vertices[a], result.vertices[c + 1] - result.vertices[a + 1]];
      // Twice the signed area; a value of zero or less would mean a collapsed or turned triangle.
      expect(x * v - y * u).toBeGreaterThan(0);
      area += (x * v - y * u) / 2;
    }
    // The sheet begins with an area of 200 and loses some as its open corners are rounded.
    expect(area).toBeGreaterThan(140);
    expect(area).toBeLessThan(200);
  });
});

test('every new face names the one that it stems from', () => {
  const result = subdivide({ ...options, steps: 2 });
  // Two steps make 4 * 4 = 16 quads of each face, and `material` counts the input faces from 1.
  expect([1, 2, 3, 4, 5, 6].map((face) => result.material.filter((source) => source === face).length)).toEqual(
    Array(6).fill(16),
  );
});

test('faces are wound as most of their piece was, also round a hollow', () => {
  const hollow = {
    vertices: Float64Array.of(...cube.vertices, ...cube.vertices.map((value) => value / 2)),
    quads: Int32Array.of(...cube.quads, ...cube.quads.map((_, at) => cube.quads[(at & ~3) + 3 - (at & 3)] + 8)),
  };
  // The inner cube is wound in reverse and so looks into the hollow, which must count as right.
  expect(orient(hollow.vertices, hollow.quads).flipped).toHaveLength(0);
  const turned = hollow.quads.slice();
  // `subarray` shares its memory with `turned`, so reversing it turns the face in place. Face 2 is
  // on the outer shell, 7 and 9 on the inner one.
  for (const face of [2, 7, 9]) turned.subarray(face * 4, face * 4 + 4).reverse();
  const { quads, flipped } = orient(hollow.vertices, turned);
  expect([...flipped]).toEqual([2, 7, 9]);
  // The inner cube has side 50, which leaves 1,000,000 - 125,000 = 875,000.
  expect(checkSolid(hollow.vertices, quads)).toMatchObject({ closed: true, volume: 875_000 });
});

test.each([
  ['an edge with three faces', [0, 1, 2, -1, 1, 0, 3, -1, 0, 1, 4, -1], /more than two faces/],
  ['a strip with one side', [0, 1, 3, 2, 2, 3, 5, 4, 4, 5, 0, 1], /only one side/],
  ['an index that is not there', [0, 1, 9, -1], /names vertex 9/],
])('%s is an error', (_, faces, message) => {
  // Six vertices remain, numbered 0 to 5, which the first two cases need and index 9 exceeds.
  const vertices = cube.vertices.subarray(0, 18);
  expect(() => orient(vertices, Int32Array.from(faces))).toThrow(message);
});
