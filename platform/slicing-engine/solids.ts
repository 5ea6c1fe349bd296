import type { Bytes, SettingTexts } from './schema';

const TRIANGLE_BYTES = 36;
const STL_HEADER_BYTES = 84;
const STL_TRIANGLE_BYTES = 50;
const EXPONENT_BITS = 0x7f800000;
const MINUS_ZERO = 0x80000000;

export interface Solid {
  /** The bits of the coordinates, nine a triangle. */
  corners: Uint32Array;
  settings: SettingTexts;
}

/** Leaves out the triangles that have a coordinate that is not finite. */
export function readCorners(vertices: Bytes): Uint32Array {
  const wholeTriangles = vertices.length - (vertices.length % TRIANGLE_BYTES);
  const corners = new Uint32Array(new Uint8Array(vertices.subarray(0, wholeTriangles)).buffer);
  let kept = 0;
  for (let at = 0; at < corners.length; at += 9) {
    let finite = true;
    for (let offset = 0; offset < 9; offset++) {
      const bits = corners[at + offset];
      if ((bits & EXPONENT_BITS) === EXPONENT_BITS) finite = false;
      corners[kept + offset] = bits === MINUS_ZERO ? 0 : bits;
    }
    if (finite) kept += 9;
  }
  return corners.subarray(0, kept);
}

function mix(hash: number, value: number): number {
  let mixed = Math.imul(hash, 0x9e3779b1) ^ value;
  mixed = Math.imul(mixed ^ (mixed >>> 16), 0x85ebca6b);
  mixed = Math.imul(mixed ^ (mixed >>> 13), 0xc2b2ae35);
  return mixed ^ (mixed >>> 16);
}

const hashCorner = (corners: Uint32Array, at: number) =>
  mix(mix(mix(1, corners[at]), corners[at + 1]), corners[at + 2]);

/** In a closed surface every edge is run through once in each direction, so these cancel. */
const hashEdge = (from: number, to: number) => mix(from, to) - mix(to, from);

export function isClosed(corners: Uint32Array): boolean {
  let sum = 0;
  for (let at = 0; at < corners.length; at += 9) {
    const a = hashCorner(corners, at);
    const b = hashCorner(corners, at + 3);
    const c = hashCorner(corners, at + 6);
    sum = (sum + hashEdge(a, b) + hashEdge(b, c) + hashEdge(c, a)) | 0;
  }
  return sum === 0;
}

function writeStl(parts: readonly Uint32Array[]): Bytes {
  const count = parts.reduce((sum, corners) => sum + corners.length / 9, 0);
  const file = new DataView(new ArrayBuffer(STL_HEADER_BYTES + count * STL_TRIANGLE_BYTES));
  file.setUint32(STL_HEADER_BYTES - 4, count, true);
  let afterNormal = STL_HEADER_BYTES + 12;
  for (const corners of parts) {
    for (let at = 0; at < corners.length; at += 9, afterNormal += STL_TRIANGLE_BYTES) {
      for (let offset = 0; offset < 9; offset++) file.setUint32(afterNormal + offset * 4, corners[at + offset], true);
    }
  }
  return new Uint8Array(file.buffer);
}

export interface MeshFile {
  stl: Bytes;
  settings: SettingTexts;
}

/** Open objects share one file: they may be the pieces of a solid, and each alone would be sliced into nothing. */
export function writeMeshFiles(solids: readonly Solid[]): MeshFile[] {
  const closed: Solid[][] = [];
  const open: Solid[] = [];
  for (const solid of solids.filter(({ corners }) => corners.length > 0)) {
    if (isClosed(solid.corners)) closed.push([solid]);
    else open.push(solid);
  }
  return [...closed, open]
    .filter((group) => group.length > 0)
    .map((group) => ({ stl: writeStl(group.map(({ corners }) => corners)), settings: group[0].settings }));
}
