/*
 * Builds one box as binary M3D and as A3D text and checks that the reader returns the same size,
 * colour and opacity from each. The binary builder can switch number size, packing and faces,
 * which also serves the damaged files at the end. The sizes, text offsets and palette positions
 * written here depend on each other and must change together.
 */
import { strToU8, zlibSync } from 'fflate';
import { expect, test } from 'vitest';
import { makeBox, toModelMesh } from '../../../../tests/exchangeFiles';
import { Companions } from '../companions';
import type { ModelMesh } from '../model';
import { readM3d } from './readM3d';

const box = toModelMesh(makeBox());
const corners = [...(box.index ?? [])];
const pointCount = box.positions.length / 3;
/** The positions as shares of the longest half side. */
const points = Array.from({ length: pointCount }, (_, at) => [...box.positions.slice(at * 3, at * 3 + 3), 15]).map(
  (point) => point.map((value) => value / 15),
);

const u32 = (...values: number[]) => [...new Uint8Array(Uint32Array.from(values).buffer)];
const f32 = (...values: number[]) => [...new Uint8Array(Float32Array.from(values).buffer)];
const i16 = (...values: number[]) => [...new Uint8Array(Int16Array.from(values).buffer)];
/**
 * The length counts the eight bytes of name and length too: two colours of four bytes give 16.
 */
const chunk = (name: string, bytes: number[]) => [...strToU8(name), ...u32(bytes.length + 8), ...bytes];

interface Binary {
  /** 1 for 16-bit coordinates, 2 for floats. */
  coordinates: 1 | 2;
  packed: boolean;
  /**
   * Replaced to name a point that the box lacks.
   */
  faces?: number[];
}

/** Indices of one byte, colours from a palette, no texture points and no bones. */
function makeM3d({ coordinates, packed, faces = corners }: Binary): Uint8Array<ArrayBuffer> {
  // Two bits hold a power of two: 1 gives two bytes, 2 gives four. The 3 at bits 8 and 14 makes 8,
  // which the reader takes as left out; the zero fields give one byte.
  const types = coordinates | (0 << 6) | (3 << 8) | (3 << 14);
  // The offset 12 used below for material and mesh is where "paint" starts, counted from the first
  // letter of "box".
  const texts = 'box\0MIT\0me\0\0paint\0';
  const toBytes = (point: number[]) => (coordinates === 1 ? i16(...point.map((part) => part * 32767)) : f32(...point));
  // 0x30 means three corners with nothing but a point index each.
  const triangles = Array.from({ length: faces.length / 3 }, (_, face) => [
    0x30,
    ...faces.slice(face * 3, face * 3 + 3),
  ]);
  // The material takes its name at 12, then property 0 with palette entry 1, then property 7 with
  // 0.5. Red is the lowest byte of a colour, so 0xff0080ff is 255, 128, 0.
  const model = [
    ...chunk('HEAD', [...f32(15), ...u32(types), ...strToU8(texts)]),
    ...chunk('CMAP', u32(0, 0xff0080ff)),
    ...chunk(
      'VRTS',
      points.flatMap((point) => [...toBytes(point), 0]),
    ),
    ...chunk('MTRL', [12, 0, 1, 7, ...f32(0.5)]),
    ...chunk('MESH', [0, 12, ...triangles.flat()]),
    ...strToU8('OMD3'),
  ];
  const preview = chunk('PRVW', [1, 2, 3]);
  const content = packed ? [...preview, ...zlibSync(Uint8Array.from(model))] : model;
  return Uint8Array.from([...strToU8('3DMO'), ...u32(content.length + 8), ...content]);
}

/**
 * The points end in CRLF and the other lines in LF, so both have to be read. A corner is point,
 * texture point and normal, the last taken from the vertex list again.
 */
const A3D = `3dmodel 15
box
MIT

Made by hand,
in two lines.

Textmap
0 0.25

Vertex
${points.map((point) => point.join(' ')).join('\r\n')}

Bones
root 0 0

Material my paint
Kd #ff0080ff
d 0.5
map_Kd wood

Mesh
use my paint
${corners.map((corner, at) => `${corner}/0/${corner}${at % 3 === 2 ? '\n' : ' '}`).join('')}`;

function sizeOf({ positions }: ModelMesh): number[] {
  return [0, 1, 2].map((axis) => {
    const values = [...positions].filter((_, at) => at % 3 === axis);
    // Rounding to hundredths absorbs what 16-bit coordinates lose: 5 comes back as about 4.9998.
    return Math.round((Math.max(...values) - Math.min(...values)) * 100) / 100;
  });
}

test.each<[string, Uint8Array<ArrayBuffer>]>([
  ['in floats', makeM3d({ coordinates: 2, packed: false })],
  ['in small numbers, packed behind a preview', makeM3d({ coordinates: 1, packed: true })],
  ['as text', strToU8(A3D) as Uint8Array<ArrayBuffer>],
])('a box comes in at its size, in its colour: %s', (_, bytes) => {
  const companions = new Companions({}, 'a.m3d');
  const { meshes } = readM3d(bytes, companions, 'a');
  expect(meshes.map(({ name, index }) => [name, index?.length])).toEqual([['a', 36]]);
  expect(sizeOf(meshes[0])).toEqual([10, 20, 30]);
  expect(meshes[0].material?.color.map((part) => Math.round(part * 255))).toEqual([255, 128, 0]);
  expect(meshes[0].material?.opacity).toBe(0.5);
  // The second byte is "D" in the binary form and "d" in the text.
  const isText = bytes[1] !== 0x44;
  expect(companions.requested).toEqual(isText ? ['wood.png'] : []);
  // The texture height is turned over, 0.25 to 0.75, and 24 points have 72 normal values. The
  // binary box carries neither.
  expect([meshes[0].uvs?.[1], meshes[0].normals?.length]).toEqual(isText ? [0.75, 72] : [undefined, undefined]);
});

// The cut file still states its full length, more than the 300 bytes left. The third states 32,
// its true length, so it passes that check and fails only at unpacking.
test.each<[string, Uint8Array<ArrayBuffer>, RegExp]>([
  ['cut off', makeM3d({ coordinates: 2, packed: false }).slice(0, 300), /breaks off/],
  ['naming a missing point', makeM3d({ coordinates: 2, packed: false, faces: [0, 1, 99] }), /does not hold/],
  ['of something else', strToU8('3DMO\x20\0\0\0nothing of the kind here') as Uint8Array<ArrayBuffer>, /unpacked/],
  ['of another kind', strToU8('solid') as Uint8Array<ArrayBuffer>, /does not begin/],
])('a file says what is wrong with it: %s', (_, bytes, reason) => {
  expect(() => readM3d(bytes, new Companions({}, 'a.m3d'), 'a')).toThrow(reason);
});
