/*
 * Thins polylines and closed outlines to fewer points within a tolerance. A closed outline is
 * split at the two corners of its convex hull that lie farthest apart, each half is thinned as an
 * open polyline, and the points that survive are returned in their old order. The functions are
 * also passed to `publish` together with `THREEkv.PathUtils`.
 */
import { Line3, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import { pointToLineDistance } from '../mesh/orientation';
import type { IntegerPath, PathPoint } from './outlines/paths';
import './utilities';

/**
 * Scratch objects that are overwritten by each distance measured; only numbers leave the function.
 */
const segment = new Line3();
const nearest = new Vector3();

/** The distance from the segment between a and b. */
export function distanceFromPointToLine(point: Vector3, a: Vector3, b: Vector3): number {
  // A segment without length has no direction to project on, so the distance to its one point is
  // taken.
  return a.equals(b)
    ? point.distanceTo(a)
    : segment.set(a, b).closestPointToPoint(point, true, nearest).distanceTo(point);
}

/** The points of a polyline that keep it within the tolerance; `perpendicular` measures to endless lines. */
export function ramerDouglasPeucker<Point extends Vector3>(
  points: Point[],
  tolerance: number,
  perpendicular = false,
): Point[] {
  if (points.length < 3) return points;
  const measure = perpendicular ? pointToLineDistance : distanceFromPointToLine;
  const kept = new Uint8Array(points.length);
  const spans = [[0, points.length - 1]];
  // An explicit stack takes the place of recursion, so a long polyline can't exhaust the call
  // stack.
  for (let span = spans.pop(); span; span = spans.pop()) {
    const [first, last] = span;
    kept[first] = 1;
    kept[last] = 1;
    let farthest = -1;
    // A negative tolerance counts as 0, and since only a larger distance counts, points exactly on
    // the line are dropped.
    let largest = Math.max(tolerance, 0);
    for (let at = first + 1; at < last; at++) {
      const distance = measure(points[at], points[first], points[last]);
      if (distance <= largest) continue;
      largest = distance;
      farthest = at;
    }
    if (farthest >= 0) spans.push([first, farthest], [farthest, last]);
  }
  return points.filter((_, at) => kept[at] === 1);
}

/** The places of the corners of the convex hull. */
export function findConvexHull(path: readonly PathPoint[]): number[] {
  const order = [...path.keys()].sort((one, other) => path[one].X - path[other].X || path[one].Y - path[other].Y);
  const turnsLeft = (a: PathPoint, b: PathPoint, c: PathPoint) => (b.X - a.X) * (c.Y - a.Y) > (b.Y - a.Y) * (c.X - a.X);
  const half = (places: number[]) => {
    const hull: number[] = [];
    for (const place of places) {
      // Corners that don't turn left are dropped, points in the middle of a straight side
      // included.
      while (hull.length > 1 && !turnsLeft(path[hull[hull.length - 2]], path[hull[hull.length - 1]], path[place])) {
        hull.pop();
      }
      hull.push(place);
    }
    return hull.slice(0, -1);
  };
  // `reverse` turns the list in place, which is harmless because the first half is already
  // finished.
  return [...half(order), ...half(order.reverse())];
}

function findFarthestPair(path: IntegerPath): [first: number, second: number] {
  const hull = findConvexHull(path);
  let pair = [0, 0];
  let largest = -1;
  for (const one of hull) {
    for (const other of hull) {
      const squared = (path[one].X - path[other].X) ** 2 + (path[one].Y - path[other].Y) ** 2;
      if (squared <= largest) continue;
      largest = squared;
      pair = [one, other];
    }
  }
  return [Math.min(...pair), Math.max(...pair)];
}

/** A closed outline with fewer points; the tolerance is in the outline's own units. */
export function simplifyPath(path: IntegerPath, tolerance: number): IntegerPath {
  if (path.length < 4) return [...path];
  const [first, second] = findFarthestPair(path);
  const points = path.map(({ X, Y }) => new Vector3(X, Y, 0));
  const halves = [points.slice(first, second + 1), [...points.slice(second), ...points.slice(0, first + 1)]];
  // Both halves share the same vector objects, so the set finds a point by identity even where two
  // have equal coordinates.
  const kept = new Set(halves.flatMap((half) => ramerDouglasPeucker(half, tolerance)));
  return path.filter((_, at) => kept.has(points[at]));
}

const functions = {
  ramerDouglasPeucker,
  distanceFromPointToLine,
  perpendicularDistanceFromPointToLine: pointToLineDistance,
  simplifyPath,
};

declare module './utilities' {
  interface PathUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.PathUtils, functions);
