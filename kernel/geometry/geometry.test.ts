/*
 * Checks geometries from end to end: small meshes are built from boxes or from lists of vertices
 * and faces, and their tables are compared with numbers that can be worked out by hand. The cases
 * cover welding, edges, draw order, normals, copies, colours, outlines and UVs. Faces are given as
 * four vertex ids, with -1 as the fourth of a triangle, and polygons as pairs of polygon and part
 * per face. Each test builds its own geometry, but the hooks set by connectKernel are shared, so a
 * test that replaces one has to put a quiet one back.
 */
import { BoxGeometry, type BufferGeometry, Color, Matrix4, Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import { makeBox, makeGeometry, makeSoupMesh, prepare } from '../../tests/kernel/meshes';
import { connectKernel } from '../base/hooks';
import { checkSolid } from '../base/solidCheck';
import type { UvKind } from './contracts';
import type { Geometry } from './geometry';
import { polygonsAndGroupsOf } from './layout';

const makeQuadCube = async () => (await makeBox(10)).geometry as Geometry;
const convert = async (source: BufferGeometry) => (await makeSoupMesh(source)).geometry;

test('twelve loose triangles become an editable cube, shared corners or not', async () => {
  // The box of three shares corners through an index, 24 for its 36 drawn ones; toNonIndexed
  // writes them out. Both forms must weld to the same 8 vertices.
  for (const source of [new BoxGeometry(10, 10, 10), new BoxGeometry(10, 10, 10).toNonIndexed()]) {
    const cube = await convert(source);
    expect(cube.getPolygonAmount()).toBe(12);
    // The box comes with a group per side, and one group over all 36 corners must remain.
    expect(cube.groups).toMatchObject([{ start: 0, count: 36, materialIndex: 0 }]);
    // Twelve triangles have 36 sides, and two sides make an edge, hence 18.
    expect([cube.getEdgeAmount(), cube.isManifold(), cube.hasCorrectEdgeStructure()]).toEqual([18, true, true]);
    expect(checkSolid(cube.getVertices(), cube.getFaces())).toMatchObject({ vertices: 8, faces: 12, volume: 1000 });
    expect(cube.areFaceUVsUsed()).toBe(true);
  }
});

test('broken triangles are left out of a merge, with one warning', async () => {
  const source = new BoxGeometry(10, 10, 10).toNonIndexed();
  const positions = source.getAttribute('position');
  // Corner 4 belongs to the second triangle, which becomes unusable by this one value.
  positions.setX(4, Number.NaN);
  // At a coordinate of size 5 a Float32Array cannot hold a step of 1e-8, so corner 7 falls exactly
  // on corner 6 and the third triangle has no area.
  positions.setXYZ(7, positions.getX(6), positions.getY(6) + 1e-8, positions.getZ(6));
  source.deleteAttribute('uv');
  const reportWarning = vi.fn();
  connectKernel({ reportWarning });
  const open = await convert(source);
  // The mock must not stay connected, or later tests would report to it.
  connectKernel({ reportWarning: () => {} });
  expect(reportWarning).toHaveBeenCalledOnce();
  // Two of twelve triangles are gone. The holes leave border edges, so the mesh is not manifold.
  expect([open.getFaceAmount(), open.isManifold(), open.areFaceUVsUsed()]).toEqual([10, false, false]);
  // The fourth triangle of the source moves up to second place: numbers 27 to 29 are now found at
  // 9 to 11.
  expect(Array.from(open.getPositions().slice(9, 12))).toEqual(Array.from(positions.array.slice(27, 30)));
});

test('a cube of quads: its edges, what is drawn of them, and its rings', async () => {
  const cube = await makeQuadCube();
  expect(checkSolid(cube.getVertices(), cube.getFaces())).toMatchObject({ closed: true, volume: 1000 });
  expect([cube.getEdgeAmount(), cube.getPolygonAmount(), cube.isManifold()]).toEqual([12, 6, true]);
  const states = cube.getEdgeStates();
  for (let face = 0; face < 6; face++) {
    const [first, second] = cube.getFaceTriangles().subarray(face * 2);
    // These are the states at the first corner of a triangle, one for each opposite corner. The 0
    // stands for the diagonal of the quad, which is opposite corner 1 in the first triangle and
    // opposite corner 2 in the second.
    expect(Array.from(states.slice(first * 9, first * 9 + 3))).toEqual([1, 0, 1]);
    expect(Array.from(states.slice(second * 9, second * 9 + 3))).toEqual([1, 1, 0]);
    const [start, count] = cube.getFaceEdgeStartCount().subarray(face * 2);
    const edges = Array.from(cube.getFaceEdgeIds().subarray(start, start + count));
    // A face lists its edges by falling id, because its range is filled from behind.
    expect(edges).toEqual([...edges].sort((one, other) => other - one));
  }
  cube.computeVertexEdgeRings();
  // Pairs of start and count: three edges meet at each of the 8 vertices, so the starts go up by
  // three to 21.
  expect(Array.from(cube.getVertexEdgeStartCount() ?? [])).toEqual([
    0, 3, 3, 3, 6, 3, 9, 3, 12, 3, 15, 3, 18, 3, 21, 3,
  ]);
  // The rings have 24 entries for 12 edges, as each edge is listed at both of its ends.
  expect(new Set(cube.getVertexEdgeIds()).size).toBe(12);
});

test('edges inside a polygon, on a border, and with three faces', async () => {
  // A unit square and a fifth vertex above its first corner, which only the fan uses.
  const vertices = [0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0, 0, 0, 1];
  const flat = await makeGeometry(vertices, [0, 1, 2, -1, 0, 2, 3, -1], [0, 0, 0, 0]);
  const diagonal = Array.from(flat.getEdgeInnerFlags()).indexOf(1);
  // The diagonal runs from vertex 0 to 2 between the faces 0 and 1. It is opposite corner 1 in
  // triangle 0, which gives state 1, and opposite corner 2 in triangle 1, which gives 9 + 2 = 11.
  expect(Array.from(flat.getEdges().slice(diagonal * 6, diagonal * 6 + 6))).toEqual([0, 2, 1, 11, 0, 1]);
  expect([1, 4, 7, 11, 14, 17].map((at) => flat.getEdgeStates()[at])).toEqual([2, 2, 2, 2, 2, 2]);
  // The four outer edges have one face each, so the mesh is not manifold; its structure is still
  // correct because no edge has three.
  expect([flat.isManifold(), flat.hasCorrectEdgeStructure()]).toEqual([false, true]);
  // The polygon answers its outline without the diagonal, the part answers all five edges.
  expect(flat.edgesFromPolygons([0])).toHaveLength(4);
  expect(flat.edgesFromParts([0])).toHaveLength(5);

  // Edge 0 to 2 now has three faces, which breaks the edge structure as well.
  const fan = await makeGeometry(vertices, [0, 1, 2, -1, 0, 2, 3, -1, 0, 2, 4, -1]);
  expect([fan.isManifold(), fan.hasCorrectEdgeStructure()]).toEqual([false, false]);
  const shared = Array.from({ length: 3 }, (_, face) => fan.edgesFromFaces([face]));
  // What is left after comparing the three lists is the one edge that the faces have in common.
  expect(shared.reduce((left, right) => left.filter((edge) => right.includes(edge)))).toHaveLength(1);
  // Two triangles have six sides. The edge they share is not loose, which leaves four.
  expect(fan.looseEdgesFromPolygons([0, 1])).toHaveLength(4);
});

test('a quad over two triangles keeps their common edge, whichever comes first', async () => {
  const vertices = [0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0];
  const [quad, triangles] = [
    [0, 1, 2, 3],
    [0, 2, 1, -1, 0, 3, 2, -1],
  ];
  for (const faces of [
    [...quad, ...triangles],
    [...triangles, ...quad],
  ]) {
    const pillow = await makeGeometry(vertices, faces);
    // Four outer edges lie between the quad and a triangle, the fifth between the two triangles.
    // The diagonal by which the quad is drawn adds no edge and no further face.
    expect([pillow.getEdgeAmount(), pillow.isManifold()]).toEqual([5, true]);
  }
});

test('a polygon of one face lists its vertices by its corners, or by their ids if the polygons were given', async () => {
  const [vertices, corners] = [
    [0, 0, 0, 1, 1, 0, 1, 0, 0, 0, 1, 0],
    [0, 2, 1, 3],
  ];
  const listed = async (polygons?: number[]) =>
    Array.from((await makeGeometry(vertices, corners, polygons)).getPolygonVertexIds());
  // Without polygons the order of the corners is kept; with them the ids come out rising.
  expect([await listed(), await listed([0, 0])]).toEqual([corners, [0, 1, 2, 3]]);
});

test('an aborted edge build leaves the old table in use', async () => {
  const cube = await makeQuadCube();
  // The edges are kept by reference to show that the array is not replaced, the states as a copy
  // to show that they are not overwritten in place.
  const { edges, states } = { edges: cube.getEdges(), states: cube.getEdgeStates().slice() };
  expect(await cube.populateEdges({ aborting: true })).toBe(false);
  expect(cube.getEdges()).toBe(edges);
  expect(cube.getEdgeStates()).toEqual(states);
  // The old answer on being manifold survives, but the topology is no longer marked as complete.
  expect([cube.isManifold(), cube.__topologyComplete]).toEqual([true, false]);
});

test('parts and materials decide what is drawn first', async () => {
  const vertices = [0, 0, 0, 1, 0, 0, 0, 1, 0];
  const faces = [0, 1, 2, -1, 1, 2, 0, -1, 2, 0, 1, -1];
  const parts = await makeGeometry(vertices, faces, [0, 1, 1, 0, 2, 1]);
  // Face 1 is the only one in part 0, so it is drawn first as triangle 0, and the faces 0 and 2
  // follow as 1 and 2. The second slot of a triangle is -1.
  expect(Array.from(parts.getFaceTriangles())).toEqual([1, -1, 0, -1, 2, -1]);
  expect(parts.groups).toEqual([
    { start: 0, count: 3, materialIndex: 0, partId: 0 },
    { start: 3, count: 6, materialIndex: 0, partId: 1 },
  ]);

  const painted = await makeGeometry(vertices, faces.slice(0, 8));
  painted.setFaceTexturesUsed(true);
  // Face 0 gets texture 2 and face 1 texture 0, so the draw order turns round once the geometry is
  // prepared again.
  painted.setFaceTextures(Uint8Array.of(2, 0));
  await prepare(painted);
  expect(Array.from(painted.getFaceTriangles())).toEqual([1, -1, 0, -1]);
  expect(painted.groups.map((group) => group.materialIndex)).toEqual([0, 2]);
});

test('a face behind the first slice is drawn like the others', async () => {
  // One more than a slice of 2500 faces.
  const amount = 2501;
  // The x of a vertex is its id, so the drawn positions tell which vertex each corner shows.
  const vertices = Array.from({ length: amount + 2 }, (_, id) => [id, id % 2, id % 3]).flat();
  const strip = await makeGeometry(
    vertices,
    Array.from({ length: amount }, (_, face) => [face, face + 1, face + 2, -1]).flat(),
  );
  const position = strip.getAttribute('position');
  const drawn = Array.from({ length: position.count }, (_, corner) => position.getX(corner));
  // Face n has the vertices n, n + 1 and n + 2: corner 7 is the second corner of face 2 and shows
  // vertex 3.
  expect(drawn).toEqual(Array.from({ length: amount * 3 }, (_, corner) => Math.floor(corner / 3) + (corner % 3)));
  expect(strip.groups).toMatchObject([{ start: 0, count: amount * 3 }]);
});

test('polygon ids with gaps are closed up, even the largest ones', async () => {
  const vertices = [0, 0, 0, 1, 0, 0, 0, 1, 0];
  // The larger id does not fit a signed 32-bit integer but does fit an unsigned one.
  for (const far of [9, 4_000_000_000]) {
    const geometry = await makeGeometry(vertices, [0, 1, 2, -1, 1, 2, 0, -1, 2, 0, 1, -1], [far, 0, 3, 0, far, 0]);
    // The ids keep their order while the gap closes: 0 stays 0 and the far one becomes 1.
    expect(Array.from(polygonsAndGroupsOf(geometry))).toEqual([1, 0, 0, 0, 1, 0]);
    // Faces are listed polygon by polygon: face 1 for polygon 0, then the faces 0 and 2 for
    // polygon 1.
    expect(Array.from(geometry.getPolygonFaceIds())).toEqual([1, 0, 2]);
  }
});

test('flat faces show their own normal, smooth ones those of their vertices, also after a move is undone', async () => {
  const cube = await makeQuadCube();
  const normalAt = (corner: number) => Array.from(cube.getNormals().slice(corner * 3, corner * 3 + 3));
  expect(normalAt(0)).toEqual([-1, 0, 0]);
  const parameters = new Float32Array(20);
  parameters[16] = 1;
  cube.computeFaceNormals(false, parameters);
  // Three sides meet at this corner, facing down x, y and z. Their mean of length one has -0.577
  // in each direction, rounded as a Float32Array stores it.
  const third = -Math.fround(1 / Math.sqrt(3));
  expect(normalAt(0)).toEqual([third, third, third]);
  // The normals of opposite corners of the cube cancel each other out.
  expect(cube.getAverageVertexNormal().length()).toBe(0);
  cube.restoreVertexBuffer(cube.backupVertexBuffer());
  // Restoring the vertices computes or keeps smooth normals; it must not fall back to the flat
  // ones.
  expect(normalAt(0)).toEqual([third, third, third]);
});

test('a copy is independent and shows no selection; a matrix moves what is drawn', async () => {
  const cube = await makeQuadCube();
  cube.getSelectionStates().fill(1);
  const copy = cube.topologyClone();
  copy.applyMatrixTopology(new Matrix4().makeTranslation(0.12345678, 0, 0));
  // Moved vertices are rounded to six decimals, and the drawn position below is the same value in
  // single precision.
  expect(copy.getVertices()[0]).toBe(0.123457);
  expect(copy.getPositions()[0]).toBe(Math.fround(0.123457));
  expect([cube.getVertices()[0], cube.getPositions()[0]]).toEqual([0, 0]);
  expect(copy.getSelectionStates().some((state) => state !== 0)).toBe(false);
  expect([copy.getEdgeAmount(), copy.groups.length, copy.boundingBox?.min.x]).toEqual([12, 1, 0]);
  copy.updateRenderingBuffers();
  expect([...copy.getUv(), ...copy.getColors()].every(Number.isFinite)).toBe(true);

  // Gathers the typed arrays of the geometry's blocks, taking the array out of an attribute, so
  // that two copies can be compared by content alone.
  const contentOf = ({ attributes, _vertexData, _faceData, _polygonData, _edgeData }: Geometry) =>
    [attributes, _vertexData, _faceData, _polygonData, _edgeData]
      .flatMap((block) => Object.values(block).map((value) => value?.array ?? value))
      .filter((value) => ArrayBuffer.isView(value));
  expect(contentOf(await cube.topologyCloneInSlices())).toEqual(contentOf(cube.topologyClone()));
});

test('colours of vertices are drawn in steps', async () => {
  const cube = await makeQuadCube();
  await cube.computeVertexColors();
  cube.setVertexColorsUsed(true);
  // Three values for each of 8 vertices.
  cube.setVertexColors(new Float32Array(24).fill(0.5));
  // Two runs that overlap must still end with the colours complete.
  await Promise.all([cube.computeVertexColors(), cube.computeVertexColors()]);
  expect(new Set(cube.getColors())).toEqual(new Set([0.5]));
  cube.updateVertexColors([0], new Color(1, 0, 0));
  // Vertex 0 lies in three quads and on the diagonal of each, so six triangles draw it, and red
  // puts a single 1 at each of these corners.
  expect(Array.from(cube.getColors()).filter((value) => value === 1)).toHaveLength(6);
});

test('outlines come out as paths that run clockwise in the plane', async () => {
  const cube = await makeQuadCube();
  const top = cube.edgesFromFaces([5]).sort();
  const closed: boolean[] = [];
  const up = new Vector3(0, 0, 1);
  const path = Array.from(cube._edgeData.sortEdgesIntoPaths(top, up, closed));
  expect([path[0], closed]).toEqual([4, [true]]);
  const around = [4, 5, 7, 6];
  // The path may start at any vertex, so each one is compared with its successor in the expected
  // round, the last with the first.
  expect(path.slice(1).map((id) => around[(around.indexOf(id) + 1) % 4])).toEqual([...path.slice(2), path[1]]);
  const open = Array.from(cube._edgeData.sortEdgesIntoPaths([top[2], top[0], top[1]], up, closed));
  // Three of the four edges, given out of order, make an open path: its length of 4 and then 4
  // different vertices. The flags of both calls are collected in the same array, so the second is
  // at 1.
  expect([open.length, new Set(open.slice(1)).size, closed[1]]).toEqual([5, 4, false]);
});

test.each<[UvKind, face: number, turn: number, u: number, v: number]>([
  ['Face UV', 0, 0, 2, 4],
  ['Face UV', 3, 0, 4, 2],
  ['Face UV', 5, 0, 2, 4],
  ['Face UV', 5, 90, -3, 2],
  ['Box UV', 0, 0, 4, 2],
  ['Box UV', 3, 0, 2, -4],
  ['Box UV', 5, 0, 4, 2],
  ['Plane UV', 3, 0, 2, 4],
])('%s tiles side %i, turned by %i', async (kind, face, turn, u, v) => {
  const cube = await makeQuadCube();
  cube.computeUVs([face], kind, [0, 10, 0, 10, 0, 10, 0.5, 0.25, turn]);
  // A face has eight UV numbers, two per corner, so 4 and 5 belong to the third corner, opposite
  // the first.
  const farCorner = cube.getFaceUVs()?.slice(face * 8 + 4, face * 8 + 6) ?? [];
  expect([...farCorner]).toEqual([expect.closeTo(u), expect.closeTo(v)]);
});

test('a picture that is laid over the box of a solid is mirrored on none of its sides', async () => {
  const cube = await makeQuadCube();
  cube.computeUVs(null, 'Box UV');
  const uvs = cube.getFaceUVs() ?? [];
  const turns = [0, 8, 16, 24, 32, 40].map((at) => {
    const [u0, v0, u1, v1, u2, v2] = uvs.slice(at, at + 6);
    // Twice the signed area of the first three corners in the picture. A mirrored side would turn
    // the other way and come out negative.
    return (u1 - u0) * (v2 - v1) - (v1 - v0) * (u2 - u1);
  });
  // A value of 1 also shows that the picture covers each side exactly once.
  expect(turns).toEqual([1, 1, 1, 1, 1, 1]);
});
