/*
 * Checks the solids made by stacking segments, the walls between two contours, the point test and
 * the spirals. Most stacks go through one helper that fills in missing measures, and the result is
 * flattened into plain number lists for a check that it is closed and looks outward. Fixed cases
 * pin vertex counts and volumes, while seeded random rounds cover combinations nobody listed and
 * print the failing input. The area test also measures the ledges against an independent
 * calculation with clipped outlines.
 */
import { expect, test } from 'vitest';
import { makeRandom } from '../../../tests/kernel/random';
import { checkSolid } from '../../base/solidCheck';
import { InstancedGeometry } from '../../geometry/instanced/instancedGeometry';
import { makeShapeGeometry } from '../../mesh/shapeGeometry';
import { SpiralGeometry } from '../../shapes/spiralGeometry';
import { intersectPaths } from '../outlines/clip';
import { rectangle2 } from '../outlines/pathShapes';
import { type PathSet, pathArea, toPathPoint } from '../outlines/paths';
import { areaVectorOf } from '../planes/planeFrames';
import { prepareShapeGeometry } from './shapeStack';
import { makeSpiral, prepareSpiralGeometry } from './spiral';
import { createWallsBasedOnDifferentContours2D, pointInContour } from './walls';

/**
 * A segment that changes nothing is a full five-sided prism. Its volume is 5 / 2 · 80² · sin 72° ·
 * 75, about 1,141,268, the number expected below.
 */
const PRISM = {
  sides: 5,
  sweep: 2 * Math.PI,
  bottom: 80,
  top: 80,
  height: 75,
  twist: 0,
  gap: 0,
  steps: 0,
  level: 0,
  bulge: 0,
};

function stack(changes: Partial<typeof PRISM>[], starts?: number[], holes?: PathSet): InstancedGeometry {
  // Turns a list of segments into one list per measure, as the builder takes them. Only a missing
  // value falls back to the prism, so an explicit 0, such as the top of a cone, is kept.
  const all = (key: keyof typeof PRISM) => changes.map((change) => change[key] ?? PRISM[key]);
  const yes = changes.map(() => true);
  const measures = [all('sides'), all('sweep'), all('bottom'), all('top'), all('height'), all('twist')] as const;
  const bulges = [all('level'), all('bulge'), changes.map(() => 0)] as const;
  return prepareShapeGeometry(...measures, all('gap'), all('steps'), ...bulges, yes, yes, yes, starts, holes);
}

const solidOf = ({ _vertices, _faces }: InstancedGeometry) =>
  checkSolid(
    _vertices.flatMap((vertex) => vertex.toArray()),
    _faces.flatMap(({ a, b, c, d }) => [a, b, c, d]),
  );

// The counts follow from the rings: a wedge of five sides has six corners in each ring, so 12, and
// two prisms sharing a seam have three rings of five and two more vertices, 17. The barrel's
// middle ring has radius 100, so each half holds 37.5 / 3 · (12,800 + 20,000 + 16,000) = 610,000,
// together 1,220,000.
test.each<[string, Partial<typeof PRISM>[], object]>([
  ['a prism', [{}], { vertices: 12, volume: expect.closeTo(1_141_268, 0) }],
  ['20 sides on 5 over a gap', [{}, { sides: 20, gap: 10, steps: 11 }], {}],
  ['a twisted segment on a narrower one', [{ top: 40 }, { twist: 0.5, gap: 5, steps: 3 }], {}],
  ['two that share their seam', [{}, {}], { vertices: 17 }],
  ['a cone', [{ top: 0 }], { vertices: 7, volume: expect.closeTo(1_141_268 / 3, 0) }],
  ['a wedge', [{ sweep: Math.PI / 2 }], { vertices: 12 }],
  ['half a segment on a whole one', [{}, { sweep: Math.PI, steps: 1 }], {}],
  ['a quarter turned over another', [{ sweep: Math.PI / 2 }, { sweep: Math.PI / 2, twist: 1, gap: 10, steps: 1 }], {}],
  [
    'a quarter on a half whose corners it shares',
    [
      { sides: 36, sweep: Math.PI },
      { sides: 4, sweep: Math.PI / 2, twist: (55 * Math.PI) / 180, steps: 6 },
    ],
    {},
  ],
  ['a half that touches another from outside', [{ sweep: Math.PI }, { sweep: Math.PI, twist: Math.PI }], {}],
  [
    'a sliver on a round one',
    [
      { sides: 200, top: 30 },
      { sides: 200, bottom: 30, sweep: Math.PI / 180, twist: Math.PI / 2 },
    ],
    {},
  ],
  ['a barrel', [{ sides: 4, level: 1, bulge: 20 }], { volume: expect.closeTo(1_220_000, 0) }],
])('%s is closed and looks outward', (_, segments, facts) => {
  expect(solidOf(stack(segments))).toMatchObject({ closed: true, outward: true, ...facts });
});

test.each([1, 2, 3])('segments of any kind on each other are closed and look outward: seed %i', (seed) => {
  const random = makeRandom(seed);
  const choose = <Item>(...items: Item[]) => items[Math.floor(random() * items.length)];
  for (let round = 0; round < 60; round++) {
    const segments = Array.from({ length: 3 }, () => ({
      sides: 3 + Math.floor(random() * 30),
      sweep: choose(2 * Math.PI, Math.PI, Math.PI / 2, 0.2 + random() * 6),
      bottom: choose(80, 50, 100 * random()),
      top: choose(80, 50, 100 * random()),
      twist: choose(0, Math.PI / 2, Math.PI / 3, 6 * random()),
      gap: choose(0, 0, 10),
      steps: 1 + Math.floor(random() * 8),
      level: 2,
      bulge: choose(0, 5),
    }));
    // Values are drawn for the lowest segment too and then cleared, so it starts unturned and
    // without a gap.
    segments[0].gap = segments[0].twist = 0;
    expect(solidOf(stack(segments)), JSON.stringify(segments)).toMatchObject({ closed: true, outward: true });
  }
});

/** In whole units of a millionth. */
function outlineOf({ sides, sweep, bottom, twist }: Pick<typeof PRISM, 'sides' | 'sweep' | 'bottom' | 'twist'>) {
  // A partial sweep has one corner more than sides, because its two ends do not coincide: four
  // sides over a half turn give five corners.
  return Array.from({ length: sweep < 2 * Math.PI ? sides + 1 : sides }, (_, side) => {
    const angle = twist + (side * sweep) / sides + Math.PI / 4;
    return toPathPoint(Math.cos(angle) * bottom, Math.sin(angle) * bottom, 1e6);
  });
}

test.each([1, 2, 3])('of two rings in one plane, what sticks out is closed once: seed %i', (seed) => {
  const random = makeRandom(seed);
  const choose = <Item>(...items: Item[]) => items[Math.floor(random() * items.length)];
  for (let round = 0; round < 100; round++) {
    const pair = [0, choose(Math.PI / 6, Math.PI, 6 * random())].map((twist) => {
      const radius = choose(30, 50, 100 * random());
      const sweep = choose(2 * Math.PI, 2 * Math.PI, Math.PI, 0.2 + random() * 6);
      return {
        sides: choose(3, 4, 6, 3 + Math.floor(random() * 40)),
        sweep,
        bottom: radius,
        top: radius,
        twist,
        steps: 3,
      };
    });
    const geometry = stack(pair);
    expect(solidOf(geometry), JSON.stringify(pair)).toMatchObject({ closed: true, outward: true });
    // The first ring ends at height 75 and the second begins there. Faces lying wholly in that
    // plane are the ledges; the caps at 0 and 150 drop out.
    const ledges = geometry._faces
      .map(({ vertexIds }) => vertexIds.map((id) => geometry._vertices[id]))
      .filter((corners) => corners.every(({ y }) => y === PRISM.height));
    const covered = ledges.reduce((sum, corners) => sum + areaVectorOf(corners).length() / 2, 0);
    const outlines = pair.map(outlineOf);
    // The clipping changes this list in place, leaving what both outlines cover.
    const common = [outlines[0]];
    intersectPaths(common, [outlines[1]]);
    // Both coordinates are scaled by a million, so areas are divided by its square.
    const areaOf = (paths: PathSet) => paths.reduce((sum, path) => sum + Math.abs(pathArea(path)) / 1e12, 0);
    // Ledges should cover what exactly one outline encloses: both areas less twice the common
    // part. With areas 100 and 60 that share 40, that is 80. A ledge laid twice would raise the
    // sum.
    expect(Math.abs(covered - areaOf(outlines) + 2 * areaOf(common)), JSON.stringify(pair)).toBeLessThan(0.05);
  }
});

test('each segment tells its first triangle, and holes in a row keep all their sides', () => {
  // Starts with a stale number to show that the list is replaced, not appended to.
  const starts = [7];
  stack([{}, {}], starts);
  expect(starts).toEqual([0, 15]);
  // Five holes, each 10 wide with gaps of 6, have their sides on the same two lines. With the
  // square they make 24 corners, so each cap needs 24 + 2 · 5 - 2 = 32 triangles; the other four
  // faces are the outer walls.
  const holes = [-40, -24, -8, 8, 24].map((x) => [...rectangle2({ x, y: 0 }, { x: x + 10, y: 10 })[0]]);
  expect(stack([{ sides: 4 }], starts, holes)._faces.length).toBe(4 + 2 * 32);
});

test.each([
  ['closed, beside each other', false, false, 24],
  ['open', true, true, 22],
  ['one open', true, false, 23],
])('a wall between contours that are %s uses every side once', (_, isOpenA, isOpenB, triangles) => {
  const flat = (x: number) => Array.from({ length: 12 }, (_, at) => [x + Math.cos(at / 2), Math.sin(at / 2)]).flat();
  // Each point's number is repeated three times, so in the callback entries 0, 3 and 6 name the
  // three corners of a triangle. The contours use 0 to 11 and 20 to 31, which tells them apart.
  const numbered = (first: number) => Array.from({ length: 36 }, (_, at) => first + Math.floor(at / 3));
  const sides = new Set<string>();
  let count = 0;
  createWallsBasedOnDifferentContours2D(
    flat(0),
    numbered(0),
    isOpenA,
    flat(50),
    numbered(20),
    isOpenB,
    false,
    (...corners) => {
      // Names the contour side that the triangle stands on; which corner pairs with the first
      // depends on the contour. Two closed contours have 24 sides, and each open one lacks its
      // closing side, which is '11 0' for the first.
      sides.add(`${corners[corners[0] < 20 ? 6 : 3]} ${corners[0]}`);
      count++;
    },
  );
  expect([count, sides.size, sides.has('11 0')]).toEqual([triangles, triangles, !isOpenA]);
});

test('a point inside, on and outside a contour', () => {
  // The slanted side runs along x + y = 4, so with x = 2 the heights 1, 2 and 3 fall inside, on
  // and outside.
  expect([1, 2, 3].map((y) => pointInContour({ x: 2, y }, [0, 0, 4, 0, 0, 4]))).toEqual([1, -1, 0]);
  // Two points enclose nothing, so even a point on one of them counts as outside.
  expect(pointInContour({ x: 0, y: 0 }, [0, 0, 4, 0])).toBe(0);
});

test('a spiral is as tall as asked, as a tube and as a wire, and says what it lacks', () => {
  const spiral = (edges: number, segments = 100, height = 80) =>
    prepareSpiralGeometry(40, 30, height, 50, 5, 5, 0.5, edges, segments);
  const [tube, wire] = [spiral(8), spiral(1)];
  for (const { boundingBox: box } of [tube, wire]) expect(box && box.max.y - box.min.y).toBeCloseTo(80);
  expect(tube instanceof InstancedGeometry && solidOf(tube)).toMatchObject({ closed: true, outward: true });
  // A wire of 100 segments has a vertex at both ends, hence 101.
  expect(wire._vertices.length).toBe(101);
  expect(() => spiral(8, 0.5)).toThrow(/segments/);
  expect(() => spiral(1, 100, 0)).toThrow(/height/);
});

test('a spiral that is built without an object for every face is the same mesh', async () => {
  const measures = [40, 10, 80, 50, 5, 2, 0.5, 6, 90, 20, 30, -40] as const;
  const [spiral, instanced] = [makeSpiral(...measures), prepareSpiralGeometry(...measures)];
  // Stops if either builder returned something other than a tube, and narrows both types for the
  // calls below.
  if (!(spiral instanceof SpiralGeometry && instanced instanceof InstancedGeometry)) throw new Error('no tube');
  // Polygons are built before the conversion because the last comparison includes the polygon of
  // each face.
  await instanced.createPolygonStructure();
  const [mesh, expected] = [await makeShapeGeometry(spiral), await instanced.convertIntoBufferGeometry()];
  expect(mesh.getVertices()).toEqual(expected.getVertices());
  expect(mesh.getFaces()).toEqual(expected.getFaces());
  expect(mesh.getFacePolygonsAndGroups()).toEqual(expected.getFacePolygonsAndGroups());
});
