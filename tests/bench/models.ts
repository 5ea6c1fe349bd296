import { type BufferGeometry, SphereGeometry } from 'three';

export const MODEL_SIZES = [10_000, 100_000, 1_000_000];

/** Aims hold for the largest model; the smaller ones show how the time grows. */
export const aimAtMillion = (triangles: number, aim: number): number | undefined =>
  triangles === 1_000_000 ? aim : undefined;

/** A closed sphere of about that many triangles, as positions with three corners each. */
export function makeTriangleSoup(triangles: number): BufferGeometry {
  const segments = Math.round(Math.sqrt(triangles));
  return new SphereGeometry(20, segments, Math.round(segments / 2) + 1).toNonIndexed();
}
