import type { Vector3 } from 'three';
import { measureDistances } from '../mesh/paths/pathFrames';

/** One path of connected sketch edges. */
export interface PathObject {
  /** A closed path does not repeat its first point. */
  points: Vector3[];
  closedPath: boolean;
  /** With the closing leg of a closed path. */
  totalDistance: number;
  centroid?: Vector3;
  /** The points as they were picked, where `points` is derived from them. */
  initPoints?: Vector3[];
}

export function createPathObject(points: Vector3[], closedPath: boolean): PathObject {
  const walk = closedPath ? [...points, ...points.slice(0, 1)] : points;
  return { points, closedPath, totalDistance: measureDistances(walk).at(-1) ?? 0 };
}
