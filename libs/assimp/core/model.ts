import type { Bytes } from '../../native/messages';

export type Rgb = readonly [red: number, green: number, blue: number];

export interface Picture {
  /** File name with its ending. */
  name: string;
  /** Undefined when the bytes are of no kind that browsers show. */
  mimeType: string | undefined;
  bytes: Bytes;
}

/** Colours as they are shown, 0 to 1. */
export interface ModelMaterial {
  name: string;
  color: Rgb;
  emissive?: Rgb;
  opacity?: number;
  bumpScale?: number;
  map?: Picture;
  /** Clear areas of `map` cover the surface as well. */
  ignoresAlpha?: boolean;
  bumpMap?: Picture;
  normalMap?: Picture;
  emissiveMap?: Picture;
}

/** Triangles in the space of the file. */
export interface ModelMesh {
  name: string;
  positions: Float32Array;
  normals?: Float32Array;
  /** v runs downwards. */
  uvs?: Float32Array;
  /** r, g, b per vertex. */
  colors?: Float32Array;
  /** Three corners per triangle; without it every three vertices are one. */
  index?: Uint32Array;
  material?: ModelMaterial;
}

/** What every reader answers and every writer takes. */
export interface Model {
  meshes: ModelMesh[];
  /** What was left out, for the user to read. */
  warnings?: string[];
}

export const GREY: Rgb = [0.8, 0.8, 0.8];

/** 16 numbers, column by column. */
export type Matrix = readonly number[];

export const IDENTITY: Matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

export const scaling = (x: number, y = x, z = x): Matrix => [x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1];

export function multiply(a: Matrix, b: Matrix): Matrix {
  return Array.from({ length: 16 }, (_, at) => {
    const [column, row] = [at - (at % 4), at % 4];
    return a[row] * b[column] + a[row + 4] * b[column + 1] + a[row + 8] * b[column + 2] + a[row + 12] * b[column + 3];
  });
}

const isMirroring = (m: Matrix): boolean =>
  m[0] * (m[5] * m[10] - m[6] * m[9]) - m[4] * (m[1] * m[10] - m[2] * m[9]) + m[8] * (m[1] * m[6] - m[2] * m[5]) < 0;

function placePositions(positions: Float32Array, m: Matrix): Float32Array {
  const placed = new Float32Array(positions.length);
  for (let at = 0; at < positions.length; at += 3) {
    const x = positions[at];
    const y = positions[at + 1];
    const z = positions[at + 2];
    placed[at] = m[0] * x + m[4] * y + m[8] * z + m[12];
    placed[at + 1] = m[1] * x + m[5] * y + m[9] * z + m[13];
    placed[at + 2] = m[2] * x + m[6] * y + m[10] * z + m[14];
  }
  return placed;
}

/** Normals follow the cofactors of the matrix, which also hold when it squeezes the model flat. */
function placeNormals(normals: Float32Array, m: Matrix): Float32Array {
  const sign = isMirroring(m) ? -1 : 1;
  const cofactor = (a: number, b: number, c: number, d: number) => sign * (m[a] * m[b] - m[c] * m[d]);
  const c = [
    [cofactor(5, 10, 9, 6), cofactor(9, 2, 1, 10), cofactor(1, 6, 5, 2)],
    [cofactor(8, 6, 4, 10), cofactor(0, 10, 8, 2), cofactor(4, 2, 0, 6)],
    [cofactor(4, 9, 8, 5), cofactor(8, 1, 0, 9), cofactor(0, 5, 4, 1)],
  ].flat();
  const placed = new Float32Array(normals.length);
  for (let at = 0; at < normals.length; at += 3) {
    const [x, y, z] = [normals[at], normals[at + 1], normals[at + 2]];
    const nx = c[0] * x + c[1] * y + c[2] * z;
    const ny = c[3] * x + c[4] * y + c[5] * z;
    const nz = c[6] * x + c[7] * y + c[8] * z;
    const length = Math.hypot(nx, ny, nz) || 1;
    placed[at] = nx / length;
    placed[at + 1] = ny / length;
    placed[at + 2] = nz / length;
  }
  return placed;
}

export function sequence(count: number): Uint32Array {
  const index = new Uint32Array(count);
  for (let at = 0; at < count; at++) index[at] = at;
  return index;
}

function reverseCorners(index: Uint32Array): Uint32Array {
  const reversed = index.slice();
  for (let at = 0; at + 2 < index.length; at += 3) {
    reversed[at + 1] = index[at + 2];
    reversed[at + 2] = index[at + 1];
  }
  return reversed;
}

/** The mesh where the matrix puts it; a mirrored one keeps its outside. */
export function placeMesh(mesh: ModelMesh, matrix: Matrix): ModelMesh {
  if (matrix.every((value, at) => value === IDENTITY[at])) return mesh;
  return {
    ...mesh,
    positions: placePositions(mesh.positions, matrix),
    normals: mesh.normals && placeNormals(mesh.normals, matrix),
    index: isMirroring(matrix) ? reverseCorners(mesh.index ?? sequence(mesh.positions.length / 3)) : mesh.index,
  };
}

/** The mesh with each vertex where a matrix of its own puts it. */
export function bendMesh(mesh: ModelMesh, matrixOf: (vertex: number) => Matrix): ModelMesh {
  const positions = new Float32Array(mesh.positions.length);
  const normals = mesh.normals && new Float32Array(positions.length);
  let mirrored = 0;
  for (let at = 0; at < positions.length; at += 3) {
    const matrix = matrixOf(at / 3);
    positions.set(placePositions(mesh.positions.subarray(at, at + 3), matrix), at);
    if (mesh.normals) normals?.set(placeNormals(mesh.normals.subarray(at, at + 3), matrix), at);
    if (isMirroring(matrix)) mirrored++;
  }
  const isInsideOut = mirrored * 2 > positions.length / 3;
  const index = isInsideOut ? reverseCorners(mesh.index ?? sequence(positions.length / 3)) : mesh.index;
  return { ...mesh, positions, normals, index };
}

const MOST_MESHES = 100_000;
const MOST_NUMBERS = 200_000_000;

/** A short file can name its parts again and again, until they fill the memory and the page is lost. */
export class PlacedMeshes {
  readonly meshes: ModelMesh[] = [];
  #numbers = 0;

  add(mesh: ModelMesh, matrix: Matrix): void {
    this.#numbers += mesh.positions.length;
    if (this.meshes.length === MOST_MESHES || this.#numbers > MOST_NUMBERS)
      throw new Error('The file repeats its parts more often than there is room for.');
    this.meshes.push(placeMesh(mesh, matrix));
  }
}

const SIGNATURES: [type: string, at: number, text: string][] = [
  ['image/png', 1, 'PNG'],
  ['image/jpeg', 0, '\xff\xd8\xff'],
  ['image/gif', 0, 'GIF8'],
  ['image/webp', 8, 'WEBP'],
  ['image/bmp', 0, 'BM'],
  ['image/avif', 4, 'ftypavif'],
];

export function makePicture(name: string, bytes: Bytes): Picture {
  const head = String.fromCharCode(...bytes.subarray(0, 16));
  return { name, bytes, mimeType: SIGNATURES.find(([, at, text]) => head.startsWith(text, at))?.[0] };
}

const toStored = (value: number) => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055);
const toLinear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);

/** Colours of light as some formats and modules keep them, turned into those that are shown, and back. */
export const fromLinear = ([r, g, b]: readonly number[]): Rgb => [toStored(r), toStored(g), toStored(b)];
export const intoLinear = ([r, g, b]: readonly number[]): Rgb => [toLinear(r), toLinear(g), toLinear(b)];

/** The same for a list of colours, which is changed in place. */
export function convertColors(colors: Float32Array, convert: (color: readonly number[]) => Rgb): Float32Array {
  for (let at = 0; at < colors.length; at += 3) colors.set(convert([colors[at], colors[at + 1], colors[at + 2]]), at);
  return colors;
}
