import { axisPlaneOf } from './axisPlane';
import { writeFaceNormal } from './normals';

/** Places of u and v on the face, of both render triangles of a quad. */
const FIRST_TRIANGLE = [0, 1, 2];
const SECOND_TRIANGLE = [0, 2, 3];
export const TRIANGLE_CORNERS = [FIRST_TRIANGLE, SECOND_TRIANGLE] as const;

/** The ranges that a projection lays the texture over; a flat object has no depth to divide by. */
export interface UvRange {
  lowX: number;
  lowY: number;
  lowZ: number;
  width: number;
  height: number;
  depth: number;
  tileU: number;
  tileV: number;
}

/** Writes u and v of the point (x, y, z) on a face with the normal (nx, ny, nz). */
export type Projection = (
  out: Float64Array,
  range: UvRange,
  x: number,
  y: number,
  z: number,
  nx: number,
  ny: number,
  nz: number,
) => void;

function set(out: Float64Array, u: number, v: number): void {
  out[0] = u;
  out[1] = v;
}

export const projectFace: Projection = (out, range, x, y, z, nx, ny, nz) => {
  const { tileU, tileV } = range;
  const [alongX, alongY, alongZ] = [
    (x - range.lowX) / range.width,
    (y - range.lowY) / range.height,
    (z - range.lowZ) / range.depth,
  ];
  const plane = axisPlaneOf(nx, ny, nz);
  if (plane === 'YZ') set(out, alongZ / tileU, alongY / tileV);
  else if (plane === 'XZ') set(out, alongZ / tileV, alongX / tileU);
  else set(out, alongX / tileU, alongY / tileV);
};

/** Pictures can be read from outside on every side: upright on the walls, and from the front on top. */
export const projectBox: Projection = (out, range, x, y, z, nx, ny, nz) => {
  const { lowX, lowY, lowZ, width, height, depth, tileU, tileV } = range;
  const plane = axisPlaneOf(nx, ny, nz);
  if (plane === 'YZ') set(out, (-z * nx - lowZ) / (depth * tileV), (y - lowY) / (height * tileU));
  else if (plane === 'XZ') set(out, (x - lowX) / (width * tileU), (-z * ny - lowZ) / (depth * tileV));
  else set(out, (x * nz - lowX) / (width * tileV), (y - lowY) / (height * tileU));
};

export const projectPlane: Projection = (out, range, x, _y, z) =>
  set(out, (z - range.lowZ) / (range.depth * range.tileU), (x - range.lowX) / (range.width * range.tileV));

/** The faces of a mesh whose texture coordinates are written. */
export interface UvFaces {
  vertices: Float64Array;
  faces: Int32Array;
  /** Without them they follow from the vertices. */
  faceNormals: Float64Array | null;
  /** Without them every face is drawn by the triangle of its own number. */
  faceTriangles: Int32Array | null;
  /** u, v of the four corners of each face. */
  faceUVs: Float32Array;
  drawnUVs: Float32Array;
}

const normal = new Float64Array(3);
const point = new Float64Array(2);

/** The unit normal of a face: the stored one is longer while sculpting, and a new mesh has none yet. */
function writeUnitNormal({ faceNormals, vertices, faces }: UvFaces, face: number): void {
  if (!faceNormals) writeFaceNormal(vertices, faces, face, normal, 0);
  const [from, at] = faceNormals ? [faceNormals, face * 3] : [normal, 0];
  let x = from[at];
  let y = from[at + 1];
  let z = from[at + 2];
  if (!(x * x + y * y + z * z > 0)) {
    const [a, b, c] = [faces[face * 4] * 3, faces[face * 4 + 1] * 3, faces[face * 4 + 2] * 3];
    const [ux, uy, uz] = [
      vertices[c] - vertices[b],
      vertices[c + 1] - vertices[b + 1],
      vertices[c + 2] - vertices[b + 2],
    ];
    const [vx, vy, vz] = [
      vertices[a] - vertices[b],
      vertices[a + 1] - vertices[b + 1],
      vertices[a + 2] - vertices[b + 2],
    ];
    x = uy * vz - uz * vy;
    y = uz * vx - ux * vz;
    z = ux * vy - uy * vx;
  }
  const scale = 1 / (Math.sqrt(x * x + y * y + z * z) || 1);
  normal[0] = x * scale;
  normal[1] = y * scale;
  normal[2] = z * scale;
}

export function drawUVsOfFace({ faceTriangles, faceUVs, drawnUVs }: UvFaces, face: number): void {
  for (let half = 0; half < 2; half++) {
    const triangle = faceTriangles ? faceTriangles[face * 2 + half] : half === 0 ? face : -1;
    if (!(triangle >= 0)) continue;
    const corners = TRIANGLE_CORNERS[half];
    for (let slot = 0; slot < 3; slot++) {
      drawnUVs[triangle * 6 + slot * 2] = faceUVs[face * 8 + corners[slot] * 2];
      drawnUVs[triangle * 6 + slot * 2 + 1] = faceUVs[face * 8 + corners[slot] * 2 + 1];
    }
  }
}

/** Lays a texture over one face, turned by the angle of this sine and cosine. */
export function projectOnFace(
  target: UvFaces,
  projection: Projection,
  range: UvRange,
  [cos, sin]: readonly [number, number],
  face: number,
): void {
  const { vertices, faces, faceUVs } = target;
  writeUnitNormal(target, face);
  const corners = faces[face * 4 + 3] < 0 ? 3 : 4;
  for (let corner = 0; corner < corners; corner++) {
    const at = faces[face * 4 + corner] * 3;
    projection(point, range, vertices[at], vertices[at + 1], vertices[at + 2], normal[0], normal[1], normal[2]);
    const u = point[0] - 0.5;
    const v = point[1] - 0.5;
    faceUVs[face * 8 + corner * 2] = cos * u - sin * v + 0.5;
    faceUVs[face * 8 + corner * 2 + 1] = cos * v + sin * u + 0.5;
  }
  drawUVsOfFace(target, face);
}
