import { Matrix4 } from 'three';
import { expect, test } from 'vitest';
import { areasOfPolygons, makeCellCube, prepare, solidOf } from '../../../tests/kernel/meshes';
import { makeProfile, type Point, rings } from '../../../tests/kernel/profiles';
import { makeRandom } from '../../../tests/kernel/random';
import { Geometry } from '../../geometry/geometry';
import { Group } from '../../geometry/group';
import { cutUsingProfile } from './cutUsingProfile';

/** Loops on the top of the cube, each as x, z, x, z and so on; one of two points is a line. */
async function cut(geometry: Geometry, loops: number[][], { y = 100, matrix = new Matrix4(), aborting = false } = {}) {
  const points = loops.flat().flatMap((x, at, all): Point[] => (at % 2 === 0 ? [[x, y, all[at + 1]]] : []));
  const raw = makeProfile(points, rings(...loops.map(({ length }) => length / 2)));
  const out = new Geometry();
  return { out, isCut: await cutUsingProfile({ geometry, matrix }, { matrix }, raw, out, { aborting }) };
}

const box = (x: number, z: number, size: number) => [x, z, x + size, z, x + size, z + size, x, z + size];

function expectWholeCube(out: Geometry): number[] {
  const areas = areasOfPolygons(out);
  expect(solidOf(out)).toMatchObject({ closed: true, volume: expect.closeTo(1e6) });
  expect(areas.reduce((sum, area) => sum + area)).toBeCloseTo(60_000, 1);
  return areas;
}

test.each([
  ['a square', [box(30, 30, 40)], 7, 12],
  ['a line right across', [[50, -20, 50, 120]], 7, 10],
  ['a line from side to side, a little short', [[50, 0.03, 50, 99.98]], 7, 10],
  ['the diagonal', [[0, 0, 100, 100]], 7, 8],
  ['three squares in a row', [10, 40, 70].map((x) => box(x, 40, 20)), 9, 20],
  ['a square over a corner', [box(80, 80, 40)], 7, 11],
  ['a square in a corner', [box(0, 0, 40)], 7, 11],
  ['two squares that cross, and a loose line', [box(10, 10, 40), box(30, 30, 40), [80, 80, 90, 90]], 9, 18],
])('%s', async (_, loops, polygons, vertices) => {
  const matrix = new Matrix4().makeRotationZ(1).setPosition(5, 6, 7);
  const { out, isCut } = await cut(await makeCellCube(1), loops, { matrix });
  expect([isCut, expectWholeCube(out).length, out.getVertexAmount()]).toEqual([true, polygons, vertices]);
});

test.each([
  ['beside the cube', [box(130, 30, 40)], {}],
  ['above it', [box(30, 30, 40)], { y: 101 }],
  ['along its edges', [box(0, 0, 100)], {}],
  ['that ends inside', [[50, -20, 50, 50]], {}],
  ['that is cancelled', [box(30, 30, 40)], { aborting: true }],
])('a sketch %s is no cut', async (_, loops, options) => {
  expect((await cut(await makeCellCube(1), loops, options)).isCut).toBe(false);
});

test('a hidden part is not cut unseen', async () => {
  const cube = await makeCellCube(1);
  const root = new Group();
  root.populateChildrenFromIndex(1);
  root._children[0]._visible = false;
  cube._groupObject = root;
  expect((await cut(cube, [box(30, 30, 40)])).isCut).toBe(false);
});

test('colours and texture coordinates follow the surface', async () => {
  const cube = await makeCellCube(1);
  const uvsOf = (mesh: Geometry) =>
    [...mesh.getFaces()].flatMap((id) =>
      id < 0 ? [0, 0] : [0, 2].map((axis) => mesh.getVertices()[id * 3 + axis] / 100),
    );
  cube.setVertexColors(Float32Array.from(cube.getVertices(), (value) => value / 100));
  cube.setVertexColorsUsed(true);
  cube.setFaceUVs(Float32Array.from(uvsOf(cube)));
  cube.setFaceUVsUsed(true);
  const { out } = await cut(cube, [box(80, 30, 40)]);
  expect([...(out.getVertexColors() ?? [])]).toEqual(
    [...out.getVertices()].map((value) => expect.closeTo(value / 100)),
  );
  expect([...(out.getFaceUVs() ?? [])]).toEqual(uvsOf(out).map((value) => expect.closeTo(value)));
});

test.each([1, 2, 3])('cut upon cut leaves the cube whole: seed %i', async (seed) => {
  const random = makeRandom(seed);
  let cube = await makeCellCube(4);
  for (let round = 0; round < 4; round++) {
    const loop = Array.from({ length: 10 }, () => (round % 2 ? random() * 140 - 20 : Math.floor(random() * 9) * 12.5));
    const { out, isCut } = await cut(cube, [loop]);
    expect(isCut).toBe(true);
    expectWholeCube(out);
    cube = await prepare(out);
  }
});
