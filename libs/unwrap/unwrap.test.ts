/*
 * Runs the unwrapping on shapes from three and on small handwritten meshes, and checks the layouts
 * by their geometry rather than against stored coordinates. Meshes for the shape tests become
 * input with or without seams, and judge flattens them and works out turned triangles and stretch
 * from the raw positions. The text tests go through unwrapText and take its answer apart with
 * readResult. The last test packs a hundred turned boxes and measures the result.
 */
import { CapsuleGeometry, CylinderGeometry, SphereGeometry, TorusGeometry } from 'three';
import { expect, test } from 'vitest';
import { measureLayout, weldShape } from '../../tests/uvLayouts';
import { packIslandsOf } from './packing';
import { findBox } from './smallestBox';
import type { UnwrapInput } from './texts';
import { unwrap, unwrapText } from './unwrap';

type Mesh = Omit<UnwrapInput, 'seams'>;
type Point = [x: number, y: number, z: number];

/**
 * The points of a torus come from sines and cosines, so a coordinate on the seam is only close to
 * its round value.
 */
const isNear = (one: number, other: number) => Math.abs(one - other) < 1e-3;

function markSeams({ positions, triangles }: Mesh, isOnSeam: (point: Point) => boolean): UnwrapInput {
  const pointOf = (vertex: number) => [...positions.subarray(vertex * 3, vertex * 3 + 3)] as Point;
  // The index of a corner doubles as the number of the side that starts there; the third side
  // leads back to the first corner, so side 5 runs from corner 5 to corner 3. An edge between two
  // triangles is listed twice, once in each direction.
  const seams = Array.from(triangles).flatMap((from, side) => {
    const to = triangles[side % 3 === 2 ? side - 2 : side + 1];
    return isOnSeam(pointOf(from)) && isOnSeam(pointOf(to)) ? [from, to] : [];
  });
  return { positions, triangles, seams: Uint32Array.from(seams) };
}

const uncut = (mesh: Mesh): UnwrapInput => ({ ...mesh, seams: new Uint32Array(0) });

/** Measured afresh from places and layout: the stretch is the mean by area of the larger of lengthening and shortening. */
function judge(input: UnwrapInput) {
  const { uvs, triangles, sources } = unwrap(input);
  // Vertices may be doubled along cuts, but led back through sources each corner must name its old
  // vertex, in the old order. The loop below relies on this when it reads both lists at the same
  // place.
  expect([...triangles].map((vertex) => sources[vertex])).toEqual([...input.triangles]);
  const rows: { area: number; most: number; least: number }[] = [];
  let [flipped, flatArea, trueArea] = [0, 0, 0];
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = input.triangles.subarray(at, at + 3);
    const [ab, ac] = [b, c].map((corner) =>
      [0, 1, 2].map((k) => input.positions[corner * 3 + k] - input.positions[a * 3 + k]),
    );
    // Lays the triangle into a plane of its own: a at the origin, b at (base, 0) and c at (along,
    // height).
    const base = Math.hypot(...ab);
    const along = ab.reduce((sum, value, k) => sum + value * ac[k], 0) / base;
    const height = Math.sqrt(Math.hypot(...ac) ** 2 - along ** 2);
    const [p, q, r] = triangles.subarray(at, at + 3);
    const [pu, pv, qu, qv] = [
      uvs[q * 2] - uvs[p * 2],
      uvs[q * 2 + 1] - uvs[p * 2 + 1],
      uvs[r * 2] - uvs[p * 2],
      uvs[r * 2 + 1] - uvs[p * 2 + 1],
    ];
    // The linear map from that plane to the layout: (j, k) is where a unit step along the base
    // goes, (l, m) where a unit step across it goes.
    const [j, k, l, m] = [
      pu / base,
      pv / base,
      (qu - (pu / base) * along) / height,
      (qv - (pv / base) * along) / height,
    ];
    // Half the sum and half the difference of the map's two singular values. With j = 2, m = 1 and
    // k = l = 0 they are 1.5 and 0.5, so the map lengthens by 2 at most and by 1 at least.
    const [sum, difference] = [Math.hypot(j + m, k - l) / 2, Math.hypot(j - m, k + l) / 2];
    const area = (pu * qv - pv * qu) / 2;
    // Written as a negation so that an area of zero or NaN counts as turned over too.
    if (!(area > 0)) flipped++;
    flatArea += area;
    trueArea += (base * height) / 2;
    rows.push({ area: (base * height) / 2, most: sum + difference, least: sum - difference });
  }
  // Evens out the total areas, so that a layout that is merely larger or smaller shows no stretch:
  // four times the area gives a scale of 0.5.
  const scale = Math.sqrt(trueArea / flatArea);
  const stretch = rows.reduce(
    (sum, { area, most, least }) => sum + area * Math.max(most * scale, 1 / (least * scale)),
    0,
  );
  return { flipped, stretch: stretch / trueArea };
}

/**
 * The three corners of a triangle all look at the same three slots, so the filter keeps or drops
 * them together: corner 7 starts from 6 and tests 6, 7 and 8. The caller's bound lies just below
 * the ring at -25, where the finger is to stay open.
 */
const upperHalf = (from: number) => (mesh: Mesh) => {
  const isKept = (_: number, corner: number) =>
    [0, 1, 2].every((slot) => mesh.positions[mesh.triangles[corner - (corner % 3) + slot] * 3 + 1] > from);
  return uncut({ ...mesh, triangles: mesh.triangles.filter(isKept) });
};

// The last value of each row is the limit for the mean stretch, where 1 would be a layout without
// distortion.
test.each([
  ['a hemisphere', () => uncut(weldShape(new SphereGeometry(10, 48, 24, 0, 7, 0, Math.PI / 2))), 1.25],
  [
    'a ring with two seams',
    () =>
      markSeams(
        weldShape(new TorusGeometry(40, 15, 24, 60)),
        ([x, y]) => (isNear(y, 0) && x > 0) || isNear(Math.hypot(x, y), 25),
      ),
    1.35,
  ],
  ['a ring without seams', () => uncut(weldShape(new TorusGeometry(40, 15, 24, 60))), 1.35],
  ['a closed sphere', () => uncut(weldShape(new SphereGeometry(10, 32, 16))), 1.3],
  ['a finger', () => upperHalf(-25.001)(weldShape(new CapsuleGeometry(10, 50, 12, 32, 25))), 2.6],
  ['a tube, which is no hole', () => uncut(weldShape(new CylinderGeometry(25, 25, 100, 32, 1, true))), 1.001],
  ['a pipe too long for the first layout', () => uncut(weldShape(new CylinderGeometry(1, 1, 900, 8, 400))), 2.2],
])('flattens %s without turning a triangle over', (_, make, mostStretch) => {
  const { flipped, stretch } = judge(make());
  expect(flipped).toBe(0);
  expect(stretch).toBeLessThan(mostStretch);
});

/**
 * Each row of four corners yields two triangles that share the diagonal from a to c: 0, 1, 2, 3
 * becomes 0 1 2 and 2 3 0.
 */
const CUBE = `OFF
8 12 0
0 0 0
10 0 0
10 0 10
0 0 10
0 10 0
10 10 0
10 10 10
0 10 10
${[
  [0, 1, 2, 3],
  [7, 6, 5, 4],
  [0, 4, 5, 1],
  [1, 5, 6, 2],
  [2, 6, 7, 3],
  [3, 7, 4, 0],
]
  .map(([a, b, c, d]) => `3 ${a} ${b} ${c}\n3 ${c} ${d} ${a}`)
  .join('\n')}
`;

/**
 * A vertex row holds x y z u v and a face row 3 a b c t, so in the tests below the indices 3 and 4
 * of a vertex are u and v, and index 4 of a face is its number.
 */
function readResult(text: string) {
  const [counts, ...lines] = text
    .trim()
    .split('\n')
    .map((line) => line.split(' ').map(Number));
  const vertices = lines.slice(0, counts[0]);
  return { vertices, faces: lines.slice(counts[0]), counts };
}

test('a cube cut into a cross becomes six squares', () => {
  // Seven of the twelve edges are cut, and the other five hold the six squares together. The seams
  // form a tree over all eight corners, whose outline passes each seam twice: hence 14 vertices.
  const seams = '0 1\n1 2\n2 3\n0 4\n1 5\n2 6\n3 7\n';
  const { vertices, faces, counts } = readResult(unwrapText(CUBE, seams));
  expect(counts).toEqual([14, 12]);
  expect(faces.map((face) => face[4])).toEqual(faces.map((_, triangle) => triangle));
  for (const [, a, b, c] of faces) {
    const lengthOf = (from: number, to: number) =>
      Math.hypot(vertices[from][3] - vertices[to][3], vertices[from][4] - vertices[to][4]);
    expect(lengthOf(a, b) / 10).toBeCloseTo(1, 2);
    expect(lengthOf(b, c) / 10).toBeCloseTo(1, 2);
    // The side from c to a is the diagonal of its square in both triangles.
    expect(lengthOf(c, a) / 10).toBeCloseTo(Math.SQRT2, 2);
  }
});

test('triangles in the order of a quad are parted only by a seam between them', () => {
  const pair = 'OFF\n4 2 0\n0 0 0\n10 0 0\n10 0 10\n0 0 10\n3 0 1 2\n3 2 3 0\n';
  // Uncut, the two triangles share the vertices 0 and 2; the seam between these doubles both, so 4
  // vertices become 6.
  expect(['', '2 0\n'].map((seam) => readResult(unwrapText(pair, seam)).counts)).toEqual([
    [4, 2],
    [6, 2],
  ]);
});

test('broken surfaces are laid out whole, and the same each time', () => {
  // The edge from 0 to 1 belongs to five triangles, one face occurs twice, vertex 4 lies on an
  // edge, 5 and 6 share a place, and the last two faces name a vertex repeatedly.
  const broken = `OFF
7 8 0
0 0 0
10 0 0
0 10 0
0 0 10
5 0 0
50 50 50
50 50 50
3 0 1 2
3 0 1 2
3 1 0 3
3 0 1 3
3 0 4 1
3 5 6 0
3 2 2 1
3 5 5 5
`;
  const { vertices, faces } = readResult(unwrapText(broken));
  expect(faces.map(([, , , , triangle]) => triangle)).toEqual([0, 1, 2, 3, 4, 5, 6, 7]);
  expect(vertices.flat().every(Number.isFinite)).toBe(true);
  expect(unwrapText(broken)).toBe(unwrapText(broken));
  // Only the first four triangles have an area, so only these are tested for overlaps.
  const corners = faces.slice(0, 4).flatMap(([, a, b, c]) => [a, b, c].flatMap((vertex) => vertices[vertex].slice(3)));
  expect(measureLayout(corners.map((value) => value / 200)).overlapping).toBe(0);
});

// The mesh that ends too soon passes the check of its counts against the text length, and fails at
// the first coordinate that is not there.
test.each([
  ['no mesh', 'PLY', ''],
  ['a mesh that ends too soon', 'OFF\n3 1 0\n0 0 0\n', ''],
  ['a corner that is missing', CUBE.replace('3 0 1 2', '3 0 1 9'), ''],
  ['a seam with one end', CUBE, '0 1\n2'],
  ['a seam elsewhere', CUBE, '0 99'],
])('refuses %s', (_, mesh, seams) => expect(() => unwrapText(mesh, seams)).toThrow());

test('packs turned boxes without overlap, in their proportions, and answers hidden islands', () => {
  // A generator with a fixed seed, so that each run packs the same boxes.
  let seed = 7;
  const random = () => {
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647;
  };
  const islands = Array.from({ length: 100 }, () => {
    const [width, height, angle] = [1 + random() * 9, 1 + random() * 9, random() * 6];
    const corners = [
      [0, 0],
      [width, 0],
      [width, height],
      [0, height],
    ];
    const turn = ([x, y]: number[]) => ({
      x: x * Math.cos(angle) - y * Math.sin(angle),
      y: x * Math.sin(angle) + y * Math.cos(angle),
    });
    return { points: corners.map(turn) };
  });
  const text = packIslandsOf(JSON.stringify({ islands: [null, ...islands], margin: 0.005 }));
  const packed: { islands: typeof islands } = JSON.parse(text);
  // A null stands for a hidden island; it keeps its place in the answer, so the boxes start at
  // index 1 there.
  expect(packed.islands[0]).toEqual({ points: [] });
  const { x, y, width, height } = findBox(
    Float64Array.from(packed.islands.flatMap(({ points }) => points.flatMap((p) => [p.x, p.y]))),
  );
  const side = Math.max(width, height);
  const triangles = packed.islands.slice(1).flatMap(({ points: [a, b, c, d] }, island) => {
    const before = islands[island].points;
    // Packing may move and turn a box but not scale it.
    expect(Math.hypot(a.x - b.x, a.y - b.y)).toBeCloseTo(
      Math.hypot(before[0].x - before[1].x, before[0].y - before[1].y),
      6,
    );
    // Both axes are divided by the longer side, which brings the boxes into the unit square
    // undistorted.
    return [a, b, c, a, c, d].flatMap((point) => [(point.x - x) / side, (point.y - y) / side]);
  });
  expect(measureLayout(triangles)).toMatchObject({ mirrored: 0, outside: 0, overlapping: 0 });
  const area = islands.reduce(
    (sum, { points: [a, b, c] }) => sum + Math.hypot(a.x - b.x, a.y - b.y) * Math.hypot(b.x - c.x, b.y - c.y),
    0,
  );
  expect(area / (width * height)).toBeGreaterThan(0.7);
  // A point without y is refused.
  expect(() => packIslandsOf('{"islands":[{"points":[{"x":1}]}],"margin":0}')).toThrow('form');
});
