import Constrainautor from '@kninnug/constrainautor';
import Delaunator from 'delaunator';
import { PairTable } from './pairTable';
import { PointTable } from './weld';

export type Point2 = readonly [x: number, y: number];
export type IndexTriple = [a: number, b: number, c: number];

/** The triangles of an area that no line crosses. */
interface TriangleRegion {
  triangles: IndexTriple[];
  /** How many lines must be crossed at least to get here from outside. */
  depth: number;
}

type Line = [from: number, to: number];

/** The points and four corners far around them: no line then runs along the hull, where rounding does most harm. */
function frame(points: PointTable): Float64Array {
  const { coordinates, size } = points;
  const framed = new Float64Array(size * 2 + 8);
  const lowest = [Infinity, Infinity];
  const highest = [-Infinity, -Infinity];
  for (let at = 0; at < size * 2; at++) {
    framed[at] = coordinates[(at >> 1) * 3 + (at % 2)];
    lowest[at % 2] = Math.min(lowest[at % 2], framed[at]);
    highest[at % 2] = Math.max(highest[at % 2], framed[at]);
  }
  const margin = Math.max(highest[0] - lowest[0], highest[1] - lowest[1]);
  if (!Number.isFinite(margin)) throw new Error('Cannot triangulate an outline with a point that is not finite.');
  const [left, bottom, right, top] = [lowest[0] - margin, lowest[1] - margin, highest[0] + margin, highest[1] + margin];
  framed.set([left, bottom, right, bottom, right, top, left, top], size * 2);
  return framed;
}

/** Finds the points that lie exactly on a line. */
class PointsByX {
  #order?: number[];

  constructor(private readonly xy: Float64Array) {}

  /** From one end to the other, both included. */
  along(from: number, to: number): number[] {
    const { xy } = this;
    this.#order ??= Array.from({ length: xy.length / 2 }, (_, id) => id).sort((a, b) => xy[a * 2] - xy[b * 2]);
    const order = this.#order;
    const [ax, ay, bx, by] = [xy[from * 2], xy[from * 2 + 1], xy[to * 2], xy[to * 2 + 1]];
    const found: number[] = [];
    for (let at = this.#firstFrom(order, Math.min(ax, bx)); xy[order[at] * 2] <= Math.max(ax, bx); at++) {
      const x = xy[order[at] * 2];
      const y = xy[order[at] * 2 + 1];
      if ((y - ay) * (y - by) <= 0 && Constrainautor.intersectSegments(x, y, x, y, ax, ay, bx, by))
        found.push(order[at]);
    }
    return found.sort((a, b) => xy[a * 2] - xy[b * 2] || xy[a * 2 + 1] - xy[b * 2 + 1]);
  }

  #firstFrom(order: number[], x: number): number {
    let [low, high] = [0, order.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.xy[order[middle] * 2] < x) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}

/** The lines in pieces that run through no point. What is drawn twice encloses nothing, and is left out. */
function splitLines(lines: Line[], mesh: Constrainautor, xy: Float64Array): Line[] {
  if (mesh.untriangulatedPoints().length > 0) throw new Error('Cannot triangulate points that nearly coincide.');
  const points = new PointsByX(xy);
  const pieces = new PairTable(lines.length);
  const isOdd: boolean[] = [];
  for (const [from, to] of lines) {
    const stops = Number.isFinite(mesh.findEdge(from, to)) ? [from, to] : points.along(from, to);
    for (let at = 1; at < stops.length; at++) {
      const piece = pieces.add(stops[at - 1], stops[at]);
      isOdd[piece] = !isOdd[piece];
    }
  }
  return [...isOdd.keys()].filter((piece) => isOdd[piece]).map((piece) => [pieces.low(piece), pieces.high(piece)]);
}

/** Floods from the frame inward; the corners are still those of the library, which run clockwise. */
function floodRegions(mesh: Constrainautor, framePoint: number): TriangleRegion[] {
  const { triangles, halfedges } = mesh.del;
  const isFlooded = new Uint8Array(triangles.length / 3);
  const seeds = [{ triangle: Math.floor(mesh.vertMap[framePoint] / 3), depth: 0 }];
  const regions: TriangleRegion[] = [];
  for (const { triangle: seed, depth } of seeds) {
    if (isFlooded[seed] === 1) continue;
    isFlooded[seed] = 1;
    const flooded = [seed];
    for (const triangle of flooded) {
      for (let side = triangle * 3; side < triangle * 3 + 3; side++) {
        const beyond = Math.floor(halfedges[side] / 3);
        if (beyond < 0 || isFlooded[beyond] === 1) continue;
        if (mesh.isConstrained(side)) seeds.push({ triangle: beyond, depth: depth + 1 });
        else {
          isFlooded[beyond] = 1;
          flooded.push(beyond);
        }
      }
    }
    if (depth === 0) continue;
    const cornersOf = (side: number): IndexTriple => [triangles[side], triangles[side + 1], triangles[side + 2]];
    regions.push({ triangles: flooded.map((triangle) => cornersOf(triangle * 3)), depth });
  }
  return regions;
}

/**
 * Triangulates every area that the lines enclose; the triangles run counter-clockwise. Points at one place count as
 * one, and the triangles name the first. Throws when lines cross.
 */
export function triangulateRegions(points: readonly Point2[], edges: readonly Point2[]): TriangleRegion[] {
  const distinct = new PointTable(points.length);
  const distinctToGiven: number[] = [];
  const givenToDistinct = points.map(([x, y], given) => {
    const id = distinct.add(x, y, 0);
    distinctToGiven[id] ??= given;
    return id;
  });
  const lines = edges
    .map(([from, to]): Line => [givenToDistinct[from], givenToDistinct[to]])
    .filter(([a, b]) => a !== b);
  if (distinct.size < 3 || lines.length < 3) return [];
  const xy = frame(distinct);
  const mesh = new Constrainautor(new Delaunator(xy));
  mesh.constrainAll(splitLines(lines, mesh, xy));
  return floodRegions(mesh, distinct.size).map(({ triangles, depth }) => ({
    triangles: triangles.map(([a, b, c]) => [distinctToGiven[a], distinctToGiven[c], distinctToGiven[b]]),
    depth,
  }));
}

/** Of loops within loops, what is inside the outline, outside its holes, inside their islands, and so on. */
export const triangulateInside = (points: readonly Point2[], edges: readonly Point2[]): IndexTriple[] =>
  triangulateRegions(points, edges).flatMap(({ triangles, depth }) => (depth % 2 === 1 ? triangles : []));

/** The lines that close each of the loops, whose points follow one another in one list. */
export function sidesOfLoops(loops: readonly { length: number }[]): Point2[] {
  const sides: Point2[] = [];
  for (const { length } of loops) {
    const first = sides.length;
    for (let at = 0; at < length; at++) sides.push([first + at, first + ((at + 1) % length)]);
  }
  return sides;
}
