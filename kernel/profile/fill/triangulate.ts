import earcut from 'earcut';
import { type IndexTriple, type Point2, sidesOfLoops, triangulateRegions } from '../../base/delaunay';
import { hooks } from '../../base/hooks';

export type { IndexTriple, Point2 };

function runsClockwise(a: Point2, b: Point2, c: Point2): boolean {
  return (b[0] - a[0]) * (c[1] - a[1]) < (b[1] - a[1]) * (c[0] - a[0]);
}

/**
 * The triangles of each area inside the outer loop and outside the holes. They run counter-clockwise, however the
 * outline runs. Points at one place count as one: the triangles name the first. Edges that cross give no triangles.
 */
export function triangulateAreas(points: readonly Point2[], edges: readonly Point2[]): IndexTriple[][] {
  try {
    const regions = triangulateRegions(points, edges);
    return regions.filter(({ depth }) => depth % 2 === 1).map(({ triangles }) => triangles);
  } catch (error) {
    hooks.trace('An outline could not be triangulated', error);
    return [];
  }
}

export const constrainedDelaunayTriangulation = (points: readonly Point2[], edges: readonly Point2[]): IndexTriple[] =>
  triangulateAreas(points, edges).flat();

/** The same for an outline and its holes; the triangles number the points of all loops in their order. */
export const triangulateLoops = (loops: readonly (readonly Point2[])[]): IndexTriple[] =>
  constrainedDelaunayTriangulation(loops.flat(), sidesOfLoops(loops));

/** Cuts off ears; faster and coarser. Coordinates one after the other, the holes after the outline. */
export function earClippingTriangulation(coordinates: readonly number[], holeStarts: readonly number[] = []): number[] {
  const indices = earcut([...coordinates], [...holeStarts]);
  const at = (index: number): Point2 => [coordinates[index * 2], coordinates[index * 2 + 1]];
  for (let first = 0; first < indices.length; first += 3) {
    const [a, b, c] = indices.slice(first, first + 3);
    if (runsClockwise(at(a), at(b), at(c))) indices.splice(first + 1, 2, c, b);
  }
  return indices;
}

/** Triangles of a contour with holes; they number the contour's points, then those of the holes. */
export function simpleTriangulation(
  contour: readonly { x: number; y: number }[],
  holes: readonly (readonly { x: number; y: number }[])[] = [],
): IndexTriple[] {
  const holeStarts: number[] = [];
  let count = contour.length;
  for (const hole of holes) {
    holeStarts.push(count);
    count += hole.length;
  }
  const points = [contour, ...holes].flat();
  const indices = earClippingTriangulation(
    points.flatMap(({ x, y }) => [x, y]),
    holeStarts,
  );
  return Array.from({ length: indices.length / 3 }, (_, triangle): IndexTriple => {
    const [a, b, c] = indices.slice(triangle * 3, triangle * 3 + 3);
    return [a, b, c];
  });
}

function hasStraightCorner(loop: readonly Point2[]): boolean {
  return loop.some(([x, y], at) => {
    const [before, after] = [loop[(at + loop.length - 1) % loop.length], loop[(at + 1) % loop.length]];
    const [ux, uy, vx, vy] = [x - before[0], y - before[1], after[0] - x, after[1] - y];
    return Math.abs(ux * vy - uy * vx) <= 1e-4 * Math.hypot(ux, uy) * Math.hypot(vx, vy);
  });
}

/**
 * Triangles for an outline with its holes that use every point, so that neighbours stay joined. Ear clipping passes
 * over points that lie in line, so it gets the plain outlines only.
 */
export function triangulateRegion(loops: readonly (readonly Point2[])[]): IndexTriple[] {
  const [outline] = loops;
  if (loops.length === 1 && !hasStraightCorner(outline)) {
    const ears = simpleTriangulation(outline.map(([x, y]) => ({ x, y })));
    if (ears.length === outline.length - 2) return ears;
  }
  return triangulateLoops(loops);
}
