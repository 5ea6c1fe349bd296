import { describe, expect, test } from 'vitest';
import { makeCellCube, makeGeometry, solidOf } from '../../../tests/kernel/meshes';
import { makeProfile, type Point, rings, square } from '../../../tests/kernel/profiles';
import { Mesh } from '../../geometry/mesh';
import { Profile } from '../../geometry/profile';
import { createRegionParameters } from '../../gizmos/regionParameters';
import { type ConnectSettings, connectPaths, findPathPair, hasFacesOnBothSides } from './connectPaths';

const SETTINGS: ConnectSettings = {
  level: 1,
  profileOffset: 0.5,
  profileWeight: 0.5,
  fillPolygons: true,
  fillEdges: true,
  fillCorners: true,
  isSkipped: () => false,
};

const loop = (count: number, z: number, shift = 0, sense = 1): Point[] =>
  Array.from({ length: count }, (_, at): Point => {
    const turn = ((sense * at + shift) * 2 * Math.PI) / count;
    return [20 * Math.cos(turn), 20 * Math.sin(turn), z];
  });

function connectSketch(points: Point[], edges: [number, number][], settings: Partial<ConnectSettings> = {}) {
  const sketch = new Profile(makeProfile(points, edges));
  const pair = findPathPair(sketch, createRegionParameters());
  return pair && connectPaths(sketch, pair, { ...SETTINGS, ...settings });
}

describe('two outlines of a sketch', () => {
  const loops = [...loop(8, -50), ...loop(8, 50)];

  test('are joined by a band of quads, also by a curved one', () => {
    const squares = connectSketch([...square(40), ...square(40).map(([x, , z]): Point => [x, 100, z])], rings(4, 4));
    expect(squares && solidOf(squares)).toMatchObject({ vertices: 8, faces: 4 });
    const curved = connectSketch(loops, rings(8, 8), { level: 3 });
    expect(curved && solidOf(curved)).toMatchObject({ vertices: 32, faces: 24 });
  });

  test.each([
    ['drawn the other way round', loop(8, 50, 0, -1)],
    ['begun elsewhere', loop(8, 50, 3)],
  ])('look outwards and are not twisted when one is %s', (_, second) => {
    const band = connectSketch([...loop(8, -50), ...second], rings(8, 8));
    // Seen from the middle, the band has two thirds of the volume below it.
    expect(band && solidOf(band).volume).toBeCloseTo((113_137 * 2) / 3, -1);
  });

  test('get fans at open ends, and must have as many points as each other', () => {
    const row = (z: number) => Array.from({ length: 5 }, (_, at): Point => [at * 10, 0, z]);
    const edges = [0, 1, 2, 3, 5, 6, 7, 8].map((at): [number, number] => [at, at + 1]);
    const band = connectSketch([...row(0), ...row(100)], edges, { level: 3 });
    expect(band && solidOf(band).faces).toBe(12 + 4);
    expect(connectSketch([...loop(8, 0), ...loop(9, 100)], rings(8, 9))).toBeUndefined();
  });
});

test('two solids become one between facing sides that are taken away', async () => {
  const cube = await makeCellCube(1);
  const apart = cube.getVertices().map((value, at) => (at % 3 === 0 ? value + 150 : value));
  const both = await makeGeometry(
    [...cube.getVertices(), ...apart],
    [...cube.getFaces(), ...cube.getFaces().map((vertex) => vertex + 8)],
  );
  const mesh = new Mesh(both);
  const facing = [1, 6];
  const region = { ...createRegionParameters(), _mesh: mesh, _selectedPolygonIds: facing };
  expect(hasFacesOnBothSides(both, region)).toBe(true);
  const pair = findPathPair(mesh, region);
  if (!pair) throw new Error('The sides have no outlines.');
  const joined = connectPaths(mesh, pair, { ...SETTINGS, isSkipped: (face) => facing.includes(face) });
  expect(solidOf(joined)).toMatchObject({ closed: true, outward: true, volume: 2_500_000, faces: 14 });
});

test('the ends of a whole tube can be joined, but its wall is in the way', async () => {
  const tube = await makeCellCube(1, (side) => side < 2);
  const region = createRegionParameters();
  expect(findPathPair(new Mesh(tube), region)).toBeDefined();
  expect(hasFacesOnBothSides(tube, region)).toBe(true);
});

test('a painted solid keeps its colours, and the band has those between its ends', async () => {
  const tube = await makeCellCube(1, (side) => side < 2);
  tube.setVertexColorsUsed(true);
  tube.setVertexColors(Float32Array.from(tube.getVertices(), (place) => place / 100));
  const mesh = new Mesh(tube);
  const pair = findPathPair(mesh, createRegionParameters());
  if (!pair) throw new Error('The tube has no outlines.');
  const joined = connectPaths(mesh, pair, { ...SETTINGS, level: 2, profileOffset: 0 });
  expect(joined.areVertexColorsUsed()).toBe(true);
  const shades = Array.from(joined.getVertexColors() ?? [], (shade) => Math.round(shade * 100));
  expect(shades).toEqual(Array.from(joined.getVertices(), Math.round));
});
