import { BufferAttribute, BufferGeometry } from 'three';
import { bytes, bytesOf, integer, message, readArray } from './messages';

/** Triangles as the modules exchange them; no index at all means three vertices for each. */
export interface TriangleMessage {
  /** x, y, z in single precision. */
  vertices: Uint8Array;
  faceIndices: Uint8Array;
  /** 4, 2, or 0 without an index. */
  bytesPerIndex: number;
}

export const MeshMessage = message<TriangleMessage>({ vertices: bytes, faceIndices: bytes, bytesPerIndex: integer });

function indexWidth(index: BufferAttribute | null): number {
  if (!index) return 0;
  return index.array instanceof Uint32Array ? 4 : 2;
}

export function packTriangles({ attributes, index }: BufferGeometry): TriangleMessage {
  return {
    vertices: bytesOf(attributes['position'].array as Float32Array),
    faceIndices: index ? bytesOf(index.array) : new Uint8Array(0),
    bytesPerIndex: indexWidth(index),
  };
}

/** 32-bit numbers when the width is 4, 16-bit otherwise. */
export const readIndex = (field: Uint8Array, width: number): Uint32Array | Uint16Array =>
  width === 4 ? readArray(Uint32Array, field) : readArray(Uint16Array, field);

export function unpackTriangles({ vertices, faceIndices, bytesPerIndex }: TriangleMessage): BufferGeometry {
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(readArray(Float32Array, vertices), 3));
  if (faceIndices.length > 0) geometry.setIndex(new BufferAttribute(readIndex(faceIndices, bytesPerIndex), 1));
  return geometry;
}
