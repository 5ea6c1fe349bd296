import { PlaneGeometry, SphereGeometry } from 'three';
import { expect, test, vi } from 'vitest';
import { geometryOf, makeBox, makeCellCube, makeGeometry, makeSoupMesh, solidOf } from '../../tests/kernel/meshes';
import { errorOf, holedCube, seamedCube } from '../../tests/kernel/solids';
import { checkSolid } from '../base/solidCheck';
import { Mesh } from '../geometry/mesh';
import { HoleFilling } from './holeFilling';
import { Remesh, type RemeshTexts } from './remesh';

const STAGES = ['preparingMeshes', 'voxelizingMeshes', 'floodFill', 'computingSurfaces', 'creatingMeshes'] as const;
const texts: RemeshTexts = {
  canceled: 'canceled',
  preparingMeshes: STAGES[0],
  voxelizingMeshes: STAGES[1],
  floodFill: STAGES[2],
  computingSurfaces: STAGES[3],
  creatingMeshes: STAGES[4],
};

function makeProgress(cancelAt?: string) {
  const progress = {
    aborting: false,
    markAsCanceled: vi.fn(),
    updateInfiniteProgress: vi.fn((stage: string) => {
      progress.aborting ||= stage === cancelAt;
    }),
  };
  return progress;
}

async function remesh(mesh: Mesh, resolution: number) {
  Remesh.RESOLUTION = resolution;
  const result = await Remesh.remesh(mesh, makeProgress(), texts);
  if (!result) throw new Error('Cancelled.');
  return result.geometry;
}

test('each hole gets a fan round a new vertex, also where two touch in a corner', async () => {
  const cube = new Mesh(
    await makeCellCube(4, (side, row, column) => side === 0 && row === column && row > 0 && row < 3),
  );
  const { geometry } = HoleFilling.closeHoles(cube);
  expect(checkSolid(geometry.getVertices(), geometry.getFaces())).toMatchObject({
    closed: true,
    volume: 1e6,
    vertices: cube.geometry.getVertexAmount() + 2,
    faces: cube.geometry.getFaceAmount() + 8,
  });
  const whole = await makeBox();
  expect(HoleFilling.closeHoles(whole)).toBe(whole);
  for (const solid of [seamedCube(), holedCube()]) {
    const closed = HoleFilling.closeHoles(new Mesh(await geometryOf(solid))).geometry;
    expect(solidOf(closed).volume).toBeCloseTo(1e6, 2);
  }

  const edges = [
    [7, 0],
    [0, 1],
    [1, 2],
    [2, 0],
  ].map(([from, to]) => new HoleFilling.Edge(from, to));
  expect(HoleFilling.detectHole(edges)).toMatchObject({ v1: 0, next: { v1: 1, next: { v2: 0 } } });
  expect([edges.length, HoleFilling.detectHole(edges)]).toEqual([1, undefined]);
});

test('a sphere with a hole becomes closed quads of the same volume, and its masked half stays masked', async () => {
  const source = new SphereGeometry(50, 48, 24);
  source.setIndex(Array.from(source.getIndex()?.array ?? []).filter((_, at) => at < 3000 || at >= 3003));
  const sphere = await makeSoupMesh(source);
  sphere.scale.setScalar(0.5);
  sphere.geometry.initSculptingData();
  const isMasked = (vertices: Float64Array, at: number) => vertices[at] < 0;
  const { _materials: masks, _vertices: own } = sphere.geometry._vertexData;
  for (let at = 0; masks && at < own.length; at += 3) masks[at + 2] = isMasked(own, at) ? 0 : 1;

  const geometry = await remesh(sphere, 90);
  const vertices = geometry.getVertices();
  const report = checkSolid(vertices, geometry.getFaces());
  expect(report.closed).toBe(true);
  expect(errorOf(report.volume, (Math.PI * 1e6) / 6)).toBeLessThan(0.03);
  expect(geometry.getFaces().includes(-1)).toBe(false);
  expect([Remesh.RESOLUTION, geometry._density]).toEqual([112, expect.closeTo(0.52, 1)]);
  const materials = geometry._vertexData._materials ?? [];
  const wrong = vertices.filter(
    (x, at) => at % 3 === 0 && Math.abs(x) > 9 && materials[at + 2] !== (isMasked(vertices, at) ? 0 : 1),
  );
  expect(wrong).toHaveLength(0);
  expect(geometry.getPositions()).toHaveLength(report.faces * 18);
});

test.each([
  ['a sheet', () => makeSoupMesh(new PlaneGeometry(10, 10))],
  ['a point', async () => new Mesh(await makeGeometry([1, 1, 1, 1, 1, 1, 1, 1, 1], [0, 1, 2, -1]))],
])('%s gives density 0', async (_, make) => {
  expect((await remesh(await make(), 20))._density).toBe(0);
});

test.each(STAGES.slice(0, 4))('cancelled at %s, it answers false and leaves the mesh', async (stage) => {
  const box = await makeBox(10);
  const before = box.geometry.getVertices().slice();
  const progress = makeProgress(stage);
  Remesh.RESOLUTION = 20;
  expect(await Remesh.remesh(box, progress, texts)).toBe(false);
  expect(progress.markAsCanceled).toHaveBeenCalledExactlyOnceWith('canceled');
  expect([box.geometry.getVertices(), box.geometry.getVertexColors()]).toEqual([before, null]);
});
