import { type IntegerPath, type PathSet, pointInPathTest } from './paths';
import { constrainedDelaunayTriangulation, type IndexTriple, type Point2 } from './triangulate';

/** The holes of an outer path, or in nested mode what lies directly inside it. */
export interface ContourEntry {
  holes: number[];
  isHole: boolean;
}

/** Entries by the number of their outer path, in ascending order. */
export type ContourHoleRelations = Record<number, ContourEntry>;

/** The triangles of one outer path. */
export type TriangleList = IndexTriple[] & { isHole?: boolean };

type Contains = (inner: number, outer: number) => boolean;

interface Bounds {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

function boundsOf(path: IntegerPath): Bounds {
  const bounds = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };
  for (const { X, Y } of path) {
    bounds.minX = Math.min(bounds.minX, X);
    bounds.minY = Math.min(bounds.minY, Y);
    bounds.maxX = Math.max(bounds.maxX, X);
    bounds.maxY = Math.max(bounds.maxY, Y);
  }
  return bounds;
}

/** Points on the outline speak neither for nor against; at least one must lie inside. */
function makeContainmentTest(paths: PathSet): Contains {
  const bounds = paths.map(boundsOf);
  return (inner, outer) => {
    const [a, b] = [bounds[inner], bounds[outer]];
    if (a.minX < b.minX || a.minY < b.minY || a.maxX > b.maxX || a.maxY > b.maxY) return false;
    let isInside = false;
    for (const point of paths[inner]) {
      const side = pointInPathTest(point, paths[outer]);
      if (side === 0) return false;
      isInside ||= side === 1;
    }
    return isInside;
  };
}

/**
 * Tells outer contours from their holes, level by level: contours, their holes, islands in the holes, and so on. In
 * nested mode every path is an entry with what lies directly inside it.
 */
export function processContourHoleRelations(
  paths: PathSet,
  topLevelOnly = false,
  nested = false,
): ContourHoleRelations {
  const contains = makeContainmentTest(paths);
  const relations: ContourHoleRelations = {};
  let remaining = paths.map((_, index) => index);
  let previousLevel: number[] = [];
  let isHoleLevel = false;
  while (remaining.length > 0) {
    const atStart = remaining;
    const level: number[] = [];
    const classified = new Set<number>();
    for (const path of [...atStart].reverse()) {
      if (atStart.some((other) => other !== path && contains(path, other))) continue;
      const looksForContainer = nested || isHoleLevel;
      const container = looksForContainer ? previousLevel.find((other) => contains(path, other)) : undefined;
      if (container !== undefined) relations[container].holes.push(path);
      if (nested || container === undefined) {
        relations[path] = { holes: [], isHole: nested && isHoleLevel };
        level.push(path);
      }
      classified.add(path);
    }
    if (topLevelOnly || classified.size === 0) break;
    remaining = atStart.filter((path) => !classified.has(path));
    previousLevel = level;
    isHoleLevel = !isHoleLevel;
  }
  return relations;
}

export function processContourHoleRelationsForMultiplePlanes(
  pathSetsPerPlane: readonly PathSet[],
  topLevelOnly = false,
  nested = false,
): ContourHoleRelations[] {
  return pathSetsPerPlane.map((paths) => processContourHoleRelations(paths, topLevelOnly, nested));
}

const outerPaths = (relations: ContourHoleRelations) => Object.keys(relations).map(Number);

/** Every outer path followed by its holes: the order in which triangles number the points. */
export function pathsInOrder(paths: PathSet, relations: ContourHoleRelations): PathSet[] {
  return outerPaths(relations).map((outer) => [paths[outer], ...relations[outer].holes.map((hole) => paths[hole])]);
}

/** The triangles of each outer path without its holes; they number the points of all paths in order. */
export function triangulatePaths(
  paths: PathSet,
  relations: ContourHoleRelations,
  _flag = false,
  keepEmpty = false,
): TriangleList[] {
  const lists: TriangleList[] = [];
  let offset = 0;
  for (const outer of outerPaths(relations)) {
    const loops = [paths[outer], ...relations[outer].holes.map((hole) => paths[hole])];
    const points: Point2[] = [];
    const edges: Point2[] = [];
    for (const loop of loops) {
      const first = points.length;
      for (const [index, { X, Y }] of loop.entries()) {
        points.push([X, Y]);
        edges.push([first + index, first + ((index + 1) % loop.length)]);
      }
    }
    const triangles: TriangleList = constrainedDelaunayTriangulation(points, edges).map(([a, b, c]) => [
      a + offset,
      b + offset,
      c + offset,
    ]);
    triangles.isHole = relations[outer].isHole;
    offset += points.length;
    if (triangles.length > 0 || keepEmpty) lists.push(triangles);
  }
  return lists;
}
