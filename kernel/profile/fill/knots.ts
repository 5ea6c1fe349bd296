import { Box3, Vector3 } from 'three';
import { BoxGrid } from '../../base/boxGrid';
import { MOST_CORNERS } from './rimSpan';
import type { Point2 } from './triangulate';

/** Cutting knots off can make the rest cross itself anew, in ever fewer places. */
const MOST_ROUNDS = 8;

const corner = new Vector3();

const turnOf = (a: Point2, b: Point2, c: Point2) =>
  Math.sign((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]));

const areCrossing = (a: Point2, b: Point2, c: Point2, d: Point2) =>
  turnOf(a, b, c) * turnOf(a, b, d) < 0 && turnOf(c, d, a) * turnOf(c, d, b) < 0;

/** The later and the earlier side of each pair that cross, and not only touch, each other. */
export function* findCrossings(sides: readonly (readonly [Point2, Point2])[]): Generator<[number, number]> {
  const grid = new BoxGrid();
  for (const [side, [from, to]] of sides.entries()) {
    const box = new Box3().expandByPoint(corner.set(...from, 0)).expandByPoint(corner.set(...to, 0));
    for (const other of grid.find(box)) if (areCrossing(from, to, ...sides[other])) yield [side, other];
    grid.add(box);
  }
}

/**
 * Per side of the loop 1 when it belongs to a knot: from a side to one that crosses it, the shorter way round. None in a
 * loop that is one great tangle.
 */
function markKnots(points: readonly Point2[]): Uint8Array {
  const count = points.length;
  const isTangled = new Uint8Array(count);
  for (const [side, other] of findCrossings(points.map((point, at) => [point, points[(at + 1) % count]]))) {
    const [from, length] = side - other <= count / 2 ? [other, side - other] : [side, count + other - side];
    if (length >= MOST_CORNERS - 1) return new Uint8Array(count);
    for (let step = 0; step <= length; step++) isTangled[(from + step) % count] = 1;
  }
  return isTangled;
}

/**
 * Where a loop crosses itself, as the cuts of folded scans do, the knot is cut off along a straight line. The rest
 * then crosses itself no more.
 */
export function cutKnots(
  loop: readonly number[],
  pointOf: (id: number) => Point2,
): { rest: readonly number[]; knots: number[][] } {
  const knots: number[][] = [];
  let rest = loop;
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const isTangled = markKnots(rest.map(pointOf));
    const start = isTangled.indexOf(0);
    if (start < 0 || !isTangled.includes(1)) break;
    const kept: number[] = [];
    let knot: number[] = [];
    for (let step = 1; step <= rest.length; step++) {
      const side = (start + step) % rest.length;
      if (knot.length === 0) kept.push(rest[side]);
      if (isTangled[side] === 1) knot.push(rest[side]);
      else if (knot.length > 0) {
        knots.push([...knot, rest[side]]);
        kept.push(rest[side]);
        knot = [];
      }
    }
    rest = kept;
  }
  return { rest, knots };
}
