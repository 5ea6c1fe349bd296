import { Box3, Vector3 } from 'three';
import { BoxGrid } from '../../base/boxGrid';
import type { SlidingPoints } from './slidingPoints';

/** Of a length: what rounding may leave. */
const TOLERANCE = 1e-9;
const NEARLY = 0.999;
const corner = new Vector3();

/** Places and ways of an outline in its plane, as numbers for the inner loops. */
interface FlatOutlines {
  /** x, y, and the ways along both, per point. */
  numbers: Float64Array;
  /** Per point the one that follows it. */
  next: Int32Array;
}

function flatten(
  outlines: readonly (readonly number[])[],
  normal: Vector3,
  points: SlidingPoints,
  vertices: Float64Array,
): FlatOutlines {
  const amount = outlines.reduce((sum, { length }) => sum + length, 0);
  const [numbers, next] = [new Float64Array(amount * 4), new Int32Array(amount)];
  const along = Math.abs(normal.x) < 0.6 ? new Vector3(1, 0, 0) : new Vector3(0, 1, 0);
  const u = along.cross(normal).normalize();
  const v = new Vector3().crossVectors(normal, u);
  const place = new Vector3();
  let at = 0;
  for (const outline of outlines) {
    const first = at;
    for (const point of outline) {
      place.fromArray(vertices, points.origins[point] * 3);
      const way = points.ways[point];
      numbers.set([place.dot(u), place.dot(v), way.dot(u), way.dot(v)], at * 4);
      next[at] = ++at;
    }
    next[at - 1] = first;
  }
  return { numbers, next };
}

/** Whether the outline turns away from the area at the point: only there can it run into another part of itself. */
function isReflex({ numbers: n, next }: FlatOutlines, before: number, size: number): boolean {
  const at = next[before];
  const after = next[at];
  const x = (point: number) => n[point * 4] + n[point * 4 + 2] * size;
  const y = (point: number) => n[point * 4 + 1] + n[point * 4 + 3] * size;
  const [ux, uy, vx, vy] = [x(at) - x(before), y(at) - y(before), x(after) - x(at), y(after) - y(at)];
  return ux * vy - uy * vx < -TOLERANCE * (Math.hypot(ux, uy) * Math.hypot(vx, vy));
}

/** The size at which a side of the outlines shrinks to nothing. */
function findShrinking({ numbers: n, next }: FlatOutlines, limit: number): number {
  let least = limit;
  for (let a = 0; a < next.length; a++) {
    const b = next[a];
    const [x, y] = [n[b * 4] - n[a * 4], n[b * 4 + 1] - n[a * 4 + 1]];
    const [dx, dy] = [n[b * 4 + 2] - n[a * 4 + 2], n[b * 4 + 3] - n[a * 4 + 3]];
    const squared = x * x + y * y;
    const closing = -(x * dx + y * dy);
    if (squared > 0 && closing > TOLERANCE * squared && squared / closing < least) least = squared / closing;
  }
  return least;
}

/** Where the points are, at every size up to the limit. */
function boxAround({ numbers: n }: FlatOutlines, limit: number, ...points: number[]): Box3 {
  const box = new Box3();
  for (const at of points) {
    for (const size of [0, limit])
      box.expandByPoint(corner.set(n[at * 4] + n[at * 4 + 2] * size, n[at * 4 + 1] + n[at * 4 + 3] * size, 0));
  }
  return box;
}

/** The size at which a point runs into a side elsewhere on the outlines. */
function findMeeting(outlines: FlatOutlines, limit: number): number {
  const { numbers: n, next } = outlines;
  let least = limit;
  const trial = limit * 1e-3;
  const sides = new BoxGrid();
  for (let a = 0; a < next.length; a++) sides.add(boxAround(outlines, limit, a, next[a]));
  for (let before = 0; before < next.length; before++) {
    if (!isReflex(outlines, before, trial)) continue;
    const p = next[before] * 4;
    for (const a of sides.find(boxAround(outlines, limit, next[before]))) {
      const [from, to] = [a * 4, next[a] * 4];
      // Twice: how far the point stands from the side, times the side's length, near size 0 and near the limit so far.
      const gap = (size: number) => {
        const [ax, ay] = [n[from] + n[from + 2] * size, n[from + 1] + n[from + 3] * size];
        const [bx, by] = [n[to] + n[to + 2] * size, n[to + 1] + n[to + 3] * size];
        const [px, py] = [n[p] + n[p + 2] * size, n[p + 1] + n[p + 3] * size];
        const [ux, uy] = [bx - ax, by - ay];
        const length = Math.hypot(ux, uy);
        return length > 0 ? (ux * (py - ay) - uy * (px - ax)) / length : 0;
      };
      // At the limit itself a side may have shrunk to nothing, and would tell no direction.
      const last = least * NEARLY;
      const [start, end] = [gap(trial), gap(last)];
      if (start <= TOLERANCE || end >= 0) continue;
      const size = trial + ((last - trial) * start) / (start - end);
      const [ax, ay] = [n[from] + n[from + 2] * size, n[from + 1] + n[from + 3] * size];
      const [ux, uy] = [n[to] + n[to + 2] * size - ax, n[to + 1] + n[to + 3] * size - ay];
      const along = ux * (n[p] + n[p + 2] * size - ax) + uy * (n[p + 1] + n[p + 3] * size - ay);
      if (along >= 0 && along <= ux * ux + uy * uy) least = size;
    }
  }
  return least;
}

/** By that size, a border that moves has left the patch, whatever stands in its way. */
function extentOf({ numbers: n, next }: FlatOutlines): number {
  let farthest = 0;
  for (let at = 0; at < next.length; at++)
    farthest = Math.max(farthest, Math.hypot(n[at * 4] - n[0], n[at * 4 + 1] - n[1]));
  return 2 * farthest;
}

/** The size at which two borders of one patch first meet, if that is below the limit. */
export function limitSize(
  outlines: readonly (readonly number[])[],
  normal: Vector3,
  points: SlidingPoints,
  vertices: Float64Array,
  limit: number,
): number {
  const flat = flatten(outlines, normal, points, vertices);
  const shrinking = findShrinking(flat, limit);
  const reach = Math.min(shrinking, extentOf(flat));
  const meeting = findMeeting(flat, reach);
  return meeting < reach ? meeting : shrinking;
}
