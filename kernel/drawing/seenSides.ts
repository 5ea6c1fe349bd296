import { Vector3 } from 'three';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { findCrossings } from '../profile/fill/knots';
import type { Point2 } from '../profile/fill/triangulate';

const spanned = new Vector3();

/** Whether any sides cross, and not only touch, each other, as seen against the normal. */
export function areCrossing(sides: readonly Vector3[][], normal: Vector3): boolean {
  const plane = new IntersectionPlane(false).setFromPointAndNormal(new Vector3(), normal);
  const flat = (point: Vector3): Point2 => {
    const { x, y } = plane.projectPoint(point.clone());
    return [x, y];
  };
  return !findCrossings(sides.map(([from, to]) => [flat(from), flat(to)])).next().done;
}

/** What the sides of outlines cover, as seen against the normal; holes run the other way, and count against it. */
export const seenArea = (sides: readonly Vector3[][], normal: Vector3): number =>
  sides.reduce((sum, [from, to]) => sum + spanned.crossVectors(from, to).dot(normal) / 2, 0);
