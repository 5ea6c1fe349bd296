import { Vector3 } from 'three';
import { GEOM_TOLERANCE } from '../../base/constants';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import type { Point2 } from '../fill/triangulate';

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

/** The plane through the reference that fits the points best; of points on one line, one that holds that line. */
export function fitPlaneThrough(plane: IntersectionPlane, reference: Vector3, points: readonly Vector3[]): void {
  const other = points.find((point) => !point.equals(points[0]));
  const along = other ? new Vector3().subVectors(other, points[0]).normalize() : new Vector3();
  const isOnLine = (point: Vector3) => offset.subVectors(point, points[0]).cross(along).length() < GEOM_TOLERANCE;
  if (points.every(isOnLine)) {
    const normal = Math.abs(along.y) > 0.8 ? new Vector3(1, 0, 0) : new Vector3(0, 1, 0);
    plane.setFromPointAndNormal(reference, normal.addScaledVector(along, -normal.dot(along)).normalize());
  } else plane.setFromNeighborPoints(reference, points);
}
