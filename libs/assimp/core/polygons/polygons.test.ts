/*
 * Checks that a solid with large, awkward polygons survives the import from each of seven files.
 * One set of points and polygons describes the stairs, and a maker for each format writes them out
 * with every side as a single polygon. The bytes go through importFile with the real conversion
 * modules, and the resulting glTF is read back. The mesh, with equal points joined, must be closed
 * and have the volume of the stairs, so a lost part of a side shows up.
 */
import { createRequire } from 'node:module';
import { expect, test } from 'vitest';
import { volumeOf } from '../../../../kernel/base/solids/enclosed';
import { isClosed } from '../../../../kernel/base/solids/triangles';
import { makeBox, toModelMesh } from '../../../../tests/exchangeFiles';
import { welded } from '../../../../tests/kernel/solids';
import type { Bytes } from '../../../native/messages';
import { Companions } from '../companions';
import { type ConversionHost, importFile } from '../importFile';
import { readGltf } from '../readers/readGltf';
import { encodeFbx, type FbxNode } from '../writers/fbxNodes';
import { writeFbx } from '../writers/writeFbx';
import { readBinaryFbx } from './fbxBinary';

const require = createRequire(import.meta.url);

/** Stairs of 1 by 1 by 1, three of them and three wide: their corners lie in line. */
const PROFILE = [0, 0, 3, 0, 3, 1, 2, 1, 2, 2, 1, 2, 1, 3, 0, 3];
const STEPS = PROFILE.length / 2;
/**
 * The eight corners of the profile at z = 0, then the same eight at z = 3: a point and its
 * counterpart at the other end are STEPS apart.
 */
const POINTS = [0, 3]
  .flatMap((z) => Array.from({ length: STEPS }, (_, at) => [PROFILE[at * 2], PROFILE[at * 2 + 1], z]))
  .flat();
const FRONT = Array.from({ length: STEPS }, (_, at) => at);
/**
 * Ten polygons: two ends of eight corners and eight sides of four. The profile runs
 * counterclockwise seen from above, so the end at z = 0 is reversed to face outwards like the
 * others.
 */
const POLYGONS = [
  FRONT.toReversed(),
  FRONT.map((at) => at + STEPS),
  ...FRONT.map((at) => [at, (at + 1) % STEPS, ((at + 1) % STEPS) + STEPS, at + STEPS]),
];

/**
 * Takes the nodes of a written box as a valid frame and puts the stairs in place of its geometry.
 */
function makeFbxNodes(): FbxNode[] {
  const nodes = readBinaryFbx(Object.values(writeFbx({ meshes: [toModelMesh(makeBox())] }, 'a'))[0]);
  const geometry = nodes.flatMap(({ children }) => children).find(({ name }) => name === 'Geometry');
  // The last corner of each outline gets the end mark: the front end, 7 down to 0, closes with -0
  // - 1 = -1.
  const outlines = POLYGONS.flatMap((outline) =>
    outline.map((at, place) => (place === outline.length - 1 ? -at - 1 : at)),
  );
  if (geometry) {
    // The layers hold values for the corners and polygons of the box, whose numbers do not fit the
    // stairs.
    geometry.children = geometry.children.filter(({ name }) => !name.startsWith('Layer'));
    for (const child of geometry.children) {
      if (child.name === 'Vertices') child.values = [Float64Array.from(POINTS)];
      if (child.name === 'PolygonVertexIndex') child.values = [Int32Array.from(outlines)];
    }
  }
  return nodes;
}

/**
 * The vcount list holds 8, 8 and then eight times 4; the p list has the 48 corners of these
 * polygons one after another.
 */
const makeCollada = () => `<COLLADA xmlns="http://www.collada.org/2005/11/COLLADASchema" version="1.4.1">
  <library_geometries><geometry id="g"><mesh><source id="p"><float_array id="a" count="${POINTS.length}">${POINTS.join(' ')}</float_array>
    <technique_common><accessor source="#a" count="${POINTS.length / 3}" stride="3"><param name="X" type="float"/><param name="Y" type="float"/>
    <param name="Z" type="float"/></accessor></technique_common></source><vertices id="v"><input semantic="POSITION" source="#p"/></vertices>
    <polylist count="${POLYGONS.length}"><input semantic="VERTEX" source="#v" offset="0"/>
    <vcount>${POLYGONS.map(({ length }) => length).join(' ')}</vcount><p>${POLYGONS.flat().join(' ')}</p></polylist></mesh></geometry></library_geometries>
  <library_visual_scenes><visual_scene id="s"><node><instance_geometry url="#g"/></node></visual_scene></library_visual_scenes>
  <scene><instance_visual_scene url="#s"/></scene></COLLADA>`;

function makeLwo(form: 'LWO2' | 'LXOB' | 'LWOB'): Uint8Array {
  const short = (value: number) => [value >> 8, value & 255];
  // The upper two bytes of the length are fixed at 0, so a chunk must stay below 65536 bytes. No
  // filling byte is added either: the contents given here all have an even length.
  const chunk = (name: string, bytes: number[]) => [...Buffer.from(name), 0, 0, ...short(bytes.length), ...bytes];
  const points = Buffer.alloc(POINTS.length * 4);
  for (const [at, value] of POINTS.entries()) points.writeFloatBE(value, at * 4);
  const isOld = form === 'LWOB';
  // In the old form the number of the surface, here 1, stands behind each outline. The newer forms
  // link polygons to tag 0 in a PTAG chunk of their own.
  const outlines = POLYGONS.flatMap((outline) => [outline.length, ...outline, ...(isOld ? [1] : [])].flatMap(short));
  const tags = POLYGONS.flatMap((_, at) => [...short(at), 0, 0]);
  const body = [
    ...Buffer.from(form),
    ...chunk(isOld ? 'SRFS' : 'TAGS', [...Buffer.from('red\0')]),
    ...(isOld ? [] : chunk('LAYR', Array(18).fill(0))),
    ...chunk('PNTS', [...points]),
    ...chunk('POLS', isOld ? outlines : [...Buffer.from('FACE'), ...outlines]),
    ...(isOld ? [] : chunk('PTAG', [...Buffer.from('SURF'), ...tags])),
    ...chunk('SURF', [...Buffer.from('red\0'), 0, 0]),
  ];
  return Uint8Array.from(chunk('FORM', body));
}

const POINT_LINES = Array.from({ length: POINTS.length / 3 }, (_, at) => POINTS.slice(at * 3, at * 3 + 3));

/**
 * The points and faces serve as normals too, which gives the normals a face list of matching size;
 * their directions do not matter to the checks. The note behind the number of faces and the
 * template in front are there to be read past.
 */
function makeDirectX(): string {
  const points = `${POINT_LINES.length};\n${POINT_LINES.map((point) => `${point.join(';')};`).join(',\n')};`;
  const faces = `${POLYGONS.length}; // sides\n${POLYGONS.map((outline) => `${outline.length};${outline};`).join(',\n')};`;
  const materials = `MeshMaterialList { 1; ${POLYGONS.length}; ${POLYGONS.map(() => 0)};;
    Material red { 1.0;0.0;0.0;1.0;; 5.0; 0.0;0.0;0.0;; 0.0;0.0;0.0;; } }`;
  return `xof 0303txt 0032\ntemplate Mesh { <3D82AB44-62DA-11cf-AB39-0020AF71E433> DWORD nVertices; }
    Mesh Stairs { ${points}\n${faces}\nMeshNormals { ${points}\n${faces} }\n${materials} }`;
}

/**
 * Each corner is followed by two texture coordinates, here 0 0, so a refs entry has three numbers.
 */
const makeAc = () => `AC3Db
MATERIAL "red" rgb 1 0 0 amb 0 0 0 emis 0 0 0 spec 0 0 0 shi 0 trans 0
OBJECT poly
numvert ${POINT_LINES.length}
${POINT_LINES.map((point) => point.join(' ')).join('\n')}
numsurf ${POLYGONS.length}
${POLYGONS.map((outline) => `SURF 0x20\nmat 0\nrefs ${outline.length}\n${outline.map((at) => `${at} 0 0`).join('\n')}`).join('\n')}
kids 0`;

// Both .lwo files have the same ending and are told apart by the format name in their bytes.
test.each([
  ['a.lwo', () => makeLwo('LWO2')],
  ['old.lwo', () => makeLwo('LWOB')],
  ['a.lxo', () => makeLwo('LXOB')],
  ['a.x', () => new TextEncoder().encode(makeDirectX())],
  ['a.ac', () => new TextEncoder().encode(makeAc())],
  ['a.fbx', () => encodeFbx(makeFbxNodes())],
  ['a.dae', () => new TextEncoder().encode(makeCollada())],
])('stairs whose sides are one polygon each come in whole: %s', async (name, makeBytes) => {
  const files = { [name]: makeBytes() as Bytes };
  const host: ConversionHost = {
    openForeignModule: () => require('assimpjs')(),
    openStepModule: () => require('occt-import-js')(),
    canShow: async () => true,
    makeOpaque: async (picture) => picture,
    log() {},
  };
  const { files: converted } = await importFile(name, files, new Companions(files, name), host);
  const [{ positions, index = new Uint32Array() }] = readGltf(
    converted['assimp.glb'],
    new Companions({}, ''),
    '',
    'stored',
  ).meshes;
  // Triangles may have corners of their own at the same position. Joined, they share edges, which
  // the check for closedness needs.
  const solid = welded({ positions: Float64Array.from(positions), triangles: index });
  expect(isClosed(solid.triangles)).toBe(true);
  // The steps have an area of 3 + 2 + 1 = 6, which times a width of 3 makes 18.
  expect(volumeOf(solid)).toBeCloseTo(18, 3);
});
