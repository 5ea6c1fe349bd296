import { Vector3 } from 'three';
import type { IntersectionPlane } from '../geometry/intersectionPlane';
import type { Point2 } from './triangulate';

const offset = new Vector3();
const previous = new Vector3();

/** The plane coordinates of a point, which stays where it is. */
export function flatten(point: Vector3, plane: IntersectionPlane): Point2 {
  offset.subVectors(point, plane._center);
  return [offset.dot(plane._dx), offset.dot(plane._dy)];
}

export function unflatten([x, y]: Point2, plane: IntersectionPlane, out = new Vector3()): Vector3 {
  return out.copy(plane._center).addScaledVector(plane._dx, x).addScaledVector(plane._dy, y);
}

/** Twice the area of a loop, as a vector from whose tip the loop runs counter-clockwise. */
export function areaVectorOf(points: readonly Vector3[], out = new Vector3()): Vector3 {
  out.set(0, 0, 0);
  for (let at = 2; at < points.length; at++) {
    out.add(previous.subVectors(points[at - 1], points[0]).cross(offset.subVectors(points[at], points[0])));
  }
  return out;
}

export function centroidOf(points: readonly Vector3[]): Vector3 {
  return points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);
}
