import { ConeGeometry, MathUtils, SphereGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeBox, makeGeometry, makeSoupMesh, solidOf } from '../../../tests/kernel/meshes';
import type { Mesh } from '../../geometry/contracts';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import { KnifeTool } from './knifeTool';

const at = (x: number, y: number, z: number) => new Vector3(x, y, z);
const planeThrough = (point: Vector3, normal: Vector3) =>
  new IntersectionPlane(false).setFromPointAndNormal(point, normal.normalize());
const makeCube = () => makeBox(100, -50, -50, -50);

async function cutWith(mesh: Mesh, plane: IntersectionPlane): Promise<KnifeTool> {
  const knife = new KnifeTool();
  await knife.cut(mesh, [plane], [0], true);
  return knife;
}

async function makeTwistedCube(): Promise<Mesh> {
  const mesh = await makeCube();
  await new KnifeTool().tessellate(mesh.geometry, 26 ** 2, null);
  const vertices = mesh.geometry.getVertices();
  for (let first = 0; first < vertices.length; first += 3) {
    const point = new Vector3().fromArray(vertices, first);
    point.applyAxisAngle(at(0, 1, 0), (point.y / 100) * (Math.PI / 2)).toArray(vertices, first);
  }
  return mesh;
}

/** One of its edges has a further point on one side only, and a face without width between. */
async function makeNeedledPyramid(): Promise<Mesh> {
  const mesh = await makeBox();
  const corners = [0, 0, 0, 90, 0, 0, 0, 90, 0, 0, 0, 90, 30, 0, 0];
  const faces = [0, 2, 1, -1, 0, 4, 3, -1, 4, 1, 3, -1, 0, 3, 2, -1, 1, 2, 3, -1, 0, 1, 4, -1];
  mesh.geometry = await makeGeometry(corners, faces);
  return mesh;
}

test.each([
  ['across', at(10, 0, 0), at(1, 0, 0), [12, 10, 5, 4]],
  ['through two upright edges', at(0, 0, 0), at(1, 0, 1), [8, 8, 4, 4]],
  ['along the top, which stays with the cube', at(0, 50, 0), at(0, 1, 0), [8, 6, 0, 4]],
  ['along the bottom, which stays with the cube', at(0, -50, 0), at(0, 1, 0), [8, 6, 6, 4]],
])('cuts a cube %s', async (_, point, normal, expected) => {
  const mesh = await makeCube();
  const knife = await cutWith(mesh, planeThrough(point, normal));
  const { vertices, faces, closed } = solidOf(mesh.geometry);
  const flagged = knife._toSelect.filter(Boolean).length;
  expect([vertices, faces, flagged, Object.keys(knife._edgesOnPlaneMap).length]).toEqual(expected);
  expect(closed).toBe(true);
});

test.each([
  ['cones', () => makeSoupMesh(new ConeGeometry(20 + MathUtils.seededRandom() * 40, 100, 12))],
  ['spheres', () => makeSoupMesh(new SphereGeometry(50, 9, 6))],
  ['twisted cubes', makeTwistedCube],
  ['pyramids with a needle', makeNeedledPyramid],
])('%s stay closed, and every face lies on the side of its flag (seed 7)', async (_, make) => {
  MathUtils.seededRandom(7);
  const random = () => MathUtils.seededRandom() - 0.5;
  for (let round = 0; round < 100; round++) {
    const mesh = await make();
    const corner = new Vector3().fromArray(mesh.geometry.getVertices(), (round % 8) * 3);
    const through = [at(0, 0, 0), corner, at(random(), random(), random()).multiplyScalar(60)][round % 3];
    const plane = planeThrough(through, round % 6 === 0 ? at(0, 1, 0) : at(random(), random(), random()));
    const { _toSelect: flags } = await cutWith(mesh, plane);
    expect(solidOf(mesh.geometry)).toMatchObject({ closed: true, outward: true, faces: flags.length });
    const sideOf = (vertex: number) =>
      plane.classifyPointSide(new Vector3().fromArray(mesh.geometry.getVertices(), vertex * 3));
    expect(
      mesh.geometry.getFaces().some((vertex, place) => vertex >= 0 && sideOf(vertex) === 1 - flags[place >> 2]),
    ).toBe(false);
  }
});

test('colours, UVs, slots and parts go along', async () => {
  const mesh = await makeBox();
  const geometry = await makeGeometry([0, 0, 0, 4, 0, 0, 4, 4, 0, 0, 4, 0], [0, 1, 2, 3], [0, 7]);
  mesh.geometry = Object.assign(geometry, { _vertexColorsUsed: true, _faceUVsUsed: true, _faceTexturesUsed: true });
  geometry.setVertexColors(Float32Array.of(0, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0));
  geometry.setFaceUVs(Float32Array.of(0, 0, 1, 0, 1, 1, 0, 1));
  geometry.setFaceTextures(Uint8Array.of(2));
  await cutWith(mesh, planeThrough(at(1, 0, 0), at(1, 0, 0)));
  expect([...(geometry.getVertexColors()?.subarray(12) ?? [])]).toEqual([0.25, 0, 0, 0.25, 0, 0]);
  expect([...(geometry.getFaceUVs()?.subarray(0, 8) ?? [])]).toEqual([0, 0, 0.25, 0, 0.25, 1, 0, 1]);
  expect([...(geometry.getFaceTextures() ?? []), ...polygonsAndGroupsOf(geometry)]).toEqual([2, 2, 0, 7, 1, 7]);
});

test('the search, the preview and the cut agree on what lies within two planes', async () => {
  const mesh = await makeCube();
  const planes = [planeThrough(at(10, 0, 0), at(1, 0, 0)), planeThrough(at(0, 20, 0), at(0, 1, 0))];
  const knife = new KnifeTool();
  knife.initMesh(mesh);
  const { geometry } = knife._knifeMesh;
  knife.findInsidePolygons(geometry, planes.slice(0, 1));
  expect([mesh.visible, knife._toSelect]).toEqual([false, [1]]);

  knife.resetTopology();
  for (const plane of planes) await knife.cutBufferBased(geometry, plane, plane === planes[1]);
  const [positions, colors] = [geometry.getPositions(), geometry.getColors()];
  const corner = (first: number) => new Vector3().fromArray(positions, first);
  let painted = 0;
  for (let first = 0; first < colors.length; first += 9) {
    if (colors[first] !== Math.fround(0.9)) continue;
    painted +=
      corner(first + 3)
        .sub(corner(first))
        .cross(corner(first + 6).sub(corner(first)))
        .length() / 2;
  }
  expect(painted).toBeCloseTo(4000 + 3000 + 2 * 1200);
  expect([geometry.getFaceAmount(), geometry.groups[0].count]).toEqual([6, positions.length / 3]);

  await knife.cut(knife._knifeMesh, [...planes, planeThrough(at(0, 0, 0), at(0, 0, 1))], [1, 1, 0]);
  expect(knife._toSelect.filter(Boolean)).toHaveLength(4);
});

test('an aborted cut leaves the faces as they were', async () => {
  const mesh = await makeCube();
  const before = solidOf(mesh.geometry);
  await new KnifeTool().cut(mesh, [planeThrough(at(0, 0, 0), at(1, 0, 0))], [1], true, undefined, { aborting: true });
  expect(solidOf(mesh.geometry)).toEqual(before);
});
