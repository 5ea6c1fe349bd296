/*
 * Packs a three.js geometry into a text header, one record per vertex and one record per triangle,
 * in a buffer sized beforehand. The list of attributes that are present drives the header, the
 * size and the vertex loop alike, so their order must stay the same in all three. The render
 * session calls the function directly, and it is registered as a service too.
 */
import type { BufferGeometry } from 'three';
import { Services } from '../core/services';

declare module '../core/services' {
  interface ServiceMap {
    backendRenderer_plyExporter: typeof writePly;
  }
}

const FLOAT_PROPERTIES = { position: ['x', 'y', 'z'], normal: ['nx', 'ny', 'nz'], uv: ['s', 't'], uv2: ['s1', 't1'] };
const COLOR_PROPERTIES = ['red', 'green', 'blue'];
/**
 * One byte for the number of corners and three indices of four bytes: 1 + 3 * 4.
 */
const FACE_BYTES = 13;

/** A geometry as a binary PLY file, in its own coordinates. */
export function writePly(geometry: BufferGeometry): Uint8Array<ArrayBuffer> {
  const { attributes, index } = geometry;
  const floats = Object.entries(FLOAT_PROPERTIES).filter(([name]) => attributes[name]);
  const colors = attributes['color'] ? COLOR_PROPERTIES : [];
  const floatNames = floats.flatMap(([, names]) => names);
  const vertexCount = attributes['position'].count;
  // Without an index, three vertices in a row make a face; a remainder of one or two is dropped.
  const faceCount = Math.floor((index?.count ?? vertexCount) / 3);
  const header = [
    'ply',
    'format binary_little_endian 1.0',
    `element vertex ${vertexCount}`,
    ...floatNames.map((name) => `property float ${name}`),
    ...colors.map((name) => `property uchar ${name}`),
    `element face ${faceCount}`,
    'property list uchar int vertex_indices',
    'end_header\n',
  ].join('\n');
  // The header is plain ASCII, so its length in characters is its length in bytes. A box of 24
  // vertices with position, normal and uv adds 24 * 32 + 12 * 13 = 924 bytes.
  const bytes = new Uint8Array(
    header.length + vertexCount * (floatNames.length * 4 + colors.length) + faceCount * FACE_BYTES,
  );
  new TextEncoder().encodeInto(header, bytes);

  const view = new DataView(bytes.buffer);
  const columns = floats.map(([name, names]) => ({ values: attributes[name].array, size: names.length }));
  const colorValues = attributes['color']?.array;
  let at = header.length;
  for (let vertex = 0; vertex < vertexCount; vertex++) {
    for (const { values, size } of columns) {
      for (let axis = 0; axis < size; axis++, at += 4) view.setFloat32(at, values[vertex * size + axis], true);
    }
    // Channels are expected from 0 to 1, three to a vertex; the byte array cuts off fractions, so
    // 0.5 becomes 127.
    for (let channel = 0; channel < colors.length; channel++) bytes[at++] = colorValues[vertex * 3 + channel] * 255;
  }
  for (let corner = 0; corner < faceCount * 3; corner++, at += 4) {
    if (corner % 3 === 0) bytes[at++] = 3;
    view.setUint32(at, index ? index.array[corner] : corner, true);
  }
  return bytes;
}

Services.addFactory('backendRenderer_plyExporter', () => writePly);
