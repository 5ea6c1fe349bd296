export interface OutlinePoint {
  x: number;
  y: number;
}

/** The outline of one drawn element, as a shape answers its points. */
export interface OutlineData {
  shape: OutlinePoint[];
  holes: OutlinePoint[][];
}

export interface OutlineBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** One element of a drawing as the workers get it. */
export interface SvgIntersectionElement {
  tagName: string;
  bb: OutlineBox;
  points: OutlineData;
}

export type OutlinePair = [first: number, second: number];

export interface PairCrossings {
  pair: OutlinePair;
  points: OutlinePoint[];
}

/** To a worker: first the elements, then some pairs at a time. */
export type SvgIntersectionsMessage = { elements: SvgIntersectionElement[] } | { pairs: OutlinePair[] };

const EPSILON = 1e-9;

/** How far along the segment the point lies, from 0 to 1; undefined beside it. */
function placeOn(a: OutlinePoint, b: OutlinePoint, point: OutlinePoint): number | undefined {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const square = dx * dx + dy * dy;
  if (square === 0) return undefined;
  const place = ((point.x - a.x) * dx + (point.y - a.y) * dy) / square;
  const distance = Math.abs((point.x - a.x) * dy - (point.y - a.y) * dx) / Math.sqrt(square);
  return distance <= EPSILON && place >= 0 && place <= 1 ? place : undefined;
}

function crossSegments(a: OutlinePoint, b: OutlinePoint, c: OutlinePoint, d: OutlinePoint): OutlinePoint[] {
  const [ux, uy, vx, vy] = [b.x - a.x, b.y - a.y, d.x - c.x, d.y - c.y];
  const turn = ux * vy - uy * vx;
  if (Math.abs(turn) <= EPSILON * Math.hypot(ux, uy) * Math.hypot(vx, vy)) {
    // Lines on top of each other meet where either ends.
    return [
      ...[c, d].filter((point) => placeOn(a, b, point) !== undefined),
      ...[a, b].filter((point) => placeOn(c, d, point) !== undefined),
    ];
  }
  const first = ((c.x - a.x) * vy - (c.y - a.y) * vx) / turn;
  const second = ((c.x - a.x) * uy - (c.y - a.y) * ux) / turn;
  const isWithin = (place: number) => place >= -EPSILON && place <= 1 + EPSILON;
  return isWithin(first) && isWithin(second) ? [{ x: a.x + first * ux, y: a.y + first * uy }] : [];
}

const areApart = (a: number, b: number, c: number, d: number) =>
  Math.max(a, b) < Math.min(c, d) - EPSILON || Math.max(c, d) < Math.min(a, b) - EPSILON;

function crossPaths(path: readonly OutlinePoint[], other: readonly OutlinePoint[], found: OutlinePoint[]): void {
  for (let i = 1; i < path.length; i++) {
    const [a, b] = [path[i - 1], path[i]];
    for (let j = 1; j < other.length; j++) {
      const [c, d] = [other[j - 1], other[j]];
      if (areApart(a.x, b.x, c.x, d.x) || areApart(a.y, b.y, c.y, d.y)) continue;
      for (const { x, y } of crossSegments(a, b, c, d)) {
        if (!found.some((known) => known.x === x && known.y === y)) found.push({ x, y });
      }
    }
  }
}

/** Where the lines of two outlines, holes included, meet. */
export function findCrossings(first: OutlineData, second: OutlineData): OutlinePoint[] {
  const found: OutlinePoint[] = [];
  for (const path of [first.shape, ...first.holes]) {
    for (const other of [second.shape, ...second.holes]) crossPaths(path, other, found);
  }
  return found;
}
