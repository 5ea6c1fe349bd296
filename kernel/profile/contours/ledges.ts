import { Box3, Line3, Vector3 } from 'three';
import { BoxGrid } from '../../base/boxGrid';
import { sidesOfLoops, triangulateRegions } from '../../base/delaunay';
import { hooks } from '../../base/hooks';
import { PairTable } from '../../base/pairTable';
import { PointTable } from '../../base/weld';
import { makePointInPathTest, type PathPoint } from '../outlines/paths';
import { centroidOf } from '../planes/planeFrames';
import { toSixDecimals } from './shapeMesh';
import { stitchOutlines } from './walls';

/** A corner that lies closer to a side counts as part of it: files round by about as much. */
const NEAR = 1e-4;

/** The corners along one side of an outline: more than its ends where it meets another outline. */
export type Side = Vector3[];

interface Joint {
  lower: Side[];
  upper: Side[];
  /** Triangles over what sticks out of the other outline; they look out of the solid. */
  ledges: Vector3[][];
}

const line = new Line3();
const foot = new Vector3();

export const sidesOf = (outline: readonly Vector3[]): Side[] =>
  outline.map((corner, at) => [corner, outline[(at + 1) % outline.length]]);

const cornersOf = (sides: readonly Side[]): Vector3[] => sides.flatMap((side) => side.slice(0, -1));
const endsOf = (side: Side): [Vector3, Vector3] => [side[0], side[side.length - 1]];
const boxOf = (side: Side) => new Box3().setFromPoints(endsOf(side)).expandByScalar(NEAR);

/** Twice the area of a triangle; negative when it looks up. */
const turnOf = (a: Vector3, b: Vector3, c: Vector3) => (b.x - a.x) * (c.z - a.z) - (b.z - a.z) * (c.x - a.x);

/** Triangles in one plane that all look one way lie nowhere over each other. */
function liesOnce(band: readonly Vector3[][]): boolean {
  const heights = band.map(
    ([a, b, c]) => turnOf(a, b, c) / Math.max(a.distanceTo(b), b.distanceTo(c), c.distanceTo(a)),
  );
  return heights.every((height) => height > NEAR) || heights.every((height) => height < -NEAR);
}

/** The corner that the point is as good as, or the point itself. */
function settle(point: Vector3, corners: readonly Vector3[]): Vector3 {
  const distances = corners.map((corner) => corner.distanceTo(point));
  const least = Math.min(...distances);
  // Farther than from a side, or two corners could each lie on a side of the other.
  return least < 2 * NEAR ? corners[distances.indexOf(least)] : point;
}

function isOn(side: Side, corner: Vector3): boolean {
  const share = line.set(...endsOf(side)).closestPointToPointParameter(corner, false);
  return share > 0 && share < 1 && line.at(share, foot).distanceTo(corner) < NEAR;
}

function findCrossing(side: Side, other: Side): Vector3 | undefined {
  const [[a, b], [c, d]] = [endsOf(side), endsOf(other)];
  const [atStart, atEnd] = [turnOf(a, b, c), turnOf(a, b, d)];
  if (atStart * atEnd >= 0 || turnOf(c, d, a) * turnOf(c, d, b) >= 0) return undefined;
  const { x, y, z } = foot.lerpVectors(c, d, atStart / (atStart - atEnd));
  return new Vector3(toSixDecimals(x), y, toSixDecimals(z));
}

function enter(side: Side, corner: Vector3): void {
  if (side.some((known) => known.equals(corner))) return;
  const distance = corner.distanceTo(side[0]);
  const next = side.findIndex((known) => known.distanceTo(side[0]) > distance);
  side.splice(next, 0, corner);
}

/** Gives both sides a corner where they meet. */
function meet(side: Side, other: Side): void {
  const [ends, otherEnds] = [endsOf(side), endsOf(other)];
  const [onSide, onOther] = [otherEnds.filter((end) => isOn(side, end)), ends.filter((end) => isOn(other, end))];
  for (const end of onSide) enter(side, end);
  for (const end of onOther) enter(other, end);
  if (onSide.length + onOther.length > 0 || ends.some((end) => otherEnds.some((one) => one.equals(end)))) return;
  const crossing = findCrossing(side, other);
  if (!crossing) return;
  enter(side, crossing);
  enter(other, crossing);
}

/** A tip that has become too thin runs to and fro along one line: it ends where that line begins. */
function bluntTips(sides: readonly Side[]): void {
  for (const [at, side] of sides.entries()) {
    const next = sides[(at + 1) % sides.length];
    while (side.length > 2 && next.length > 2 && side[side.length - 2].equals(next[1])) {
      side.pop();
      next.shift();
    }
  }
}

const toPoint = ({ x, z }: Vector3): PathPoint => ({ X: x, Y: z });

function middleOfLargest(triangles: readonly Vector3[][]): PathPoint {
  const areas = triangles.map(([a, b, c]) => turnOf(a, b, c));
  return toPoint(centroidOf(triangles[areas.indexOf(Math.max(...areas))]));
}

/** Triangles over what only one of the outlines encloses. */
function spanLedges(below: readonly Vector3[], above: readonly Vector3[]): { lower: Vector3[][]; upper: Vector3[][] } {
  const places = new PointTable();
  const ids = [...below, ...above].map(({ x, y, z }) => places.add(x, y, z));
  const lines = new PairTable();
  for (const [from, to] of sidesOfLoops([below, above])) lines.add(ids[from], ids[to]);
  const corners = Array.from({ length: places.size }, (_, id) => new Vector3().fromArray(places.coordinates, id * 3));
  const regions = triangulateRegions(
    corners.map(({ x, z }) => [x, z]),
    Array.from({ length: lines.size }, (_, id) => [lines.low(id), lines.high(id)]),
  );
  const tests = [below, above].map((outline) => makePointInPathTest(outline.map(toPoint)));
  const ledges = { lower: [] as Vector3[][], upper: [] as Vector3[][] };
  for (const region of regions) {
    const triangles = region.triangles.map((triangle) => triangle.map((corner) => corners[corner]));
    const middle = middleOfLargest(triangles);
    const [isBelow, isAbove] = tests.map((test) => test(middle) === 1);
    if (isBelow && !isAbove) ledges.lower.push(...triangles.map((triangle) => triangle.reverse()));
    if (isAbove && !isBelow) ledges.upper.push(...triangles);
  }
  return ledges;
}

/** Puts a corner into the side that one of the triangles has from one corner to another. */
function splitTriangle(triangles: Vector3[][], from: Vector3, to: Vector3, middle: Vector3): void {
  const startOf = (triangle: Vector3[]) =>
    triangle.findIndex((corner, at) => corner.equals(from) && triangle[(at + 1) % 3].equals(to));
  const split = triangles.findIndex((triangle) => startOf(triangle) >= 0);
  if (split < 0) return;
  const tip = triangles[split][(startOf(triangles[split]) + 2) % 3];
  triangles.splice(split, 1, [from, middle, tip], [middle, to, tip]);
}

/** Outlines that touch from outside would share a line that has four faces: the lower one gets a corner more there. */
function partTouching(lower: readonly Side[], upper: readonly Side[], ledges: Vector3[][]): void {
  const pieces = upper.flatMap((side) => side.slice(1).map((corner, at) => [side[at], corner]));
  for (const side of lower) {
    for (let at = side.length - 1; at > 0; at--) {
      const [from, to] = [side[at - 1], side[at]];
      if (!pieces.some(([start, end]) => start.equals(to) && end.equals(from))) continue;
      const middle = new Vector3().lerpVectors(from, to, 0.5);
      side.splice(at, 0, middle);
      splitTriangle(ledges, to, from, middle);
    }
  }
}

function findLedges(below: readonly Vector3[], above: readonly Vector3[]): Joint {
  const [lower, upper] = [sidesOf(below), sidesOf(above.map((corner) => settle(corner, below)))];
  const grid = new BoxGrid();
  for (const side of upper) grid.add(boxOf(side));
  for (const side of lower) for (const near of grid.find(boxOf(side))) meet(side, upper[near]);
  for (const sides of [lower, upper]) bluntTips(sides);
  const ledges = spanLedges(cornersOf(lower), cornersOf(upper));
  partTouching(lower, upper, ledges.lower);
  return { lower, upper, ledges: [...ledges.lower, ...ledges.upper] };
}

/** Closes what sticks out where one outline stands on another. Both lie in one plane, and run the same way round. */
export function joinOutlines(below: readonly Vector3[], above: readonly Vector3[]): Joint {
  const band = stitchOutlines(above, below).filter((triangle) =>
    triangle.every((corner, at) => !corner.equals(triangle[(at + 1) % 3])),
  );
  const plain = { lower: sidesOf(below), upper: sidesOf(above), ledges: band };
  if (liesOnce(band)) return plain;
  try {
    return findLedges(below, above);
  } catch (error) {
    // Slivers can cross anew when their corners are drawn to the other outline; the band at least closes the solid.
    hooks.trace('What sticks out of an outline could not be found', error);
    return plain;
  }
}
