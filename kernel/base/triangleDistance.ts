import { Vector3 } from 'three';

const toPoint = new Vector3();

/** The share of a side at which the square of the distance is least. */
const clampToSide = (numerator: number, squaredLength: number): number =>
  squaredLength > 0 ? Math.min(Math.max(numerator / squaredLength, 0), 1) : 0;

/** Inside the triangle 0, beyond a side 1, 3 or 5, beyond a corner 2, 4 or 6. */
function regionOf(s: number, t: number, determinant: number): number {
  if (s + t > determinant) return s < 0 ? 2 : t < 0 ? 6 : 1;
  if (s < 0) return t < 0 ? 4 : 3;
  return t < 0 ? 5 : 0;
}

/**
 * The squared distance from a point to the triangle base, base + edge0, base + edge1, where a, b and c are
 * edge0 · edge0, edge0 · edge1 and edge1 · edge1. Writes the nearest point and its region into `out`.
 */
export function distance2PointTriangleEdges(
  point: Vector3,
  edge0: Vector3,
  edge1: Vector3,
  base: Vector3,
  a: number,
  b: number,
  c: number,
  out?: number[] | Float32Array | Float64Array,
): number {
  toPoint.subVectors(base, point);
  const d = toPoint.dot(edge0);
  const e = toPoint.dot(edge1);
  const f = toPoint.lengthSq();
  const determinant = Math.abs(a * c - b * b);
  let s = b * e - c * d;
  let t = b * d - a * e;
  const region = regionOf(s, t, determinant);
  if (region === 0) {
    s = determinant > 0 ? s / determinant : 0;
    t = determinant > 0 ? t / determinant : 0;
  } else if (region === 1 || (region === 2 && c + e > b + d) || (region === 6 && a + d > b + e)) {
    s = clampToSide(c + e - b - d, a - 2 * b + c);
    t = 1 - s;
  } else if (region === 5 || region === 6 || (region === 4 && d < 0)) {
    s = clampToSide(-d, a);
    t = 0;
  } else {
    s = 0;
    t = clampToSide(-e, c);
  }
  if (out) {
    out[0] = base.x + s * edge0.x + t * edge1.x;
    out[1] = base.y + s * edge0.y + t * edge1.y;
    out[2] = base.z + s * edge0.z + t * edge1.z;
    out[3] = region;
  }
  return Math.max(s * (a * s + b * t + 2 * d) + t * (b * s + c * t + 2 * e) + f, 0);
}
