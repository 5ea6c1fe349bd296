import { type Sphere, Vector3 } from 'three';
import type { PlaneAxes } from './nestedOutlines';

/**
 * How a surface bends: the angles that it turns through from the middle of its points to their rim, along a direction
 * and across it. They are positive where it is round to the side of the normal.
 */
export interface SurfaceBend {
  direction: Vector3;
  most: number;
  least: number;
}

export interface SurfacePoint {
  point: Vector3;
  /** The normal of the body there, if any. */
  ground?: Vector3;
}

/** The cosine of the steepest slope that tells how a surface bends; walls on it are steeper. */
const STEEPEST_GROUND = 0.2;
/** Holds back what the points don't tell. */
const BEND_DAMPING = 1e-3;

/** The factors of a sum that fits best. Each sample has the terms of that sum, and then its value. */
function fitSum(samples: readonly number[][]): number[] {
  const size = samples[0].length - 1;
  const rows = Array.from({ length: size }, (_, row) =>
    samples[0].map((_, column) => samples.reduce((sum, sample) => sum + sample[row] * sample[column], 0)),
  );
  for (const [at, row] of rows.entries()) row[at] += BEND_DAMPING * samples.length;
  for (const [at, pivot] of rows.entries()) {
    for (const row of rows) {
      const share = row === pivot ? 0 : row[at] / pivot[at];
      for (let column = at; column <= size; column++) row[column] -= share * pivot[column];
    }
  }
  return rows.map((row, at) => row[size] / row[at]);
}

/** At each point the normal may be known: the outline of a circle alone would fit a body that bends the other way, too. */
export function measureBend(
  places: readonly SurfacePoint[],
  { center, radius }: Sphere,
  [across, up]: PlaneAxes,
  normal: Vector3,
): SurfaceBend {
  const samples = places.flatMap(({ point, ground }) => {
    const offset = point.clone().sub(center).divideScalar(radius);
    const [x, y] = [offset.dot(across), offset.dot(up)];
    const sample = [x * x, x * y, y * y, x, y, 1, -offset.dot(normal)];
    const rise = ground?.dot(normal) ?? 0;
    if (!ground || Math.abs(rise) < STEEPEST_GROUND) return [sample];
    const slopes = [ground.dot(across) / rise, ground.dot(up) / rise];
    return [sample, [2 * x, y, 0, 1, 0, 0, slopes[0]], [0, x, 2 * y, 0, 1, 0, slopes[1]]];
  });
  const [xx, xy, yy] = fitSum(samples);
  const [mean, spread] = [xx + yy, Math.hypot(xx - yy, xy)];
  const angle = Math.atan2(xy, xx - yy) / 2 + (mean < 0 ? Math.PI / 2 : 0);
  const direction = new Vector3().addScaledVector(across, Math.cos(angle)).addScaledVector(up, Math.sin(angle));
  const [most, least] = mean < 0 ? [mean - spread, mean + spread] : [mean + spread, mean - spread];
  return { direction, most, least };
}
