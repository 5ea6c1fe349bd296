import {
  Clipper64,
  ClipperOffset,
  ClipType,
  EndType,
  FillRule,
  JoinType,
  type Path64,
  type Paths64,
  type Point64,
  simplifyPaths as straighten,
} from 'clipper2-ts';
import { findTouches, haveTouches } from './outlineTouches';
import { type IntegerPath, type PathPoint, type PathSet, pathArea } from './paths';

const engine = new Clipper64();
const offsetter = new ClipperOffset();

const toLibrary = (paths: readonly IntegerPath[]): Paths64 =>
  paths.map((path): Path64 => path.map(({ X, Y }) => ({ x: X, y: Y })));

/** The library fails on a path without any. */
const hasCorners = ({ length }: IntegerPath): boolean => length > 0;

const isSame = (a: Point64, b: Point64): boolean => a.x === b.x && a.y === b.y;

const turnsBack = (a: Point64, b: Point64, c: Point64): boolean =>
  a.y === b.y && b.y === c.y && (b.x - a.x) * (c.x - b.x) < 0;

/** Such a corner encloses nothing with its neighbours. */
const isIdle = (previous: Point64, corner: Point64, next: Point64): boolean =>
  isSame(corner, next) || turnsBack(previous, corner, next);

/**
 * Where a horizontal runs back over itself, the library goes on in the old direction, and may never end. An outline
 * loses nothing without the corners at which it turns round.
 */
function toOutline(path: IntegerPath): Path64 {
  const outline: Path64 = [];
  for (const { X, Y } of path) {
    const corner = { x: X, y: Y };
    while (outline.length > 1 && isIdle(outline[outline.length - 2], outline[outline.length - 1], corner))
      outline.pop();
    outline.push(corner);
  }
  while (outline.length > 2) {
    const last = outline[outline.length - 1];
    if (isIdle(outline[outline.length - 2], last, outline[0])) outline.pop();
    else if (isIdle(last, outline[0], outline[1])) outline.shift();
    else break;
  }
  return outline;
}

const toOutlines = (paths: readonly IntegerPath[]): Paths64 => paths.filter(hasCorners).map(toOutline);

/** An open line would lose some of its length that way, and is parted where it turns round. */
function toLines(path: IntegerPath): Paths64 {
  let line: Path64 = [];
  const lines = [line];
  for (const { X, Y } of path) {
    const corner = { x: X, y: Y };
    const last = line.at(-1);
    if (last && isSame(last, corner)) continue;
    if (last && line.length > 1 && turnsBack(line[line.length - 2], last, corner)) {
      line = [last];
      lines.push(line);
    }
    line.push(corner);
  }
  return lines;
}

const fromLibrary = (paths: Paths64): PathSet => paths.map((path) => path.map(({ x, y }) => ({ X: x + 0, Y: y + 0 })));

function combine(type: ClipType, subject: PathSet, other: PathSet, fill = FillRule.EvenOdd): PathSet {
  const solution: Paths64 = [];
  engine.clear();
  engine.addSubject(toOutlines(subject));
  if (other.length > 0) engine.addClip(toOutlines(other));
  engine.execute(type, fill, solution);
  return fromLibrary(solution);
}

function replaceAll(paths: PathSet, result: PathSet): void {
  paths.length = 0;
  for (const path of result) paths.push(path);
}

/** The clipping engine's state is only of interest to callers that want its memory back. */
export const clippingEngine = { clear: (): void => engine.clear() };

/** The subject becomes what both cover. */
export function intersectPaths(subject: PathSet, clip: PathSet): void {
  replaceAll(subject, combine(ClipType.Intersection, subject, clip));
}

/** The subject becomes what either covers. */
export function mergePaths(subject: PathSet, other: PathSet): void {
  replaceAll(subject, combine(ClipType.Union, subject, other));
}

/** The subject loses what the other covers. */
export function subtractPaths(subject: PathSet, other: PathSet): void {
  replaceAll(subject, combine(ClipType.Difference, subject, other));
}

/** The same area without crossing edges or paths that enclose nothing. */
export function simplifyPaths(paths: PathSet): PathSet {
  return combine(ClipType.Union, paths, []);
}

/** What the paths wind round: unlike the following, a path that runs the other way takes away. */
export function uniteByWinding(paths: PathSet): PathSet {
  return combine(ClipType.Union, paths, [], FillRule.NonZero);
}

/** The outline of all that the closed paths cover together. */
export function removeInnerEdgesFromPaths(paths: PathSet): PathSet {
  const oriented = paths.map((path) => (pathArea(path) < 0 ? [...path].reverse() : path));
  return combine(ClipType.Union, oriented, [], FillRule.NonZero);
}

/** The pieces of open lines that lie outside the closed paths. */
export function getFilementsOutsidePolygons(paths: PathSet, filaments: PathSet): PathSet {
  if (paths.length === 0) return filaments.map((filament) => [...filament]);
  const closed: Paths64 = [];
  const open: Paths64 = [];
  engine.clear();
  engine.addOpenSubject(filaments.filter(hasCorners).flatMap(toLines));
  engine.addClip(toOutlines(paths.map((path) => (pathArea(path) < 0 ? [...path].reverse() : path))));
  engine.execute(ClipType.Difference, FillRule.NonZero, closed, open);
  return fromLibrary(open);
}

const JOINS = { square: JoinType.Square, round: JoinType.Round, miter: JoinType.Miter } as const;
const ENDS = { closed: EndType.Polygon, square: EndType.Square, round: EndType.Round, butt: EndType.Butt } as const;

/** Widens paths: add them, then execute with half the width in path units. */
export const pathOffsetter = {
  addPaths(paths: PathSet, join: keyof typeof JOINS, end: keyof typeof ENDS): void {
    offsetter.addPaths(toLibrary(paths), JOINS[join], ENDS[end]);
  },
  execute(result: PathSet, distance: number): void {
    const solution: Paths64 = [];
    offsetter.execute(distance, solution);
    replaceAll(result, fromLibrary(solution));
  },
  clear: (): void => offsetter.clear(),
};

/** Leaves out corners that lie within the distance of their neighbour, or of the line between their neighbours. */
export function cleanPaths(paths: PathSet, distance: number): PathSet {
  return fromLibrary(straighten(toLibrary(paths), distance, true)).filter(({ length }) => length > 2);
}

/**
 * All outlines move outward by the distance in path units, or inward when it is negative. The mitre of a corner is at
 * most so many times as long as the distance.
 */
export function widenPaths(paths: PathSet, distance: number, longestMitre?: number): PathSet {
  const solution: Paths64 = [];
  const widener = new ClipperOffset(longestMitre);
  widener.addPaths(toLibrary(simplifyPaths(paths)), JoinType.Miter, EndType.Polygon);
  widener.execute(distance, solution);
  return fromLibrary(solution);
}

/** One widening can close another gap to nothing. */
const MOST_WIDENINGS = 5;

/**
 * Outlines that touch in a point give a solid with four faces on an edge. Where any do, all are widened by the
 * distance; otherwise the paths come back as they are.
 */
export function widenTouchingPaths(paths: PathSet, distance: number): PathSet {
  let widened = paths;
  for (let round = 0; round < MOST_WIDENINGS && haveTouches(widened); round++) widened = widenPaths(widened, distance);
  return widened;
}

const squareAround = ({ X, Y }: PathPoint, reach: number): IntegerPath => [
  { X: X - reach, Y: Y - reach },
  { X: X + reach, Y: Y - reach },
  { X: X + reach, Y: Y + reach },
  { X: X - reach, Y: Y + reach },
];

/** Cuts a square out wherever outlines touch; everything else stays in its place. */
export function notchTouchingPaths(paths: PathSet, reach: number): PathSet {
  const notched = [...paths];
  // In a narrow gap the touch only moves on to the end of the notch, so the next one is larger.
  for (let size = reach; ; size *= 2) {
    const squares = Array.from(findTouches(notched), (corner) => squareAround(corner, size));
    if (squares.length === 0) return notched;
    subtractPaths(notched, uniteByWinding(squares));
  }
}

export type { PathPoint };
