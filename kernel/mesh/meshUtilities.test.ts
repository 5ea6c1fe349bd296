import { Color, SphereGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeBox, makeCellCube, makeGeometry, makeSoupMesh, prepare, solidOf } from '../../tests/kernel/meshes';
import type { Geometry } from '../geometry/contracts';
import { Group } from '../geometry/group';
import { polygonsAndGroupsOf } from '../geometry/layout';
import { Mesh } from '../geometry/mesh';
import { showNode } from '../scene/partTree';
import { removeDuplicates } from './duplicates';
import { findAdjacentFaces, findAdjacentFacesBasedOnAngle, getNeighborFaces } from './faceAdjacency';
import { addTrianglesOrQuadsFromBufferArray } from './parts/faceAppending';
import { copyFacesBasedOnIndices, populateGeometryFromFaces } from './parts/faceSubsets';
import { addToGroup } from './parts/grouping';
import { mergeGeometry } from './parts/merging';
import { groupFaces } from './parts/partGroups';
import { separateGroups } from './parts/separating';
import { findQuad, optimizeQuadTriangulation } from './quads';
import { tessellate } from './subdivision/evenSubdivision';

const at = (x: number, y: number, z = 0) => new Vector3(x, y, z);
const groupsOf = (geometry: Geometry) => Array.from(polygonsAndGroupsOf(geometry)).filter((_, at) => at % 2 === 1);

test('two triangles with a common side make a quad, split along its better diagonal', () => {
  expect([...findQuad(0, 1, 2, 2, 1, 3)]).toEqual([2, 0, 1, 3]);
  expect([...findQuad(0, 1, 2, 1, 0, 3)]).toEqual([1, 2, 0, 3]);
  expect([...findQuad(0, 1, 2, 0, 2, 3)]).toEqual([0, 1, 2, 3]);
  expect(optimizeQuadTriangulation(at(0, 0), at(2, 0), at(2, 1), at(0, 1))).toMatchObject({ quadIds: [0, 1, 2, 3] });
  const dart = optimizeQuadTriangulation(at(0, 0), at(2, 0), at(0.5, 0.5), at(0, 2));
  expect(dart).toMatchObject({
    isQuadConvex: false,
    triangleIds: [
      [0, 1, 2],
      [0, 2, 3],
    ],
  });
});

test('regions grow over gentle bends, flat ones stop at them', async () => {
  const { geometry } = await makeSoupMesh(new SphereGeometry(10, 48, 24));
  expect(findAdjacentFacesBasedOnAngle(geometry, 0, 8)).toHaveLength(geometry.getFaceAmount());
  expect(findAdjacentFaces(geometry, 0).length).toBeLessThan(3);
  const { geometry: box } = await makeSoupMesh();
  const normal = at(0, 0);
  expect(findAdjacentFaces(box, 0, 1e-5, null, null, false, normal)).toEqual([0, 1]);
  expect(normal.length()).toBeCloseTo(1);
  expect(findAdjacentFaces(box, 0, 1e-5, { 1: true })).toEqual([0]);
  expect(findAdjacentFaces(box, 0, 1e-5, null, null, true)).toHaveLength(12);
  expect(getNeighborFaces(box, [0]).length).toBeGreaterThan(6);
});

test('the top of a block whose side was pressed flat does not take the upright edges along', async () => {
  const geometry = await makeCellCube(4);
  const [vertices, faces] = [geometry.getVertices(), geometry.getFaces()];
  for (let at = 0; at < vertices.length; at += 3) vertices[at] = Math.min(vertices[at], 50);
  await geometry.computeFaceNormals();
  const isOnTop = (face: number) =>
    faces.subarray(face * 4, face * 4 + 4).every((vertex) => vertices[vertex * 3 + 1] === 100);
  const top = Array.from({ length: geometry.getFaceAmount() }, (_, face) => face).filter(isOnTop);
  for (const find of [findAdjacentFaces, findAdjacentFacesBasedOnAngle]) {
    expect(find(geometry, top[0], 1e-5).sort((one, other) => one - other)).toEqual(top);
  }
});

test('faces are copied with only their vertices, parts and materials', async () => {
  const mesh = await makeBox();
  mesh.geometry.setFaceTexturesUsed(true);
  mesh.geometry.setFaceTextures(Uint8Array.of(0, 0, 2, 0, 0, 1));
  mesh.setMaterialMaps(Uint8Array.from({ length: 18 }, (_, index) => index));
  mesh.setMaterialColors(new Float32Array(27));
  mesh.setMaterialParameters(new Float32Array(60));
  const copy = copyFacesBasedOnIndices(mesh, [2, 5]);
  expect([copy.geometry.getVertexAmount(), copy.geometry._groupIndex]).toEqual([6, 0]);
  expect(Array.from(copy.geometry.getFaceTextures() ?? [])).toEqual([0, 1]);
  expect(Array.from(copy.materialMaps)).toEqual([12, 13, 14, 15, 16, 17, 6, 7, 8, 9, 10, 11]);

  const { geometry } = await makeBox();
  geometry.setFaces(geometry.getFaces().slice(0, 4));
  await populateGeometryFromFaces(geometry, { aborting: true });
  expect(geometry.getVertexAmount()).toBe(8);
  await populateGeometryFromFaces(geometry);
  expect([geometry.getVertexAmount(), Array.from(geometry.getFaces())]).toEqual([4, [0, 1, 2, 3]]);
});

test('two cubes that share a face are welded into one part, or grouped as two', async () => {
  const [target, source] = [await makeBox(1), await makeBox(1, 1)];
  await addToGroup(target, source, true);
  expect([target.geometry.getVertexAmount(), target.geometry.getFaceAmount()]).toEqual([12, 12]);
  expect([target.getMaterialCount(), target.geometry.areFaceTexturesUsed()]).toEqual([1, false]);
  expect(new Set(groupsOf(target.geometry))).toEqual(new Set([0]));

  const [left, right] = [await makeBox(1), await makeBox(1, 1)];
  const merge = mergeGeometry(left.geometry, right.geometry, false, left, right);
  expect(() => mergeGeometry(left.geometry, right.geometry, false, left, right)).toThrow('already is being processed');
  await merge;
  expect([left.geometry.getVertexAmount(), left.geometry._groupIndex]).toEqual([16, 1]);
  expect(groupsOf(left.geometry).slice(5, 7)).toEqual([0, 1]);
  expect(Array.from(polygonsAndGroupsOf(left.geometry).slice(12, 14))).toEqual([6, 1]);
});

test('a merge with too many materials is refused, and the object can merge again', async () => {
  const [target, source] = [await makeBox(1), await makeBox(1, 3)];
  const slots = 256;
  source.setMaterialMaps(new Uint8Array(slots * 6));
  source.setMaterialColors(Float32Array.from({ length: slots * 9 }, (_, index) => Math.floor(index / 9) / 300));
  source.setMaterialParameters(new Float32Array(slots * 20));
  const faces = target.geometry.getFaces();
  await expect(mergeGeometry(target.geometry, source.geometry, true, target, source)).rejects.toThrow('257 materials');
  expect([target.geometry.__processingDepth, target.geometry.getFaces(), target.getMaterialCount()]).toEqual([
    0,
    faces,
    1,
  ]);
});

test('a textured cube and a coloured ball, grouped and taken apart again, are whole', async () => {
  const cube = await makeBox(10, 20);
  cube.name = 'Cube';
  cube.getMaterialMaps()[0] = 3;
  const ball = await makeSoupMesh(new SphereGeometry(5, 16, 8));
  ball.name = 'Ball';
  new Color(1, 0, 0).toArray(ball.getMaterialColors());
  const whole = [cube, ball].map(({ geometry }) => solidOf(geometry));

  const root = new Group();
  root._groupId = -1;
  cube.geometry._groupObject._name = 'Cube';
  cube.geometry._groupObject._parent = root;
  root._children.push(cube.geometry._groupObject as Group);
  cube.geometry._groupObject = root;
  await addToGroup(cube, ball, false);
  expect(cube.getMaterialCount()).toBe(2);

  showNode(root._children[1], false);
  const { group, materialMap } = await separateGroups(cube);
  expect(group.map(solidOf)).toEqual(whole);
  expect(group.map(({ _groupObject: { _name, _groupId, _visible } }) => [_name, _groupId, _visible])).toEqual([
    ['Cube', 0, true],
    ['Ball', 0, true],
  ]);
  expect(materialMap).toEqual([{ 0: 0 }, { 1: 0 }]);
  expect(group.every((geometry) => geometry.areFaceUVsUsed())).toBe(true);
});

test('the halves of a hidden part stay hidden', async () => {
  const { geometry } = await makeBox();
  geometry._groupObject._visible = false;
  groupFaces(geometry, [0, 1]);
  expect(geometry._groupObject._children.map(({ _visible }) => _visible)).toEqual([false, false]);
});

test('faces whose part no tree knows stay with the first part', async () => {
  const mesh = await makeBox();
  const root = mesh.geometry._groupObject as Group;
  groupFaces(mesh.geometry, [0, 1]);
  expect(root._children.map(({ _name, _groupId }) => [_name, _groupId])).toEqual([
    ['_part_1', 0],
    ['_leaf_0', 1],
  ]);
  polygonsAndGroupsOf(mesh.geometry)[5] = 77;
  const { group } = await separateGroups(mesh);
  expect(group.map((geometry) => geometry.getFaceAmount())).toEqual([4, 2]);
});

test('a painted part of two materials has both when it is taken apart', async () => {
  const mesh = await makeBox();
  const { geometry } = mesh;
  groupFaces(geometry, [0, 1]);
  geometry.setVertexColorsUsed(true);
  geometry.setVertexColors(new Float32Array(24));
  geometry.setFaceTexturesUsed(true);
  geometry.setFaceTextures(Uint8Array.from([0, 0, 0, 0, 1, 1]));
  const { group } = await separateGroups(mesh);
  expect(group.map((part) => [...(part.getFaceTextures() ?? [])])).toEqual([
    [0, 0, 1, 1],
    [0, 0],
  ]);
});

test('new faces are welded to the vertices there are, and can be textured', async () => {
  const geometry = await makeGeometry([1, 0, 0, 2, 0, 0, 2, 1, 0], [0, 1, 2, -1]);
  geometry.setFaceUVsUsed(true);
  geometry.setFaceUVs(new Float32Array(8));
  const [a, b, c, d] = [
    [0, 0, 0],
    [1, 0, 0],
    [1, 1, 0],
    [0, 1, 0],
  ];
  await addTrianglesOrQuadsFromBufferArray(geometry, [a, b, c, a, c, d].flat(), new Color(1, 0, 0), [true]);
  expect(Array.from(geometry.getFaces().slice(4))).toEqual([3, 0, 4, 5]);
  expect([geometry.getVertexAmount(), geometry.getFaceUVs()?.length]).toEqual([6, 16]);
});

test('duplicates go: double faces, collapsed ones, and quads that lost a corner', async () => {
  const vertices = [0, 0, 0, 10, 0, 0, 10, 10, 0, 0, 10, 0, 10, 10.2, 0, 10, 0, 0];
  const mesh = new Mesh(
    await makeGeometry(vertices, [0, 1, 2, 3, 3, 0, 5, 2, 0, 1, 2, 4, 1, 5, 2, -1], [0, 0, 1, 0, 2, 1, 3, 1]),
  );
  const { geometry } = mesh;
  geometry.setFaceUVsUsed(true);
  geometry.setFaceUVs(Float32Array.from({ length: 32 }, (_, index) => index));
  expect(await removeDuplicates(mesh, null, true, 0.5)).toEqual({ polygonAmount: 2, nonConvexQuadAmount: 0 });
  expect(Array.from(geometry.getFaces())).toEqual([0, 1, 2, 3, 0, 1, 2, -1]);
  expect(Array.from(geometry.getFaceUVs()?.slice(8, 14) ?? [])).toEqual([16, 17, 18, 19, 20, 21]);
  expect([geometry._groupIndex, geometry.getVertexAmount()]).toEqual([1, 4]);
});

test('of a sheet seen from both sides one side is left, of two boxes wall to wall both walls', async () => {
  const [left, right] = [(await makeBox()).geometry, (await makeBox(1, 1)).geometry];
  const vertices = [...left.getVertices(), ...right.getVertices()];
  const boxes = new Mesh(await makeGeometry(vertices, [...left.getFaces(), ...right.getFaces().map((id) => id + 8)]));
  await removeDuplicates(boxes);
  expect(boxes.geometry.getFaceAmount()).toBe(12);
  const sheet = new Mesh(await makeGeometry([0, 0, 0, 1, 0, 0, 0, 1, 0], [0, 1, 2, -1, 2, 1, 0, -1]));
  await removeDuplicates(sheet);
  expect(sheet.geometry.getFaceAmount()).toBe(1);
});

test('even subdivision leaves no long side, no crack, and keeps track of chosen faces', async () => {
  const { geometry } = await makeBox(10);
  expect(await tessellate(geometry, 1, true, { 0: true }, false)).toEqual({ 0: true, 1: true, 2: true, 3: true });
  const cube = await makeBox(10);
  cube.geometry.setFaceUVsUsed(true);
  cube.geometry.setFaceUVs(new Float32Array(48).fill(0.5));
  await tessellate(cube.geometry, 2, true);
  expect(solidOf(await prepare(cube.geometry))).toMatchObject({ faces: 96, closed: true, volume: 1000 });
  expect(new Set(cube.geometry.getFaceUVs())).toEqual(new Set([0.5]));
  const ball = await makeSoupMesh(new SphereGeometry(5, 12, 8));
  const { volume } = solidOf(ball.geometry);
  await tessellate(ball.geometry, 4, true);
  const divided = solidOf(ball.geometry);
  expect([divided.closed, Math.abs(divided.volume - volume) < 1e-6]).toEqual([true, true]);
});
