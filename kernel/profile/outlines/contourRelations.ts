import { Box3, Vector3 } from 'three';
import { BoxGrid } from '../../base/boxGrid';
import { type IndexTriple, type Point2, triangulateLoops } from '../fill/triangulate';
import { type IntegerPath, makePointInPathTest, PATH_SCALE, type PathSet, pathArea, toPathPoint } from './paths';

/** The holes of an outer path, or in nested mode what lies directly inside it. */
interface ContourEntry {
  holes: number[];
  isHole: boolean;
}

/** Entries by the number of their outer path, in ascending order. */
export type ContourHoleRelations = Record<number, ContourEntry>;

/** The triangles of one outer path. */
type TriangleList = IndexTriple[] & { isHole?: boolean };

const corner = new Vector3();

function boxOf(path: IntegerPath): Box3 {
  const box = new Box3();
  for (const { X, Y } of path) box.expandByPoint(corner.set(X, Y, 0));
  return box;
}

/** Whether no more than a unit lies between two paths, of which one contains the other: then only rounding parts them. */
function lieOnEachOther(outer: IntegerPath, inner: IntegerPath): boolean {
  const girth = inner.reduce((sum, { X, Y }, at) => {
    const next = inner[(at + 1) % inner.length];
    return sum + Math.hypot(next.X - X, next.Y - Y);
  }, 0);
  return Math.abs(Math.abs(pathArea(outer)) - Math.abs(pathArea(inner))) <= girth;
}

/** For each path those that contain it. Points on the outline speak neither for nor against; one must lie inside. */
function findContainers(paths: PathSet): number[][] {
  const boxes = paths.map(boxOf);
  const grid = new BoxGrid(PATH_SCALE / 100);
  for (const box of boxes) grid.add(box);
  const tests: ReturnType<typeof makePointInPathTest>[] = [];
  const contains = (outer: number, inner: number) => {
    if (outer === inner || !boxes[outer].containsBox(boxes[inner])) return false;
    tests[outer] ??= makePointInPathTest(paths[outer]);
    let isInside = false;
    for (const point of paths[inner]) {
      const side = tests[outer](point);
      if (side === 0) return false;
      isInside ||= side === 1;
    }
    return isInside && !lieOnEachOther(paths[outer], paths[inner]);
  };
  return boxes.map(({ min }, inner) => grid.find(new Box3(min, min)).filter((outer) => contains(outer, inner)));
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
  const containers = findContainers(paths);
  const relations: ContourHoleRelations = {};
  const remaining = new Set([...paths.keys()].reverse());
  let previousLevel = new Set<number>();
  for (let isHoleLevel = false; remaining.size > 0; isHoleLevel = !isHoleLevel) {
    const outermost = [...remaining].filter((path) => !containers[path].some((other) => remaining.has(other)));
    const level = new Set<number>();
    for (const path of outermost) {
      const looksForContainer = nested || isHoleLevel;
      const container = looksForContainer
        ? containers[path].filter((other) => previousLevel.has(other)).at(-1)
        : undefined;
      if (container !== undefined) relations[container].holes.push(path);
      if (nested || container === undefined) {
        relations[path] = { holes: [], isHole: nested && isHoleLevel };
        level.add(path);
      }
      remaining.delete(path);
    }
    if (topLevelOnly || outermost.length === 0) break;
    previousLevel = level;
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
    const triangles: TriangleList = triangulateLoops(loops.map((loop) => loop.map(({ X, Y }): Point2 => [X, Y]))).map(
      ([a, b, c]) => [a + offset, b + offset, c + offset],
    );
    triangles.isHole = relations[outer].isHole;
    for (const loop of loops) offset += loop.length;
    if (triangles.length > 0 || keepEmpty) lists.push(triangles);
  }
  return lists;
}

/** Each of the loops that has an entry, followed by its holes; `pointOf` gives their plane coordinates. */
export function nestLoops<Loop extends readonly number[]>(
  loops: readonly Loop[],
  pointOf: (id: number) => Point2,
  nested: boolean,
): Loop[][] {
  const paths = loops.map((loop) => loop.map((id) => toPathPoint(...pointOf(id))));
  const relations = processContourHoleRelations(paths, false, nested);
  return outerPaths(relations).map((outer) => [outer, ...relations[outer].holes].map((loop) => loops[loop]));
}
