import type { Vector2 } from 'three';
import { PATH_SCALE, type PathSet, toPathPoint } from './paths';

type Point = Pick<Vector2, 'x' | 'y'>;

const DEFAULT_SEGMENTS = 30;
/** Sides are cut into pieces no shorter than this, in model units. */
const SHORTEST_PIECE = 0.51;

// Every shape has a set of its own, which its next call refills.
const results = {
  circle: [] as PathSet,
  circle2: [] as PathSet,
  elipse: [] as PathSet,
  elipse3: [] as PathSet,
  donut: [] as PathSet,
  donut3: [] as PathSet,
  rectangle: [] as PathSet,
  rectangle2: [] as PathSet,
  rectangle3: [] as PathSet,
  custom: [] as PathSet,
};

interface Ring {
  center: Point;
  /** The half axes, which need not be perpendicular. */
  u: Point;
  v: Point;
}

const between = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
const scaled = ({ x, y }: Point, factor: number): Point => ({ x: x * factor, y: y * factor });

function fillWithRings(result: PathSet, rings: readonly Ring[], segments?: number, scale?: number): PathSet {
  const count = segments || DEFAULT_SEGMENTS;
  result.length = 0;
  for (const { center, u, v } of rings) {
    const ring = Array.from({ length: count }, (_, index) => {
      const angle = (2 * Math.PI * index) / count;
      const [cosine, sine] = [Math.cos(angle), Math.sin(angle)];
      const x = center.x + cosine * u.x + sine * v.x;
      return toPathPoint(x, center.y + cosine * u.y + sine * v.y, scale || PATH_SCALE);
    });
    result.push(ring);
  }
  return result;
}

/** The ring with one axis from a to b and the other of the given half length across it. */
function ringAlong(a: Point, b: Point, semiAxis: number): Ring {
  const u = { x: (b.x - a.x) / 2, y: (b.y - a.y) / 2 };
  const length = Math.hypot(u.x, u.y) || 1;
  return { center: between(a, b), u, v: { x: (-u.y / length) * semiAxis, y: (u.x / length) * semiAxis } };
}

/** The ring that fills the box between two corners. */
function ringInBox(a: Point, b: Point): Ring {
  return { center: between(a, b), u: { x: (a.x - b.x) / 2, y: 0 }, v: { x: 0, y: (a.y - b.y) / 2 } };
}

const withInnerRing = (outer: Ring): Ring[] => [outer, { ...outer, u: scaled(outer.u, 0.5), v: scaled(outer.v, 0.5) }];

export function circle(center: Point, radius: number, segments?: number): PathSet {
  return fillWithRings(results.circle, [{ center, u: { x: radius, y: 0 }, v: { x: 0, y: radius } }], segments);
}

/** The circle with a diameter from a to b. */
export function circle2(a: Point, b: Point, segments?: number, scale?: number): PathSet {
  const radius = Math.hypot(b.x - a.x, b.y - a.y) / 2;
  const ring = { center: between(a, b), u: { x: radius, y: 0 }, v: { x: 0, y: radius } };
  return fillWithRings(results.circle2, [ring], segments, scale);
}

/** The ellipse in the box between two corners. */
export function elipse(a: Point, b: Point, segments?: number): PathSet {
  return fillWithRings(results.elipse, [ringInBox(a, b)], segments);
}

export function elipse3(
  a: Point,
  b: Point,
  _c: Point | null,
  semiAxis: number,
  segments?: number,
  scale?: number,
): PathSet {
  return fillWithRings(results.elipse3, [ringAlong(a, b, semiAxis)], segments, scale);
}

export function donut(a: Point, b: Point, segments?: number, scale?: number): PathSet {
  return fillWithRings(results.donut, withInnerRing(ringInBox(a, b)), segments, scale);
}

export function donut3(
  a: Point,
  b: Point,
  _c: Point | null,
  semiAxis: number,
  segments?: number,
  scale?: number,
): PathSet {
  return fillWithRings(results.donut3, withInnerRing(ringAlong(a, b, semiAxis)), segments, scale);
}

function fillWithPoints(result: PathSet, points: readonly Point[]): PathSet {
  result.splice(
    0,
    result.length,
    points.map(({ x, y }) => toPathPoint(x, y)),
  );
  return result;
}

/** A band along the line from a to b, which may grow wider on its way. */
export function rectangle(a: Point, b: Point, halfWidthA: number, halfWidthB = halfWidthA): PathSet {
  const length = Math.hypot(b.x - a.x, b.y - a.y) || 1;
  const [nx, ny] = [-(b.y - a.y) / length, (b.x - a.x) / length];
  return fillWithPoints(results.rectangle, [
    { x: a.x + nx * halfWidthA, y: a.y + ny * halfWidthA },
    { x: b.x + nx * halfWidthB, y: b.y + ny * halfWidthB },
    { x: b.x - nx * halfWidthB, y: b.y - ny * halfWidthB },
    { x: a.x - nx * halfWidthA, y: a.y - ny * halfWidthA },
  ]);
}

export function rectangle2(a: Point, b: Point): PathSet {
  const [minX, maxX] = [Math.min(a.x, b.x), Math.max(a.x, b.x)];
  const [minY, maxY] = [Math.min(a.y, b.y), Math.max(a.y, b.y)];
  return fillWithPoints(results.rectangle2, [
    { x: minX, y: minY },
    { x: maxX, y: minY },
    { x: maxX, y: maxY },
    { x: minX, y: maxY },
  ]);
}

function countPieces(length: number, wanted: number): number {
  if (length <= SHORTEST_PIECE) return 1;
  return length / wanted > SHORTEST_PIECE ? wanted : Math.floor(length / SHORTEST_PIECE);
}

/** The rectangle on the side from a to b that grows towards c, its sides cut into pieces. */
export function rectangle3(a: Point, b: Point, c: Point, width: number, edges: number): PathSet {
  const length = Math.hypot(b.x - a.x, b.y - a.y);
  const u = { x: (b.x - a.x) / (length || 1), y: (b.y - a.y) / (length || 1) };
  const side = -u.y * (c.x - b.x) + u.x * (c.y - b.y) < 0 ? -1 : 1;
  const n = { x: -u.y * side, y: u.x * side };
  const points: Point[] = [a];
  const walk = (direction: Point, distance: number, pieces: number, steps: number) => {
    const from = points[points.length - 1];
    for (let step = 1; step <= steps; step++) {
      const walked = (distance * step) / pieces;
      points.push({ x: from.x + direction.x * walked, y: from.y + direction.y * walked });
    }
  };
  const [along, across] = [countPieces(length, edges), countPieces(width, edges)];
  walk(u, length, along, along);
  walk(n, width, across, across);
  walk(scaled(u, -1), length, along, along);
  walk(scaled(n, -1), width, across, across - 1);
  return fillWithPoints(results.rectangle3, points);
}

/** One brush stroke, ready to be widened. */
export function customPath(points: readonly Point[]): PathSet {
  return fillWithPoints(results.custom, points);
}
