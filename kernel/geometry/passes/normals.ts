import type { Pass } from './faceRings';

/** What the normals of a mesh follow from. */
export interface NormalSource {
  vertices: Float64Array;
  faces: Int32Array;
  /** Without them every face is drawn by the triangle of its own number. */
  faceTriangles: Int32Array | null;
  /** The material of each face; without it all have the first. */
  slots: Uint8Array | null;
  /** 1 for materials whose faces are drawn with the normals of their vertices. */
  smoothSlots: Uint8Array;
  /** Where the faces of each polygon lie in the list; without them every face is a polygon. */
  polygonFaceRanges: Uint32Array | null;
  polygonFaceIds: Uint32Array | null;
}

/** Those of faces and vertices start at 0. */
export interface Normals {
  ofFaces: Float64Array;
  ofVertices: Float64Array;
  ofPolygons: Float32Array;
  drawn: Float32Array;
}

/** The corners of a face at the six places where a face of two render triangles is drawn. */
const DRAWN_CORNERS = [0, 1, 2, 0, 2, 3];

/** Writes the unit normal of corners a, b and c; false when they lie on one line. */
function writeNormal(vertices: Float64Array, a: number, b: number, c: number, out: Float64Array, at: number): boolean {
  const ux = vertices[b] - vertices[a];
  const uy = vertices[b + 1] - vertices[a + 1];
  const uz = vertices[b + 2] - vertices[a + 2];
  const vx = vertices[c] - vertices[a];
  const vy = vertices[c + 1] - vertices[a + 1];
  const vz = vertices[c + 2] - vertices[a + 2];
  const x = uy * vz - uz * vy;
  const y = uz * vx - ux * vz;
  const z = ux * vy - uy * vx;
  const length = Math.sqrt(x * x + y * y + z * z);
  if (!(length > 0)) return false;
  out[at] = x / length;
  out[at + 1] = y / length;
  out[at + 2] = z / length;
  return true;
}

/** The normal of a face; false for one without area, which looks up. */
export function writeFaceNormal(
  vertices: Float64Array,
  faces: Int32Array,
  face: number,
  out: Float64Array,
  at: number,
): boolean {
  const a = faces[face * 4] * 3;
  const c = faces[face * 4 + 2] * 3;
  const d = faces[face * 4 + 3] * 3;
  if (writeNormal(vertices, a, faces[face * 4 + 1] * 3, c, out, at)) return true;
  if (d >= 0 && writeNormal(vertices, a, c, d, out, at)) return true;
  out[at] = 0;
  out[at + 1] = 1;
  out[at + 2] = 0;
  return false;
}

/** Adds the normal of each face to those of its corners. */
function addToCorners(faces: Int32Array, faceNormals: Float64Array, sums: Float64Array, first: number, end: number) {
  for (let at = first * 4; at < end * 4; at++) {
    if (faces[at] < 0) continue;
    const vertex = faces[at] * 3;
    const face = (at >> 2) * 3;
    sums[vertex] += faceNormals[face];
    sums[vertex + 1] += faceNormals[face + 1];
    sums[vertex + 2] += faceNormals[face + 2];
  }
}

function normalize(vectors: Float64Array, first: number, end: number): void {
  for (let at = first * 3; at < end * 3; at += 3) {
    const x = vectors[at];
    const y = vectors[at + 1];
    const z = vectors[at + 2];
    const length = Math.sqrt(x * x + y * y + z * z) || 1;
    vectors[at] = x / length;
    vectors[at + 1] = y / length;
    vectors[at + 2] = z / length;
  }
}

/** A polygon takes the normal of the last face in its list. */
function writePolygonNormals(source: NormalSource, { ofFaces, ofPolygons }: Normals, first: number, end: number): void {
  const { polygonFaceRanges: ranges, polygonFaceIds: faceIds } = source;
  if (!ranges || !faceIds) {
    ofPolygons.set(ofFaces.subarray(first * 3, end * 3), first * 3);
    return;
  }
  for (let polygon = first; polygon < end; polygon++) {
    const last = faceIds[ranges[polygon * 2] + ranges[polygon * 2 + 1] - 1];
    for (let axis = 0; axis < 3; axis++) ofPolygons[polygon * 3 + axis] = ofFaces[last * 3 + axis];
  }
}

/** Copies three numbers per corner of a face to where the face is drawn. */
export function drawFace(
  faces: Int32Array,
  faceTriangles: Int32Array | null,
  face: number,
  source: ArrayLike<number>,
  target: Float32Array,
): void {
  for (let place = 0; place < 6; place++) {
    const half = place < 3 ? 0 : 1;
    const triangle = faceTriangles ? faceTriangles[face * 2 + half] : half === 0 ? face : -1;
    if (triangle < 0) return;
    const from = faces[face * 4 + DRAWN_CORNERS[place]] * 3;
    const to = triangle * 9 + (place % 3) * 3;
    target[to] = source[from];
    target[to + 1] = source[from + 1];
    target[to + 2] = source[from + 2];
  }
}

function fillTriangle(drawn: Float32Array, triangle: number, faceNormals: Float64Array, face: number): void {
  for (let at = triangle * 9; at < triangle * 9 + 9; at += 3) {
    drawn[at] = faceNormals[face * 3];
    drawn[at + 1] = faceNormals[face * 3 + 1];
    drawn[at + 2] = faceNormals[face * 3 + 2];
  }
}

/** Flat or smooth, as the material of each face asks. */
function drawNormals(source: NormalSource, { ofFaces, ofVertices, drawn }: Normals, first: number, end: number): void {
  const { faces, faceTriangles, slots, smoothSlots } = source;
  for (let face = first; face < end; face++) {
    if (smoothSlots[slots ? slots[face] : 0] === 1) {
      drawFace(faces, faceTriangles, face, ofVertices, drawn);
      continue;
    }
    if (!faceTriangles) {
      fillTriangle(drawn, face, ofFaces, face);
      continue;
    }
    for (let half = face * 2; half < face * 2 + 2; half++) {
      if (faceTriangles[half] >= 0) fillTriangle(drawn, faceTriangles[half], ofFaces, face);
    }
  }
}

/** The normals of each kind, added up. */
export type NormalSums = Record<'faces' | 'vertices' | 'polygons', number[]>;

function addUp(normals: ArrayLike<number>): number[] {
  let [x, y, z] = [0, 0, 0];
  for (let at = 0; at < normals.length; at += 3) {
    x += normals[at];
    y += normals[at + 1];
    z += normals[at + 2];
  }
  return [x, y, z];
}

export const addUpNormals = ({ ofFaces, ofVertices, ofPolygons }: Normals): NormalSums => ({
  faces: addUp(ofFaces),
  vertices: addUp(ofVertices),
  polygons: addUp(ofPolygons),
});

/** The passes that renew all normals, one after the other. */
export function listNormalPasses(source: NormalSource, normals: Normals): Pass[] {
  const { ofFaces, ofVertices, ofPolygons } = normals;
  const faceAmount = ofFaces.length / 3;
  const writeFaceNormals = (first: number, end: number) => {
    for (let face = first; face < end; face++) writeFaceNormal(source.vertices, source.faces, face, ofFaces, face * 3);
  };
  return [
    { count: faceAmount, run: writeFaceNormals },
    { count: faceAmount, run: (first, end) => addToCorners(source.faces, ofFaces, ofVertices, first, end) },
    { count: ofVertices.length / 3, run: (first, end) => normalize(ofVertices, first, end) },
    { count: ofPolygons.length / 3, run: (first, end) => writePolygonNormals(source, normals, first, end) },
    { count: faceAmount, run: (first, end) => drawNormals(source, normals, first, end) },
  ];
}
