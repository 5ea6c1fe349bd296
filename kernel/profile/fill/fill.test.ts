import { Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { areasOfPolygons, makeCellCube, makeGeometry, solidOf } from '../../../tests/kernel/meshes';
import { makeProfile, type Point, ring, rings, square } from '../../../tests/kernel/profiles';
import { makeRandom } from '../../../tests/kernel/random';
import type { Geometry, ProfileGeometry } from '../../geometry/contracts';
import { ProfilePlane } from '../../geometry/sketch/profileElements';
import { ProfileGeometry2 } from '../../geometry/sketch/profileGeometry2';
import { findNonManifoldEdgePaths } from '../borders/meshBorders';
import { addPolygonsBasedOnPaths, addPolygonsBasedOnPathsUsingRelations } from '../borders/meshCaps';
import { createPolygonArray } from '../borders/meshPolygons';
import { sortCoplanarPaths } from '../coplanarPaths';
import { checkEdgeGraphClassification } from '../edgePaths';
import { type OffsetOptions, offsetProfile } from '../editing/profileOffset';
import { removeDuplicates, selectPointsOnSides, separateRawAndInterpolatedParts } from '../editing/profileTidying';
import { limitThickness, type WallOptions } from '../editing/profileWalls';
import { createSemiRawProfileGeometry } from '../rawProfile';
import { findBridges } from './bridges';
import { checkIfCoplanar, cleanProfileGeometry } from './flatProfile';
import { triangulateProfile, triangulateProfileUsingPaths } from './profileFill';
import { constrainedDelaunayTriangulation, type Point2, triangulateLoops } from './triangulate';

const centred = (size: number, y = 0) => square(size).map(([x, , z]): Point => [x - size / 2, y, z - size / 2]);

function fill(profile: ProfileGeometry): Geometry {
  const plane = new ProfilePlane(false);
  expect(checkIfCoplanar(profile, plane)).toBe(true);
  return triangulateProfile(profile, [plane]);
}

describe('the constrained triangulator', () => {
  const box = (from: number, to: number): Point2[] => [
    [from, from],
    [to, from],
    [to, to],
    [from, to],
  ];
  const doubleArea = ([a, b, c]: Point2[]) => (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);

  test.each<[string, Point2[][], number]>([
    ['outline, hole and island', [box(0, 30), box(5, 25), box(10, 20)], 600],
    ['a hole whose sides run along the outline', [box(0, 30), box(0, 10)], 800],
    ['outlines that cross', [box(0, 30), box(20, 40)], 0],
    ['points in one line', [box(0, 30).map(([x, y]) => [x + y, 0])], 0],
  ])('%s', (_, loops, area) => {
    const areas = triangulateLoops(loops).map((corners) => doubleArea(corners.map((at) => loops.flat()[at])));
    expect(areas.every((one) => one > 0)).toBe(true);
    expect(areas.reduce((sum, one) => sum + one, 0) / 2).toBe(area);
  });

  test.each([1, 2, 3])('a jagged star on whole numbers is covered once: seed %i', (seed) => {
    const random = makeRandom(seed);
    const star = Array.from({ length: 60 }, (_, at): Point2 => {
      const radius = 20 + random() * 40;
      return [Math.round(radius * Math.cos((at * Math.PI) / 30)), Math.round(radius * Math.sin((at * Math.PI) / 30))];
    });
    const covered = constrainedDelaunayTriangulation(star, ring(60)).map((ids) =>
      doubleArea(ids.map((id) => star[id])),
    );
    const fan = ring(60).map(([a, b]) => doubleArea([[0, 0], star[a], star[b]]));
    expect(covered.reduce((sum, one) => sum + one)).toBe(fan.reduce((sum, one) => sum + one));
  });
});

describe('filling a sketch', () => {
  test('nested squares on the floor', () => {
    const mesh = fill(makeProfile([...centred(100), ...centred(40)], rings(4, 4)));
    expect([mesh.getFaceAmount(), areasOfPolygons(mesh)]).toEqual([10, [8400, 1600]]);
    expect([mesh.boundingBox?.min.y, mesh.boundingBox?.max.y]).toEqual([0, 0]);
  });

  test('lines that cross, hang loose or lead to islands', () => {
    const islands = [...square(10, -30), ...square(10, 20)];
    const links: [number, number][] = [
      [0, 4],
      [1, 9],
      [12, 13],
    ];
    const sketch = makeProfile([...centred(100), ...islands, [-70, 0, 30], [70, 0, 30]], [...rings(4, 4, 4), ...links]);
    expect(areasOfPolygons(fill(sketch)).sort((a, b) => a - b)).toEqual([100, 100, 2000, 7800]);
    expect(fill(makeProfile([], [])).getFaceAmount()).toBe(0);
  });

  test('a finely drawn upright circle is flat, a lifted corner is not', () => {
    const circle = Array.from(
      { length: 1000 },
      (_, at): Point => [Math.sin(at / 160) * 50, Math.cos(at / 160) * 50, 3],
    );
    expect(checkIfCoplanar(makeProfile(circle, ring(1000)), new ProfilePlane(false))).toBe(true);
    expect(checkIfCoplanar(makeProfile([...square(50), [0, 9, 0]], ring(5)), new ProfilePlane(false))).toBe(false);
  });

  test('by paths, a square is a quad and holes in a row lose no side', () => {
    const holes = [-40, -24, -8, 8, 24].flatMap((x) => square(10, x));
    const sketch = makeProfile([...centred(100), ...holes], rings(4, 4, 4, 4, 4, 4));
    const paths = [0, 4, 8, 12, 16, 20].map((first) => ({ ids: [0, 1, 2, 3].map((at) => first + at), closed: true }));
    const mesh = triangulateProfileUsingPaths(sketch, [...paths, { ids: [0, 1, 5], closed: false }]);
    expect([mesh.getFaceAmount(), areasOfPolygons(mesh)]).toEqual([32 + 5, [9500, 100, 100, 100, 100, 100]]);
  });

  test.each([1, 2])('one pass finds the edges that no cycle holds: seed %i', (seed) => {
    const random = makeRandom(seed);
    const edges = Array.from({ length: 60 }, (_, at): [number, number] => [
      at,
      (at + 1 + Math.floor(random() * 58)) % 60,
    ]);
    const graph = makeProfile(new Array(61).fill([0, 0, 0]), edges);
    const plain = edges.map((_, edge) => Number(!checkEdgeGraphClassification(graph, edge)));
    expect([...findBridges(edges.flat(), 61)]).toEqual(plain);
  });
});

describe('caps', () => {
  const rimsOf = (mesh: Geometry) => findNonManifoldEdgePaths(mesh).map((ids) => ({ ids: ids.slice(1), closed: true }));

  test('holes in flat walls close outward, and paint and texture stay', async () => {
    const cube = await makeCellCube(3, (_, row, column) => row === 1 && column === 1);
    cube.setVertexColors(new Float32Array(cube.getVertexAmount() * 3).fill(1, 0, 1));
    cube.setVertexColorsUsed(true);
    cube.setFaceUVs(new Float32Array(cube.getFaceAmount() * 8).fill(0.25));
    cube.setFaceUVsUsed(true);
    // Each side has a material of its own, and one face beside its hole that of a stripe.
    cube.setFaceTextures(Uint8Array.from({ length: 48 }, (_, face) => (face % 8 === 1 ? 6 : face / 8)));
    cube.setFaceTexturesUsed(true);
    const rims = rimsOf(cube);
    const byPlanes = await addPolygonsBasedOnPathsUsingRelations(cube, sortCoplanarPaths(rims, cube));
    const oneByOne = await addPolygonsBasedOnPaths(
      cube,
      rims.map(({ ids }) => ids.reverse()),
    );
    for (const closed of [byPlanes, oneByOne]) {
      expect(solidOf(closed)).toMatchObject({ closed: true, faces: 54, volume: expect.closeTo(1e6) });
      expect([closed.getPolygonAmount(), closed.getVertexColors()?.[0], closed.getUv()[0]]).toEqual([54, 1, 0.25]);
      expect([...(closed.getFaceTextures() ?? [])].slice(48).sort()).toEqual([0, 1, 2, 3, 4, 5]);
    }
    expect(cube.getFaceAmount()).toBe(48);
  });

  test('the ends of a tube keep their hole, and a picture runs through them in one piece', async () => {
    const corners = [...centred(100), ...centred(100, 50), ...centred(40, 50), ...centred(40)];
    const walls = [0, 8].flatMap((first) => ring(4).flatMap(([a, b]) => [a, a + 4, b + 4, b].map((id) => id + first)));
    const tube = await makeGeometry(corners.flat(), walls);
    tube.setFaceUVs(new Float32Array(tube.getFaceAmount() * 8));
    tube.setFaceUVsUsed(true);
    const closed = await addPolygonsBasedOnPathsUsingRelations(tube, sortCoplanarPaths(rimsOf(tube), tube));
    expect(solidOf(closed)).toMatchObject({ closed: true, volume: 420_000 });
    const [faces, uvs] = [closed.getFaces(), closed.getFaceUVs() ?? []];
    const cornersOfCaps = [...faces.keys()].filter((at) => at >= tube.getFaces().length && faces[at] >= 0);
    const placesOnPicture = new Set(cornersOfCaps.map((at) => [faces[at], uvs[at * 2], uvs[at * 2 + 1]].join()));
    expect(placesOnPicture.size).toBe(closed.getVertexAmount());
  });

  test('a fine rim that crosses itself, as in folded scans, is closed', async () => {
    const turns = Array.from({ length: 500 }, (_, at) => ((at === 9 ? 12.5 : at) * Math.PI) / 250);
    const corners = [0, 50].flatMap((y) => turns.map((turn) => [Math.cos(turn) * 100, y, Math.sin(turn) * 100]));
    const walls = ring(500).flatMap(([a, b]) => [a, a + 500, b + 500, b]);
    const tube = await makeGeometry(corners.flat(), walls);
    const closed = await addPolygonsBasedOnPathsUsingRelations(tube, sortCoplanarPaths(rimsOf(tube), tube));
    expect(solidOf(closed).closed).toBe(true);
  });

  test('faces join into polygons, or only the allowed ones do', async () => {
    const cube = await makeCellCube(2);
    await createPolygonArray(cube);
    expect([cube.getPolygonAmount(), cube.getPolygonVertexIds().length]).toEqual([6, 54]);
    const selected = new Set<number>();
    await createPolygonArray(cube, { 4: true, 5: true }, selected);
    expect([cube.getPolygonAmount(), [...selected]]).toEqual([23, [4]]);
  });
});

describe('offsets', () => {
  const corner: Point[] = [...square(100).slice(0, 3)];
  const bluntSquare = [1, 0, 99, 0, 100, 1, 100, 99, 99, 100, 1, 100, 0, 99, 0, 1].flatMap((x, at, all): Point[] =>
    at % 2 === 0 ? [[x, 0, all[at + 1]]] : [],
  );
  test.each<[string, Point[], [number, number][], OffsetOptions, number, number[]]>([
    ['an edge with connections', corner, [[0, 1]], { addConnections: true }, 4, [500]],
    ['an edge to both sides', corner, [[0, 1]], { addConnections: true, useMirroredThickness: true }, 4, [1000]],
    ['an edge alone', corner, [[0, 1]], {}, 2, []],
    ['a corner', corner, ring(3).slice(0, 2), { addConnections: true }, 6, [975]],
    ['a square', square(100), ring(4), { addConnections: true }, 8, [1900, 8100]],
    ['a square outward', square(100).reverse(), ring(4), { thickness: -5 }, 8, [10_000, 2100]],
    ['corners that are less blunt than the wall is thick', bluntSquare, ring(8), {}, 12, [1898, 8100]],
  ])('%s', async (_, points, edges, options, edgeAmount, areas) => {
    const wall = await offsetProfile(makeProfile(points, edges), options, {});
    if (wall === 0) throw new Error('Cancelled');
    expect(wall.getEdgeAmount()).toBe(edgeAmount);
    expect(areasOfPolygons(fill(wall))).toEqual(areas);
  });

  const inner = square(30).map(([x, y, z]): Point => [x + 5, y, z + 5]);
  const strip: Point[] = [...square(40).slice(0, 2), [40, 0, 10], [0, 0, 10]];
  test.each<[string, Point[], [number, number][], WallOptions, number]>([
    ['a strip 10 wide', strip, ring(4), { thickness: 4.8 }, 4.8],
    ['a strip 10 wide', strip, ring(4), { thickness: 8 }, 4.9],
    ['a strip 10 wide, outward', strip, ring(4), { thickness: -8 }, -8],
    ['a square, which would turn over as a whole', square(10), ring(4), { thickness: 8 }, 4.9],
    ['a square around another, 5 mm away', [...square(40), ...inner], rings(4, 4), { thickness: 8 }, 4.9],
    ['an open strip, to both sides', strip, ring(4).slice(0, 3), { thickness: 8, useMirroredThickness: true }, 4.9],
  ])('the largest thickness: %s', (_, points, edges, options, most) => {
    expect(limitThickness(makeProfile(points, edges), options)).toBeCloseTo(most, 1);
  });

  test('a path that turns straight back stays finite, and a cancelled offset is 0', async () => {
    const hairpin = makeProfile([...corner, [100, 0, 40], [100, 0, 40]], ring(5).slice(0, 4));
    const wall = await offsetProfile(hairpin, {}, {});
    expect(wall ? wall.getVertices().every((vertex) => vertex.distanceTo(new Vector3()) < 200) : wall).toBe(true);
    expect(await offsetProfile(hairpin, {}, { aborting: true })).toBe(0);
  });
});

describe('tidying a sketch', () => {
  test.each([
    [true, true, false, 2],
    [true, false, false, 1],
    [false, true, false, 1],
    [true, true, true, 0],
  ])('inner edges %s, loose edges %s, cancelled %s', async (inner, loose, aborting, edgeDifference) => {
    const sketch = { geometry: makeProfile([...square(10), [20, 0, -5]], [...ring(4), [0, 2], [1, 4]]) };
    const plane = new ProfilePlane(false);
    checkIfCoplanar(sketch.geometry, plane);
    expect(await cleanProfileGeometry(sketch, plane, inner, loose, { aborting })).toMatchObject({ edgeDifference });
    expect(sketch.geometry.getEdgeAmount()).toBe(6 - edgeDifference);
  });

  test('doubles go, and curves follow their vertices', async () => {
    const geometry = makeProfile([...square(10), ...square(10)], [...rings(4, 4), [0, 4]], [[0, 4, 6, 3]]);
    await removeDuplicates({ geometry });
    expect([geometry.getVertexAmount(), geometry.getEdgeAmount()]).toEqual([4, 4]);
    expect(geometry.getSplines()[0].vertexIds).toEqual([0, 2, 3]);
  });

  test('of a picked corner, what is cut off may reach past points on its sides, but no other corner and no curve', () => {
    const dots: Point[] = [
      [4, 0, 0],
      [7, 0, 0],
      [7, 0, -5],
    ];
    const lines = [0, 4, 5, 1, 2, 3];
    const sketch = makeProfile(
      [...square(10), ...dots],
      ring(6).map(([a, b]) => [lines[a], lines[b]]),
      [[5, 6]],
    );
    sketch.computeVertexRings();
    sketch.getVertices()[0]._selected = true;
    selectPointsOnSides(sketch);
    const straight = new ProfileGeometry2();
    separateRawAndInterpolatedParts(sketch, straight, makeProfile([], []), true);
    expect([...straight.getVertexSelectionFlags()]).toEqual([1, 1, 0, 0, 0, 0]);
  });

  test('straight and curved parts, and curves that stay', () => {
    const sketch = makeProfile(square(10), [[0, 1]], [[1, 2, 3]], [[3, 2, 1]]);
    sketch.getSplines()[0].smoothness = 9;
    sketch.getArcs()[0]._selected = true;
    const [straight, curved, marked] = [new ProfileGeometry2(), makeProfile([], []), new Set<number>()];
    separateRawAndInterpolatedParts(sketch, straight, curved);
    expect([...straight.getVertexSelectionFlags()]).toEqual([1, 0]);
    expect(curved.getSplines()).toMatchObject([{ vertexIds: [2, 1, 0], smoothness: 9 }]);
    const semi = createSemiRawProfileGeometry(sketch, true, marked);
    expect([semi.getArcAmount(), semi.getSplines()[0].smoothness, marked.size, marked.has(0)]).toEqual([
      0,
      9,
      15,
      false,
    ]);
  });
});
