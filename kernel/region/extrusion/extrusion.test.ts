import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  Matrix4,
  SphereGeometry,
  Vector3,
} from 'three';
import { describe, expect, test } from 'vitest';
import { combineRecords } from '../../../libs/carve/core';
import {
  areasOfPolygons,
  makeBox,
  makeCellCube,
  makeGeometry,
  makeSoupMesh,
  prepare,
  solidOf,
} from '../../../tests/kernel/meshes';
import { makeProfile, type Point, ring, rings, square } from '../../../tests/kernel/profiles';
import { measure, startEngine, trianglesOf } from '../../../tests/kernel/solids';
import { checkSolid } from '../../base/solidCheck';
import { combineSolids } from '../../base/solids/booleans';
import { wrapOutlines } from '../../drawing/wrapping';
import type { Geometry, ProfileGeometry } from '../../geometry/contracts';
import { readVertex } from '../../geometry/meshElements';
import { Profile } from '../../geometry/profile';
import { addToGroup } from '../../mesh/grouping';
import { sortCoplanarPaths } from '../../profile/coplanarPaths';
import { cutIntersectingEdges } from '../../profile/crossings/edgeNetwork';
import { allLineIds, findLooseEdges, groupOfFace } from '../elements';
import { allIds } from '../idLists';
import { cutWithExtrusionQuads } from './cut';
import { extrudeFaces, type FaceExtrusionOptions } from './faceExtrusion';
import { type FindGround, groundOf } from './ground';
import { extrudeMeshEdges, extrudeSketchLines, listPaths, straightenLines } from './lineExtrusion';
import type { MovingMesh } from './meshDraft';
import { overlapsOtherFaces } from './overlaps';
import { measureNormal, PickedSurface } from './pickedSurface';
import { extrudeSortedProfilePartsUsingRelations } from './sketchSolid';
import { buildPathSweep } from './sweep';
import { splitVertices } from './vertexSplit';

const [TOP, FRONT] = [3, 5];
const engine = await startEngine();

function place(moving: MovingMesh, ...distances: [number, number?]) {
  moving.moveTo(...distances);
  return prepare(moving.geometry);
}

function expectSolid(geometry: Geometry, volume: number, counts = {}) {
  const report = solidOf(geometry);
  expect({ ...report, volume: Math.round(report.volume) }).toMatchObject({ closed: true, volume, ...counts });
}

/** With the cut, where the faces run into others. */
async function extrude(source: Geometry, faces: number[], distance: number, options: FaceExtrusionOptions = {}) {
  const surface = new PickedSurface(source, faces);
  const moving = extrudeFaces(surface, options);
  const geometry = await place(moving, distance);
  if (options.isInset || !(await overlapsOtherFaces(geometry, moving.movingFaces))) return geometry;
  const cut = await cutWithExtrusionQuads(surface, options, distance, async (mesh_a, mesh_b, operation) =>
    combineRecords(combineSolids, engine, { mesh_a, mesh_b, operation }),
  );
  return prepare(cut.geometry);
}

const surfaceOf = (geometry: Geometry) => Math.round(areasOfPolygons(geometry).reduce((sum, area) => sum + area));

const rectangle = (width: number, depth: number, x = 0, z = 0): Point[] => [
  [x, 0, z],
  [x + width, 0, z],
  [x + width, 0, z + depth],
  [x, 0, z + depth],
];

const roundedSquare = (size: number, radius: number, at = 0): Point[] =>
  Array.from({ length: 32 }, (_, step) => {
    const [quarter, angle] = [Math.floor(step / 8), ((Math.floor(step / 8) + (step % 8) / 7) * Math.PI) / 2];
    const [x, z] = [quarter % 3 === 0, quarter < 2].map((isFar) => at + (isFar ? size - radius : radius));
    return [x + radius * Math.cos(angle), 0, z + radius * Math.sin(angle)];
  });

const toothed = ring(96).map(([at]): Point => {
  const [radius, angle] = [at % 2 ? 12 : 18, (at * Math.PI) / 48];
  return [50 + radius * Math.cos(angle), 0, 50 + radius * Math.sin(angle)];
});

const fromAbove = (...corners: [x: number, z: number][]) => corners.map(([x, z]): Point => [x, 0, z]);
const slotted = fromAbove([0, 0], [60, 0], [60, 40], [34, 40], [34, 12], [26, 12], [26, 30], [0, 30]);

/** 10 thick, with the other outlines as holes. */
async function makePlate(...outlines: Point[][]) {
  const sketch = makeProfile(outlines.flat(), rings(...outlines.map(({ length }) => length)));
  const raw = straightenLines(sketch, allLineIds(sketch));
  const options = { isFillTop: true, isFillBottom: true, isFillHoles: false };
  return place(extrudeSortedProfilePartsUsingRelations(raw, sortCoplanarPaths(listPaths(raw), raw), options), 10);
}

describe('faces', () => {
  test.each<[string, number[], number, FaceExtrusionOptions, number, object]>([
    ['one side', [TOP], 20, {}, 1_200_000, { vertices: 12, faces: 10 }],
    ['two sides together', [TOP, FRONT], 10, {}, 1_141_421, { faces: 12 }],
    ['two sides joined', [TOP, FRONT], 10, { isIndividual: true, isJoined: true }, 1_205_000, { faces: 15 }],
    ['each side', allIds(6), 5, { isIndividual: true }, 1_300_000, { vertices: 32, faces: 30 }],
    ['all joined', allIds(6), 5, { isIndividual: true, isJoined: true }, 1_315_167, { vertices: 24, faces: 26 }],
    ['all joined, pushed in', allIds(6), -5, { isIndividual: true, isJoined: true }, 729_000, { faces: 6 }],
    ['normals that cancel out', allIds(6), 5, {}, 1_331_000, { vertices: 8 }],
  ])('%s of a cube', async (_, faces, distance, options, volume, counts) => {
    expectSolid(await extrude(await makeCellCube(1), faces, distance, options), volume, counts);
  });

  test.each([5, -5])('a sheet becomes a solid at %d', async (distance) => {
    expectSolid(await extrude(await makeCellCube(1, (side) => side !== TOP), [0], distance), 50_000);
  });

  test.each([0, Math.PI / 6])('a side that is pushed in leaves no rim, turned by %d', async (angle) => {
    const cube = await makeCellCube(1);
    cube.applyMatrixTopology(new Matrix4().makeRotationX(angle).multiply(new Matrix4().makeRotationZ(angle)));
    const pushed = await extrude(cube, [TOP], -20);
    expectSolid(pushed, 800_000);
    expect(surfaceOf(pushed)).toBe(52_000);
  });

  test('a pot gets a hole, and fills up again', async () => {
    const pot = await extrude(await extrude(await makeCellCube(1), [TOP], 10, { isInset: true }), [TOP], -90);
    expectSolid(pot, 424_000, { faces: 14 });
    expectSolid(await extrude(await extrude(pot, [TOP], 30, { isInset: true }), [TOP], -15), 420_000);
    const filled = await extrude(pot, [10], 85);
    expectSolid(filled, 1_000_000);
    expect(surfaceOf(filled)).toBe(60_000);
  });

  test.each([20, -20])('moved by %d, a face cuts no other part of its group', async (distance) => {
    const group = await makeBox(100);
    await addToGroup(group, await makeBox(100, 50, 50, 50), false);
    const moved = await extrude(group.geometry, [0], distance);
    const reports = [0, 1].map((part) => {
      const faces = allIds(moved.getFaceAmount()).filter((face) => groupOfFace(moved, face) === part);
      const corners = faces.flatMap((face) => [...moved.getFaces().subarray(face * 4, face * 4 + 4)]);
      const { closed, volume } = checkSolid(moved.getVertices(), corners);
      return { closed, volume: Math.round(volume) };
    });
    expect(reports).toEqual([
      { closed: true, volume: 1_000_000 + 10_000 * distance },
      { closed: true, volume: 1_000_000 },
    ]);
  });

  test('a hole along the lines of a grid is found', async () => {
    expectSolid(await extrude(await makeCellCube(4), [TOP * 16 + 5], -120), 937_500);
  });

  test.each([
    ['an L', 2, [0, 1, 2], 10, 3900],
    ['a fine grid', 10, allIds(100), 15, 4900],
  ])('the inset of %s turns no face over', async (_, cells, places, distance, area) => {
    const faces = places.map((at) => TOP * cells * cells + at);
    const inset = await extrude(await makeCellCube(cells), faces, distance, { isInset: true });
    const areas = faces.map((face) => measureNormal(inset, face, new Vector3()).y / 2);
    expect(Math.min(...areas)).toBeGreaterThan(0);
    expect(areas.reduce((sum, one) => sum + one)).toBeCloseTo(area);
  });

  test('an inset numbers its vertices from a corner on, as lessons know them', async () => {
    const halves = await makeGeometry([50, 0, 0, 100, 0, 0, 0, 0, 100, 0, 0, 0], [0, 3, 2, -1, 0, 2, 1, -1]);
    const inset = await extrude(halves, [0, 1], 10, { isInset: true });
    expect([...inset.getVertices().subarray(12, 15)]).toEqual([10, 0, 10]);
  });

  test.each<[string, () => Promise<Geometry>, number, number]>([
    ['a strip stops just before its sides meet', () => makePlate(rectangle(60, 4)), 5, 0.2],
    ['a hole stops it, too', () => makePlate(rectangle(100, 100), rectangle(20, 20, 10, 40)), 8, 7202],
    ['round corners drop out on the way', () => makePlate(roundedSquare(100, 5)), 10, 6400],
    [
      'lines that would cross are laid anew',
      () => makeCellCube(5, (side, ...cell) => side === TOP && `${cell}` === '2,2'),
      19,
      480,
    ],
  ])('the inset of a top goes as far as it can: %s', async (_, makeSolid, distance, area) => {
    const solid = await makeSolid();
    const up = allIds(solid.getFaceAmount()).filter((face) => measureNormal(solid, face, new Vector3()).y > 0);
    for (const options of [{ isInset: true }, { useSideExtrusion: true }]) {
      const moving = extrudeFaces(new PickedSurface(solid, up), options);
      moving.moveTo(options.isInset ? distance : -distance);
      const { geometry, faceIds } = moving.settle();
      const areas = Array.from(faceIds, (face) => measureNormal(geometry, face, new Vector3()).y / 2);
      expect(Math.min(...areas)).toBeGreaterThan(0);
      expect(areas.reduce((sum, one) => sum + one)).toBeCloseTo(area, 0);
      const [before, after] = [solid, await prepare(geometry)];
      expect(surfaceOf(after)).toBe(surfaceOf(before));
      expect(solidOf(after)).toMatchObject({ closed: solidOf(before).closed });
    }
  });

  test.each<[string, Point[][], number, number]>([
    ['holes', [rectangle(100, 100), rectangle(20, 20, 10, 40), roundedSquare(30, 5, 60)], 12, 124 * 124 - 6 * 6],
    ['a hole with teeth, long after it has closed', [rectangle(100, 100), toothed], 20, 140 * 140],
    ['a slot', [slotted], 5, 70 * 40 + 36 * 10],
    ['a notch', [fromAbove([0, 0], [60, 0], [60, 40], [34, 40], [30, 10], [26, 40], [0, 40])], 5, 70 * 50],
    [
      'the way into a hollow, which it keeps',
      [fromAbove([0, 0], [60, 0], [60, 10], [10, 10], [10, 30], [20, 30], [20, 14], [30, 14], [30, 40], [0, 40])],
      3,
      66 * 16 + 36 * 30 - 4 * 14,
    ],
  ])('a top that grows outwards closes %s', async (_, outlines, distance, area) => {
    const plate = await makePlate(...outlines);
    const up = allIds(plate.getFaceAmount()).filter((face) => measureNormal(plate, face, new Vector3()).y > 0);
    const moving = extrudeFaces(new PickedSurface(plate, up), { useSideExtrusion: true });
    moving.moveTo(distance);
    const { geometry, faceIds } = moving.settle();
    const areas = Array.from(faceIds, (face) => measureNormal(geometry, face, new Vector3()).y / 2);
    expect(Math.min(...areas)).toBeGreaterThan(1);
    expect(areas.reduce((sum, one) => sum + one)).toBeCloseTo(area, 2);
    const [before, after] = [solidOf(plate), solidOf(await prepare(geometry))];
    expect(after).toMatchObject({ closed: true, volume: expect.closeTo(before.volume, 2) });
  });

  test.each([
    ['a notch beside faces that were not picked', ['0,1'], 14, 128 * 128],
    ['holes that touch', ['1,1', '2,2'], 3, 106 * 106 - 2 * 19 * 19],
  ])('some cells of a top grow over %s', async (_, left, distance, area) => {
    const cube = await makeCellCube(4);
    const cells = allIds(16).filter((cell) => !left.includes(`${cell >> 2},${cell % 4}`));
    const surface = new PickedSurface(
      cube,
      cells.map((cell) => TOP * 16 + cell),
    );
    const moving = extrudeFaces(surface, { useSideExtrusion: true });
    moving.moveTo(distance);
    const { geometry, faceIds } = moving.settle();
    const areas = Array.from(faceIds, (face) => measureNormal(geometry, face, new Vector3()).y / 2);
    expect(areas.reduce((sum, one) => sum + one)).toBeCloseTo(area, 2);
    expectSolid(await prepare(geometry), 1_000_000);
  });

  const ofLibrary = (shape: BufferGeometry) => async () => (await makeSoupMesh(shape)).geometry;
  const sideOfCone = ({ x, z }: Vector3) => Math.floor((Math.atan2(x, z) * 12) / Math.PI);
  const inset = { isInset: true };

  test.each<[string, () => Promise<Geometry>, (normal: Vector3, at: Vector3) => boolean, FaceExtrusionOptions, number]>(
    [
      [
        'around the tip of a cone',
        ofLibrary(new ConeGeometry(50, 100, 24)),
        (normal) => normal.y > 0 && sideOfCone(normal) !== 0,
        inset,
        1,
      ],
      [
        'until two sides of a cone are used up',
        ofLibrary(new ConeGeometry(50, 100, 24)),
        (normal) => normal.y < -0.9 || [5, 6].includes(sideOfCone(normal)),
        inset,
        15,
      ],
      [
        'until the front of a plate is used up',
        ofLibrary(new BoxGeometry(100, 10, 100)),
        ({ y, z }) => y > 0.9 || z > 0.9,
        inset,
        15,
      ],
      [
        'over a slot beside an arm',
        () => makePlate(fromAbove([0, 0], [60, 0], [60, 40], [34, 40], [34, 16], [26, 16], [26, 40], [0, 40])),
        ({ y, z }, at) => y > 0.9 || (z > 0.9 && at.z > 39 && at.x < 30),
        { useSideExtrusion: true },
        5,
      ],
    ],
  )('the border of several sides stays on the surface: %s', async (_, makeSolid, isPicked, options, distance) => {
    const solid = await makeSolid();
    const picked = allIds(solid.getFaceAmount()).filter((face) =>
      isPicked(measureNormal(solid, face, new Vector3()).normalize(), readVertex(solid, solid.getFaces()[face * 4])),
    );
    const moving = extrudeFaces(new PickedSurface(solid, picked), options);
    moving.moveTo(distance);
    const { closed, volume } = solidOf(moving.settle().geometry);
    expect(closed).toBe(true);
    expect(Math.abs(volume / solidOf(solid).volume - 1)).toBeLessThan(0.01);
  });

  test('a side that has no more room for its inset does not stop the others', async () => {
    const bar = await makePlate(rectangle(60, 4));
    const moving = extrudeFaces(new PickedSurface(bar, allIds(bar.getFaceAmount())), {
      isInset: true,
      isIndividual: true,
    });
    moving.moveTo(3);
    const { geometry, faceIds } = moving.settle();
    const areas = Array.from(faceIds, (face) => Math.round(measureNormal(geometry, face, new Vector3()).length() / 2));
    expect(areas.sort((a, b) => a - b)).toEqual([0, 0, 0, 0, 54 * 4, 54 * 4]);
  });

  test('faces without area and edges with three faces give numbers', async () => {
    const source = await makeGeometry(
      [0, 0, 0, 9, 0, 0, 0, 9, 0, 0, 0, 9, 4, 0, 0],
      [0, 1, 2, -1, 1, 0, 3, -1, 0, 1, 4, -1],
    );
    for (const options of [{}, { isInset: true }, { isIndividual: true, isJoined: true }, { useVertexNormals: true }]) {
      const moving = extrudeFaces(new PickedSurface(source, [0, 1, 2]), options);
      expect((await place(moving, 1)).getVertices().every(Number.isFinite)).toBe(true);
    }
  });

  test('a sweep leaves along the normal, and keeps the hole of a ring', async () => {
    const path = [new Vector3(200, 0, 0), new Vector3(250, 0, 0)];
    const options: FaceExtrusionOptions = {
      useFaceNormals: true,
      sweep: (...contour) => buildPathSweep(path, ...contour),
    };
    expectSolid(await extrude(await makeCellCube(1), [TOP], 1, options), 1_500_000);
    const frame = [0, 1, 2, 3, 5, 6, 7, 8].map((at) => TOP * 9 + at);
    expectSolid(await extrude(await makeCellCube(3), frame, 1, options), 1_444_444);
  });
});

describe('whether a face runs into another', () => {
  const triangle = [0, 0, 0, 40, 0, 20, 20, 0, 40];

  test.each<[string, other: number[], boolean]>([
    ['through its middle', [20, -10, 20, 20, 10, 20, 25, 10, 22], true],
    ['past one of its sides', [35, -10, 35, 35, 10, 35, 40, 10, 40], false],
    ['on it with the tip', [20, 0, 20, 20, 10, 20, 25, 10, 22], false],
    ['beside it in its plane', [31, 0, 31, 60, 0, 40, 40, 0, 60], false],
    ['over it in its plane', [20, 0, 20, 60, 0, 40, 40, 0, 60], true],
    ['over it in its plane, turned over', [20, 0, 20, 40, 0, 60, 60, 0, 40], true],
    ['above it', [0, 0.01, 0, 40, 0.01, 20, 20, 0.01, 40], false],
    ['from its corner up', [0, 0, 0, 40, 10, 20, 20, 10, 40], false],
    ['from its corner through it', [0, 0, 0, 20, 10, 20, 20, -10, 20], true],
  ])('%s', async (_, other, expected) => {
    const geometry = await makeGeometry([...triangle, ...other], [0, 1, 2, -1, 3, 4, 5, -1]);
    expect([await overlapsOtherFaces(geometry, [0]), await overlapsOtherFaces(geometry, [1])]).toEqual([
      expected,
      expected,
    ]);
  });
});

test.each([20, 150])('a corner that is split by %d keeps the shape', async (distance) => {
  const split = await place(splitVertices(await makeCellCube(1), [0]), distance);
  expectSolid(split, 1_000_000, { vertices: 11, faces: 15 });
  expect(areasOfPolygons(split)).toEqual(Array(6).fill(10_000));
});

test('an open border grows a rim that is wound like its faces', async () => {
  const box = await makeCellCube(1, (side) => side === TOP);
  await box.populateEdges();
  const rimmed = await place(extrudeMeshEdges(box, findLooseEdges(box), { isInset: true }), 10);
  expect([5, 6, 7, 8].map((face) => measureNormal(rimmed, face, new Vector3()).y / 2)).toEqual([900, 900, 900, 900]);
});

describe('sketches', () => {
  function extrudeSketch(sketch: ProfileGeometry, distance: number, depth?: number, findGround?: FindGround) {
    const raw = straightenLines(sketch, allLineIds(sketch));
    const options = { isFillTop: true, isFillBottom: true, isFillHoles: depth !== undefined, findGround };
    const moving = extrudeSortedProfilePartsUsingRelations(raw, sortCoplanarPaths(listPaths(raw), raw), options);
    moving.moveTo(-distance);
    moving.moveTo(0);
    return place(moving, distance, depth);
  }

  test('an inset copy lies inside, whichever way the outline runs', () => {
    for (const points of [square(40), square(40).reverse()]) {
      const sketch = makeProfile(points, ring(4));
      const { geometry, moveTo } = extrudeSketchLines(sketch, allLineIds(sketch), { isInset: true });
      moveTo(5);
      expect(geometry.getEdges().filter((edge) => edge.selectOnToolFinalization)).toHaveLength(4);
      expect(geometry.getEdgeAmount()).toBe(12);
      expect(new Set(geometry.getVertices().map(({ x }) => Math.round(x)))).toEqual(new Set([0, 5, 35, 40]));
    }
  });

  test.each<[FaceExtrusionOptions, number]>([
    [{ useSideExtrusion: true }, 5],
    [{ isInset: true }, -5],
  ])('a copy that lies outside closes a slot, by %o', async (options, distance) => {
    const sketch = makeProfile(slotted, ring(slotted.length));
    const { geometry, moveTo } = extrudeSketchLines(sketch, allLineIds(sketch), options);
    moveTo(distance);
    await cutIntersectingEdges(geometry);
    const vertices = geometry.getVertices();
    const copy = geometry.getEdges().filter((edge) => edge.selectOnToolFinalization);
    const corners = copy.map(({ a }) => [vertices[a].x, vertices[a].z].map(Math.round).join());
    expect(corners.sort()).toEqual(['-5,-5', '-5,35', '29,35', '29,45', '65,-5', '65,45']);
  });

  test.each([
    ['stops just before its sides meet', rectangle(100, 60), 35, [29.9, 70.1]],
    ['of long lines goes as far, too', rectangle(300, 10), 4.8, [4.8, 295.2]],
    ['leaves out round corners that it has no room for', roundedSquare(100, 5), 10, [10, 90]],
  ])('an inset copy %s', async (_, points, distance, xs) => {
    const sketch = makeProfile(points, ring(points.length));
    const { geometry, moveTo } = extrudeSketchLines(sketch, allLineIds(sketch), { isInset: true });
    moveTo(distance);
    await cutIntersectingEdges(geometry);
    const copy = geometry.getEdges().filter((edge) => edge.selectOnToolFinalization);
    expect(copy).toHaveLength(4);
    const found = new Set(copy.map(({ a }) => Math.round(geometry.getVertices()[a].x * 10) / 10));
    expect([...found].sort((a, b) => a - b)).toEqual(xs);
  });

  test.each([
    ['a hole', 5, undefined, 6000],
    ['a hole, downwards', -5, undefined, 6000],
    ['a pocket', 5, 2, 6800],
    ['a pocket, downwards', -5, 2, 6800],
  ])('a square with %s', async (_, distance, depth, volume) => {
    const hole = square(20, 10).map(([x, y, z]): [number, number, number] => [x, y, z + 10]);
    const sketch = makeProfile([...square(40), ...hole], rings(4, 4));
    expectSolid(await extrudeSketch(sketch, distance, depth), volume);
  });

  test('flat outlines on the floor and on a ramp both go up, by no more than asked for', async () => {
    const ramp = square(40).map(([x, y, z]): Point => [50 + x * 0.8, y + x * 0.6, z]);
    const solid = await extrudeSketch(makeProfile([...square(40), ...ramp], rings(4, 4)), 5);
    const heights = allIds(solid.getVertexAmount()).map((id) => readVertex(solid, id).y);
    expect([Math.min(...heights), Math.max(...heights)]).toEqual([0, 28]);
    expectSolid(solid, 16_000);
  });

  /** The least and the greatest distance from the y axis. */
  function measureReach(solid: Geometry): number[] {
    const points = allIds(solid.getVertexAmount()).map((id) => readVertex(solid, id));
    const distances = points.map(({ x, z }) => Math.round(Math.hypot(x, z)));
    return [Math.min(...distances), Math.max(...distances)];
  }

  /** Twelve points of a rectangle that lies around the y axis, 40 mm away from it. */
  const wrapAround = (turn: number, width: number, height: number) =>
    [-0.5, -0.25, 0, 0.25, 0.5, 0.5, 0.5, 0.25, 0, -0.25, -0.5, -0.5].map((x, at): Point => {
      const angle = turn + (x * width) / 40;
      const y = [-0.5, -0.5, -0.5, -0.5, -0.5, 0, 0.5, 0.5, 0.5, 0.5, 0.5, 0][at];
      return [40 * Math.sin(angle), y * height, 40 * Math.cos(angle)];
    });

  test.each([
    ['outwards', 0, 5, [40, 45]],
    ['outwards at the back, too', 3, 5, [40, 45]],
    ['inwards', 3, -2, [38, 40]],
  ])('letters on a cylinder keep their holes and go %s', async (_, turn, distance, reach) => {
    const letters = [wrapAround(turn, 20, 14), wrapAround(turn, 8, 6), wrapAround(turn + 0.5, 3, 14)];
    const solid = await extrudeSketch(makeProfile(letters.flat(), rings(12, 12, 12)), distance);
    const { closed, outward, vertices, edges, faces } = solidOf(solid);
    expect({ closed, outward, euler: vertices - edges + faces }).toEqual({ closed: true, outward: true, euler: 2 });
    expect(measureReach(solid)).toEqual(reach);
  });

  test('without a solid, letters on a cylinder go outwards, too', () => {
    const sketch = makeProfile([...wrapAround(3.5, 20, 14), ...wrapAround(4, 3, 14)], rings(12, 12));
    const { geometry, moveTo } = extrudeSketchLines(sketch, allLineIds(sketch), {});
    moveTo(5);
    const distances = geometry.getVertices().map(({ x, z }) => Math.round(Math.hypot(x, z)));
    expect(distances).toEqual([...Array(24).fill(40), ...Array(24).fill(45)]);
  });

  // The outline alone would also fit a body that is hollow where this one is round.
  test.each([
    ['a cylinder', 1, 20, [40, 45]],
    ['the inside of a pipe', -1, 20, [35, 40]],
    ['a cylinder, so small that it is flat,', 1, 1.5, [40, 45]],
  ])('a circle on %s grows out of it', async (_, side, radius, reach) => {
    const sketch = makeProfile(
      ring(48).map(([at]): Point => {
        const [x, y] = [radius * Math.cos((at * Math.PI) / 24), radius * Math.sin((at * Math.PI) / 24)];
        return [x, y, Math.sqrt(40 ** 2 - x ** 2)];
      }),
      ring(48),
    );
    const body = await makeSoupMesh(new CylinderGeometry(40, 40, 100, 128, 1, true).scale(side, 1, 1));
    const findGround = groundOf(new Profile(sketch), [body]);
    expect(findGround([new Vector3(0, 0, 39)])).toEqual([]);
    const solid = await extrudeSketch(sketch, 5, undefined, findGround);
    expect(measureReach(solid)).toEqual(reach);
    expect(solidOf(solid).volume / (5 * Math.PI * radius ** 2)).toBeCloseTo(1, 1);
  });

  test('a circle that is sunk into a ball reaches up to its top: a cut leaves no film over it', async () => {
    const circle = ring(24).map(([at]): Point => {
      const angle = (at * Math.PI) / 12;
      return [10 * Math.cos(angle), 10 * Math.sin(angle), Math.sqrt(50 ** 2 - 10 ** 2)];
    });
    const sketch = makeProfile(circle, ring(24));
    const ball = await makeSoupMesh(new SphereGeometry(50, 64, 48));
    const solid = await extrudeSketch(sketch, -2, undefined, groundOf(new Profile(sketch), [ball]));
    const heights = allIds(solid.getVertexAmount()).map((id) => readVertex(solid, id).z);
    expect(Math.min(...heights)).toBeCloseTo(47, 1);
    expect(Math.max(...heights)).toBeGreaterThan(50);
  });

  test('a sketch on the back of a box goes to the front, as in every lesson that was recorded so far', async () => {
    const box = await makeSoupMesh(new BoxGeometry(200, 200, 200));
    const sketch = makeProfile(
      square(40).map(([x, , z]): Point => [x, z, -100]),
      ring(4),
    );
    const solid = await extrudeSketch(sketch, 5, undefined, groundOf(new Profile(sketch), [box]));
    expect(new Set(allIds(solid.getVertexAmount()).map((id) => readVertex(solid, id).z))).toEqual(new Set([-100, -95]));
  });

  const slanted = () => new BoxGeometry(100, 100, 100).rotateY(3.6);
  test.each([
    ['raised from a slanted side at the back', slanted, 0.8],
    ['sunk into a slanted side at the back', slanted, -0.6],
    ['raised from a corner of a coarse ball', () => new SphereGeometry(50, 32, 16).rotateY(3.6), 0.8],
    ['sunk into a corner of a coarse ball', () => new SphereGeometry(50, 32, 16).rotateY(3.6), -0.6],
  ])('a circle that is %s becomes one body with it', async (_, makeBody, distance) => {
    const body = await makeSoupMesh(makeBody());
    const out = new Vector3(0, 0, 1).applyAxisAngle(new Vector3(0, 1, 0), 3.6);
    const across = new Vector3(out.z, 0, -out.x);
    const drawn = ring(24).map(([at]) => {
      const angle = (at * Math.PI) / 12;
      return new Vector3(0, 4 * Math.sin(angle), 0).addScaledVector(across, 4 * Math.cos(angle));
    });
    const [outline] = wrapOutlines(body, [drawn], out);
    const sketch = makeProfile(
      outline.slice(1).map(({ x, y, z }): Point => [x, y, z]),
      ring(outline.length - 1),
    );
    const solid = await extrudeSketch(sketch, distance, undefined, groundOf(new Profile(sketch), [body]));
    const [whole, part] = [body.geometry, solid].map(trianglesOf);
    const result = combineSolids(engine, whole, part, distance > 0 ? 'UNION' : 'A_MINUS_B');
    expect(result.positions.length / 3 - result.triangles.length / 6, 'Euler number').toBe(2);
    expect((measure(result).volume - measure(whole).volume) / distance).toBeGreaterThan(40);
  });

  test.each([
    ['is a hole', -1, 0],
    ['that runs the same way is a body of its own', 1, 4],
  ])('a flat ring above another one %s', async (_, way, euler) => {
    const circle = (radius: number, turn: number) =>
      ring(24).map(([at]): Point => {
        const angle = (turn * at * Math.PI) / 12;
        return [radius * Math.cos(angle), Math.sqrt(50 ** 2 - radius ** 2), radius * Math.sin(angle)];
      });
    const sketch = makeProfile([...circle(20, 1), ...circle(10, way)], rings(24, 24));
    const { closed, vertices, edges, faces } = solidOf(await extrudeSketch(sketch, 5));
    expect({ closed, euler: vertices - edges + faces }).toEqual({ closed: true, euler });
  });
});
