/*
 * Checks that stored objects come back as they were and that broken input is refused or repaired.
 * Fixture files stand for the earlier versions, while the present one is tested by packing an
 * object, writing it to a file and reading it again. Where one repair matters, a small record of
 * typed arrays goes straight to rebuildFromExtractedGeometryData, without a file between. Several
 * numbers and names are such that a loss of precision or a misread separator changes the result.
 */
import { readFile } from 'node:fs/promises';
import { Color, Matrix4, Vector3 } from 'three';
import { expect, onTestFinished, test, vi } from 'vitest';
import { region, settings } from '../../../tests/kernel/recordedMove';
import { polygonsAndGroupsOf } from '../layout';
import '../../threekv';
import { toBlob } from '../../base/fileBytes';
import { connectKernel } from '../../base/hooks';
import { nextTurn } from '../../base/slices';
import { checkSolid } from '../../base/solidCheck';
import { PARAMETER } from '../../materials/slotNumbers';
import type { SceneObject } from '../contracts';
import { extractFromVerticesAndFaces } from '../drawn/renderBuffers';
import { Geometry } from '../geometry';
import { Group } from '../group';
import { Mesh } from '../mesh';
import { Profile } from '../profile';
import { ProfileEdge, ProfileVertex } from '../sketch/profileElements';
import { ProfileGeometry } from '../sketch/profileGeometry';
import type { ObjectPackages } from './contracts';
import { type LoadedObjectPackage, ObjectPackage } from './objectPackage';
import { ObjectPacker } from './objectPacker';
import { objectSerializer } from './objectSerializer';
import { convertOldMaterials, readFirstMaterials } from './oldMaterials';
import { rebuildFromExtractedGeometryData, rebuildFromExtractedGeometryDataForUndoRedo } from './rebuildGeometry';
import { UndoRedoGeometryPacker } from './undoGeometryPacker';

const FOLDER = new URL('../../../tests/fixtures/packages/', import.meta.url);
/**
 * Four corners for each side of the cube. The bits of a corner number are its x, y and z, as in
 * makeMesh: 0, 4, 6 and 2 are all even and so lie at x = 0.
 */
const QUADS = [0, 4, 6, 2, 1, 3, 7, 5, 0, 1, 5, 4, 2, 6, 7, 3, 0, 2, 3, 1, 4, 5, 7, 6];

/**
 * The ending decides the mime type, and by that the serializer chooses between the text reader and
 * the binary one.
 */
async function open(name: string): Promise<SceneObject> {
  const type = name.endsWith('.txt') ? 'text/plain' : 'application/octet-stream';
  const file = new Blob([await readFile(new URL(name, FOLDER))], { type });
  const loaded = await objectSerializer.deserializeObjectPackage(file);
  if (!loaded) throw new Error(`${name} is empty`);
  return new ObjectPacker().unpack(loaded);
}

test.each([
  'cube-v0.txt',
  'cube-v1.txt',
  'cube-v2.txt',
  'cube-v3.txt',
  'cube-v4.txt',
  'cube-v5.bin',
  'cube-v5-materials-v2.bin',
  'cube-v6.bin',
])('%s opens as the cube it was', async (name) => {
  const mesh = await open(name);
  const { geometry } = mesh;
  if (!geometry.isMesh()) throw new Error('not a mesh');
  expect(checkSolid(geometry.getVertices(), geometry.getFaces())).toMatchObject({
    closed: true,
    faces: 6,
    volume: 1000,
  });
  // Each face has a polygon and a part number; skipping 8 numbers leaves faces 4 and 5, both in
  // part 0.
  expect(Array.from(polygonsAndGroupsOf(geometry).slice(8))).toEqual([4, 0, 5, 0]);
  const color = new Color().fromArray((mesh as Mesh).getMaterialColors());
  expect(color.getHexString()).toBe('3366cc');
  expect(mesh.getObjectData()).toMatchObject({ lightSource: false, lightSourceVisible: true });
  expect(mesh.getDimensions().map((dimension) => dimension._name)).toEqual(name.endsWith('.bin') ? ['width,'] : []);
});

/**
 * Nine numbers fill the colours of one slot; just the first three, the main colour, are black.
 */
const [black, grey] = [Float32Array.of(0, 0, 0), Float32Array.of(0, 0, 0, 0.5, 0.5, 0.5, 1, 1, 1)];

// Every row runs its own reader. Zero is a real colour value, so a reader that took it for a
// missing one would put a default in its place.
test.each<[string, typeof convertOldMaterials, LoadedObjectPackage]>([
  ['of the whole object', convertOldMaterials, { globalColor: new TextEncoder().encode('0x000000').buffer }],
  ['of the faces', convertOldMaterials, { faceColors: black }],
  ['of a face with a slot', convertOldMaterials, { faceColors: black, faceTextures: Uint8Array.of(0) }],
  ['of a picture', readFirstMaterials, { textureKeys: Uint8Array.of(0), textureColors: black }],
  ['of a slot', readFirstMaterials, { materialMaps: new Uint8Array(6), materialColors: grey }],
])('a black %s stays black in old projects', (_, read, source) => {
  const mesh = new Mesh(new Geometry());
  read(source, mesh);
  expect([...mesh.getMaterialColors().slice(0, 3)]).toEqual([0, 0, 0]);
});

test.each([1, 2, 3, 4, 5, 6])('the square of version %i opens, later ones with their arc', async (version) => {
  const { geometry } = await open(`sketch-v${version}.${version < 5 ? 'txt' : 'bin'}`);
  if (geometry.isMesh()) throw new Error('not a sketch');
  expect(geometry.getEdges().map(({ a, b }) => [a, b])).toEqual([
    [0, 1],
    [1, 2],
    [2, 3],
    [3, 0],
  ]);
  expect(geometry.getColor().getHexString()).toBe('cc6633');
  geometry.drawGeometry();
  const arcs = geometry.getArcs();
  // Versions 1 and 2 have no arcs. In the others the middle vertex has id 4, right after the four
  // corners; GeometryPackerV3 computes it while reading, from the centre and the ends.
  expect(arcs.map(({ vertexIds, smoothness }) => [...vertexIds, smoothness])).toEqual(
    version < 3 ? [] : [[2, 4, 3, 16]],
  );
  for (const { _center } of arcs) expect(_center.distanceTo(new Vector3(5, 10, 0))).toBeLessThan(1e-3);
});

test('a version from the future is refused', async () => {
  await expect(open('cube-v7.bin')).rejects.toThrow('Unknown package structure version');
});

/**
 * Two digits for each byte, so the last 48 digits compared below are 24 bytes.
 */
const hexOf = async (blob: Blob) => Buffer.from(await blob.arrayBuffer()).toString('hex');

test('the bytes of a file: nothing, and two packages without a gap between them', async () => {
  expect(await hexOf(await objectSerializer.serializeObjectPackage({}))).toBe(
    '0100000014000000040000007b7d202000000000',
  );
  const [first, second] = [new ObjectPackage(), new ObjectPackage()];
  // The number pushed into each package is the byte length of the entry created for it: five
  // bytes, then one float of four.
  first.buffers.push(Uint32Array.of(5).buffer);
  second.buffers.push(Uint32Array.of(4).buffer);
  first.createEntry('five', Uint8Array.of(1, 2, 3, 4, 5));
  second.createEntry('four', Float32Array.of(0.5));
  const file = await objectSerializer.serializeObjectPackage({ geometryPackage: first, materialPackage: second });
  expect((await hexOf(file)).slice(-48)).toBe('14000000050000000102030405040000000000003f000000');
  // The light form of a file is no Blob but has to hold the same bytes, and either form must be
  // readable.
  const small = await objectSerializer.packObjectFile({ geometryPackage: first, materialPackage: second });
  expect(small).not.toBeInstanceOf(Blob);
  expect(await hexOf(toBlob(small))).toBe(await hexOf(file));
  for (const content of [file, small]) {
    const entries = await objectSerializer.deserializeObjectPackage(content);
    expect({ ...entries }).toEqual({ five: Uint8Array.of(1, 2, 3, 4, 5), four: Float32Array.of(0.5) });
  }
});

test('files that are cut off or lie about their lengths are refused, not read beyond their end', async () => {
  const whole = await readFile(new URL('cube-v6.bin', FOLDER));
  // From an empty file, over one too short for a single 32-bit number, to one that lacks its last
  // 900 bytes.
  for (const length of [0, 3, 15, 40, 700, whole.length - 900]) {
    // subarray shares the memory of the whole file, and its buffer would still be the full one;
    // the copy is exactly as long as the cut.
    const cut = new Uint8Array(whole.subarray(0, length)).buffer;
    await expect(objectSerializer.deserializeObjectFromBinary(cut)).rejects.toThrow();
  }
  await expect(objectSerializer.deserializeObjectPackage(new Blob([], { type: 'image/png' }))).rejects.toThrow(
    'Unknown geometry blob mime type: image/png',
  );
  await expect(objectSerializer.deserializeObjectPackageFromLegacyLiteral('$GeometryType=mesh')).rejects.toThrow(
    /^Unsupported geometry package version: $/,
  );
});

test('a small file whose entries all claim the same bytes is refused before it fills the memory', async () => {
  const greedy = new ObjectPackage();
  greedy.buffers.push(Uint32Array.of(1000).buffer);
  greedy.createEntry('first', new Uint8Array(1000));
  // Two names now share one description, so both claim the same 1000 bytes.
  greedy.json['again'] = greedy.json['first'];
  const file = await objectSerializer.serializeObjectPackage({ geometryPackage: greedy });
  await expect(objectSerializer.deserializeObjectFromBinary(await file.arrayBuffer())).rejects.toThrow('overlap');
});

function makePart(name: string, groupId: number): Group {
  const part = new Group();
  part._name = name;
  part._groupId = groupId;
  return part;
}

/**
 * A caller may pass its own geometry to have it filled; the two parts, two slots and awkward names
 * give the stored lists something to lose.
 */
function makeMesh(geometry = new Geometry()): Mesh {
  // Corner 6 becomes (0, 1, 1/3). A third would change if stored with 32 bits, so an exact
  // comparison shows whether doubles were kept.
  const vertices = Array.from({ length: 8 }, (_, corner) => [corner & 1, (corner >> 1) & 1, (corner >> 2) / 3]);
  geometry.setVertices(Float64Array.from(vertices.flat()));
  geometry.setFaces(Int32Array.from(QUADS));
  geometry.setFacePolygonsAndGroups(Uint32Array.from([0, 1, 2, 3, 4, 5].flatMap((face) => [face, face < 3 ? 0 : 1])));
  geometry.setFaceTexturesUsed(true);
  geometry.setFaceTextures(Uint8Array.of(0, 1, 1, 0, 0, 0));
  geometry._groupIndex = 1;
  geometry._groupObject._groupId = -1;
  // Comma, plus sign and umlaut must come back unchanged.
  geometry._groupObject._children = [makePart('a,b+c', 0), makePart('Körper', 1)];
  const mesh = new Mesh(geometry);
  mesh.name = 'Cube, left';
  mesh.lightParameters.angle = 0.9;
  // The faces use slots 0 and 1, so all three material arrays need two slots: six maps and nine
  // colour numbers for each.
  mesh.setMaterialMaps(new Uint8Array(12));
  mesh.setMaterialColors(Float32Array.from([...mesh.getMaterialColors(), 0.25, 0.5, 1, 0, 0, 0, 0, 0, 0]));
  mesh.setMaterialParameters(Float32Array.from([...mesh.getMaterialParameters(), ...mesh.getMaterialParameters()]));
  return mesh;
}

test('a mesh comes back from its file as it was', async () => {
  const mesh = makeMesh();
  const { geometry } = mesh;
  const dimension = mesh.createAndAddDimension('length', [0, 1], 0, 'mm', '#d97706', '#d97706', '#d97706', '#d97706');
  dimension._customNameUsed = true;
  dimension.setName('width, left');
  geometry.storeGeometryDataForAnimation(new Matrix4(), mesh.material);
  geometry.registerTransformationDataForAnimation('move', new Vector3(1, 0, 0), settings, mesh.name, 'object', region);
  geometry.registerChangeColorDataForAnimation(mesh.name, { colors: [], diffuse: new Color(1, 0, 0) }, new Color(), []);
  geometry.registerMorphTargetDataForAnimation(geometry.getVertices(), geometry.getVertices(), mesh.name, 'sculpting');

  // Copied first, since the next statement writes into the mesh's own array; the object read later
  // is expected to have the flag as it was.
  const parameters = mesh.getMaterialParameters().slice();
  // Earlier programs did not store that the view decides about the edges.
  mesh.getMaterialParameters()[PARAMETER.wireframeOfView] = 0;

  const file = await objectSerializer.serializeObjectPackage(await new ObjectPacker().pack(mesh));
  const loaded = await objectSerializer.deserializeObjectPackage(file);
  if (!loaded) throw new Error('nothing was read');
  const read = new ObjectPacker().unpack(loaded) as Mesh;
  expect(read.geometry.getVertices()).toEqual(geometry.getVertices());
  expect(read.geometry.getFaces()).toEqual(geometry.getFaces());
  expect(read.geometry.getFaceTextures()).toEqual(geometry.getFaceTextures());
  expect(polygonsAndGroupsOf(read.geometry)).toEqual(polygonsAndGroupsOf(geometry));
  expect(read.geometry._groupObject._children.map(({ _name, _groupId }) => [_name, _groupId])).toEqual([
    ['a,b+c', 0],
    ['Körper', 1],
  ]);
  expect(read.getMaterialColors()).toEqual(mesh.getMaterialColors());
  expect(read.getMaterialParameters()).toEqual(parameters);
  // 32 bits hold 0.9 only roughly, so the expected value is rounded the same way.
  expect(read.lightParameters.angle).toBe(Math.fround(0.9));
  expect(read.getDimensions().map(({ _name, _customNameUsed }) => [_name, _customNameUsed])).toEqual([
    ['width, left', true],
  ]);
  const records = read.geometry.getRegisteredAnimations();
  // Each animation starts where the one before ended, with a length of 2.
  expect(records.map(({ _name, _startTime, _endTime }) => [_name, _startTime, _endTime])).toEqual([
    ['Cube, left_move', 0, 2],
    ['Cube, left_color', 2, 4],
    ['Cube, left_sculpting', 4, 6],
  ]);
});

async function readVertices(packages: ObjectPackages): Promise<Float64Array> {
  const file = await objectSerializer.serializeObjectPackage(packages);
  const { vertices } = await objectSerializer.deserializeObjectFromBinary(await file.arrayBuffer());
  if (!(vertices instanceof Float64Array)) throw new Error('no vertices were stored');
  return vertices;
}

test('a large mesh that changed in one place is stored anew there', async () => {
  const geometry = new Geometry();
  // 600,000 numbers are 200,000 vertices; one triangle is enough for faces, -1 standing for the
  // missing fourth corner.
  geometry.setVertices(new Float64Array(600_000).map((_, at) => at % 1000));
  geometry.setFaces(Int32Array.of(0, 1, 2, -1));
  const mesh = new Mesh(geometry);
  for (const at of [0, 599_999, 300_000, 300_000]) {
    geometry.getVertices()[at] *= -1;
    const stored = await readVertices(await new ObjectPacker().pack(mesh));
    expect(stored.findIndex((value, place) => value !== geometry.getVertices()[place])).toBe(-1);
  }
});

test('a large mesh that moves while it is packed is stored whole, where it came to lie', async () => {
  const geometry = new Geometry();
  geometry.setVertices(new Float64Array(600_000));
  geometry.setFaces(Int32Array.of(0, 1, 2, -1));
  let time = 0;
  // Each call moves the clock on by 1000; the real one is put back even if an expectation fails.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 1000));
  onTestFinished(() => clock.mockRestore());
  // Not awaited, so that the vertices can change while packing is under way.
  const packing = new ObjectPacker().pack(new Mesh(geometry));
  // On this clock every turn ends after one piece.
  await nextTurn();
  geometry.getVertices().fill(5);
  // The array is still the same object, so the version that three counts up here is what tells of
  // the change.
  geometry.getAttribute('position').needsUpdate = true;
  const stored = await readVertices(await packing);
  expect([stored.length, stored.every((value) => value === 5)]).toEqual([600_000, true]);
});

test('undo records can be read again and again, also after the browser database', async () => {
  const mesh = makeMesh();
  mesh.geometry.setVertexColorsUsed(true);
  mesh.geometry.setVertexColors(new Float32Array(24).map((_, at) => at / 24));
  mesh.geometry._lastPoint = new Vector3(1, 2, 3);
  // Cloning does to the record what the browser database does: plain data, typed arrays and blobs
  // survive, but class instances lose their class.
  const record = structuredClone(new UndoRedoGeometryPacker().pack(mesh));
  // Each vertex takes 24 bytes of position and 12 of colour, each face 16 for its corners and 8
  // for polygon and part: 288 + 144 = 432.
  expect(record.blob.size).toBe(8 * 36 + 6 * 24);
  for (const _ of [1, 2]) {
    const geometry = await rebuildFromExtractedGeometryDataForUndoRedo(record);
    if (!geometry.isMesh()) throw new Error('not a mesh');
    expect(geometry.getVertices()).toEqual(mesh.geometry.getVertices());
    expect(geometry.getVertexColors()).toEqual(mesh.geometry.getVertexColors());
    // The slots 0, 1, 1, 0, 0, 0 form three runs, hence three groups.
    expect([geometry.getEdgeAmount(), geometry.groups.length, geometry._groupIndex]).toEqual([12, 3, 1]);
    expect(geometry._lastPoint).toBeInstanceOf(Vector3);
    // Spoils the result of the first round: if it shared memory with the record, the second would
    // no longer find three groups.
    geometry.getFaceTextures()?.fill(9);
  }

  const sketch = new ProfileGeometry();
  sketch.setVertices([new ProfileVertex(0, 0, 0), new ProfileVertex(123.456789, 75.3, 0)]);
  sketch.setEdges([new ProfileEdge(0, 1)]);
  sketch.setColor(new Color(0x000000));
  const kept = new UndoRedoGeometryPacker().pack(new Profile(sketch));
  const restored = await rebuildFromExtractedGeometryDataForUndoRedo(kept);
  if (restored.isMesh()) throw new Error('not a sketch');
  expect([restored.getEdgeAmount(), restored.getColor().getHex()]).toEqual([1, 0]);
  // 32 bits would change 123.456789; undo records keep the full number.
  expect(restored.getVertices()[1].toArray()).toEqual([123.456789, 75.3, 0]);
});

test('a sculpted mesh is stored without its spare room', async () => {
  const geometry = new Geometry();
  makeMesh(geometry);
  await extractFromVerticesAndFaces(geometry);
  geometry.activateSculptState();
  geometry.initSculptingData();
  geometry.convertToDynamic();
  geometry._dynamicData.reAllocateArrays(1000);
  const packed = await new ObjectPacker().pack(new Mesh(geometry));
  const { geometry: read } = new ObjectPacker().unpack(
    (await objectSerializer.deserializeObjectPackage(await objectSerializer.serializeObjectPackage(packed))) ?? {},
  );
  if (!read.isMesh()) throw new Error('not a mesh');
  // The six quads have become twelve triangles on the same eight corners; the room reserved above
  // does not count.
  expect([read.getVertexAmount(), read.getFaceAmount()]).toEqual([8, 12]);
  expect(Array.from(polygonsAndGroupsOf(read).slice(-2))).toEqual([11, 0]);
});

test('a stored sketch has the coordinates that were typed, though files keep 32 bits', async () => {
  // The 2 in the middle is the geometry type of a profile, as in GEOMETRY_TYPES; 12.3 becomes
  // about 12.3000002 with 32 bits, and reading has to undo that.
  const geometry = await rebuildFromExtractedGeometryData({
    geometryProperties: Uint8Array.of(6, 2, 0).buffer,
    vertices: Float32Array.of(12.3, -1075.25, 0, 0.000001, 987.654, 100),
  });
  if (geometry.isMesh()) throw new Error('not a sketch');
  expect(geometry.getVertices().flatMap((vertex) => vertex.toArray())).toEqual([12.3, -1075.25, 0, 1e-6, 987.654, 100]);
});

test('a sketch whose curves have lost their smoothness is still drawn', async () => {
  // The spline takes three vertex ids from position 0, and each arc has four numbers: its
  // smoothness and three vertex ids.
  const geometry = await rebuildFromExtractedGeometryData({
    geometryProperties: Uint8Array.of(6, 2, 0).buffer,
    vertices: Float32Array.of(0, 0, 0, 5, 5, 0, 10, 0, 0),
    splines: Float32Array.of(Number.NaN),
    splineVertexStartCount: Uint32Array.of(0, 3),
    splineVertexIds: Uint32Array.of(0, 1, 2),
    arcs: Float32Array.of(-1, 0, 1, 2, 1e30, 0, 1, 2),
  });
  if (geometry.isMesh()) throw new Error('not a sketch');
  // NaN becomes 5 for the spline, -1 becomes 15 for the arc, and 1e30 is cut to 10,000.
  expect([...geometry.getSplines(), ...geometry.getArcs()].map(({ smoothness }) => smoothness)).toEqual([
    5, 15, 10_000,
  ]);
  expect(geometry.getPositions().every(Number.isFinite)).toBe(true);
});

test('a spline as long as no editor draws one still opens', async () => {
  // The middle vertex lies 1e12 away from the others, while the smoothness is an ordinary 5.
  const geometry = await rebuildFromExtractedGeometryData({
    geometryProperties: Uint8Array.of(6, 2, 0).buffer,
    vertices: Float32Array.of(0, 0, 0, 5, 1e12, 0, 10, 0, 0),
    splines: Float32Array.of(5),
    splineVertexStartCount: Uint32Array.of(0, 3),
    splineVertexIds: Uint32Array.of(0, 1, 2),
  });
  expect(geometry.getPositions().every(Number.isFinite)).toBe(true);
});

test('faces whose material is missing take the first', () => {
  // No materials are given, so slot 200 does not exist and the second face falls back to slot 0.
  const { geometry } = new ObjectPacker().unpack({
    geometryProperties: Uint8Array.of(6, 1, 0).buffer,
    vertices: Float64Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0),
    faces: Int32Array.of(0, 1, 2, -1, 2, 1, 0, -1),
    faceTextures: Uint8Array.of(0, 200),
  });
  expect(geometry.isMesh() && geometry.getFaceTextures()).toEqual(Uint8Array.of(0, 0));
});

test('part numbers that no editor gives are closed up', async () => {
  const geometry = await rebuildFromExtractedGeometryData({
    geometryProperties: Uint8Array.of(6, 1, 0).buffer,
    vertices: Float64Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0),
    faces: Int32Array.of(0, 1, 2, -1, 2, 1, 0, -1),
    facePolygonsAndGroups: Uint32Array.of(0, 7, 1, 4_000_000_000),
  });
  if (!geometry.isMesh()) throw new Error('not a mesh');
  // Parts 7 and 4,000,000,000 become 0 and 1, and the highest number in use follows.
  expect(Array.from(polygonsAndGroupsOf(geometry))).toEqual([0, 0, 1, 1]);
  expect([geometry._groupIndex, [...geometry._groupObject.getAllGroupIds()]]).toEqual([1, [0, 1]]);
});

test('faces that name missing vertices are left out, with a warning', async () => {
  const reportWarning = vi.fn();
  connectKernel({ reportWarning });
  // Face 1 names vertex 99, which does not exist, and face 2 vertex 3, whose x is NaN; faces 0 and
  // 3 remain.
  const geometry = await rebuildFromExtractedGeometryData({
    geometryProperties: Uint8Array.of(6, 1, 0).buffer,
    vertices: Float64Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0, Number.NaN, 0, 0),
    faces: Int32Array.of(0, 1, 2, -1, 0, 1, 99, -1, 0, 2, 3, -1, 2, 1, 0, -1),
    facePolygonsAndGroups: Uint32Array.of(7, 0, 8, 0, 9, 0, 4_000_000_000, 200),
  });
  connectKernel({ reportWarning: () => {} });
  expect(reportWarning).toHaveBeenCalledOnce();
  if (!geometry.isMesh()) throw new Error('not a mesh');
  // Polygons 7 and 4,000,000,000 are renumbered to 0 and 1, whereas part 200 keeps its number.
  expect(Array.from(polygonsAndGroupsOf(geometry))).toEqual([0, 0, 1, 200]);
  expect([geometry._groupIndex, geometry.boundingSphere?.radius]).toEqual([200, expect.any(Number)]);
});
