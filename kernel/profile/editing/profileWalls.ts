import { Box3, Vector3 } from 'three';
import type { ProfileGeometry, ProfileVertex } from '../../geometry/contracts';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { checkPointsOrientation } from '../../mesh/orientation';
import { liesInPlane } from '../coplanarPaths';
import { findEdgePath, walkEdgePath } from '../edgePaths';
import { intersectPaths, moveSides, simplifyPaths } from '../outlines/clip';
import { type IntegerPath, PATH_SCALE, type PathSet, pathArea, toPathPoint } from '../outlines/paths';
import { flatten } from '../planes/planeFrames';
import { placePathPoint } from '../planes/planeUtils';

export interface WallOptions {
  /** In model units; a negative one goes to the other side. */
  thickness?: number;
  useVertexNormals?: boolean;
  /** The path itself moves as far to the other side. */
  useMirroredThickness?: boolean;
}

/** A chain of edges. A closed one runs so that a positive thickness leads inside. */
export interface WallPath {
  points: ProfileVertex[];
  isClosed: boolean;
  group: number;
  plane: IntersectionPlane;
}

/** What a path and its copy become: a line each, with a point for each of the path, unless corners were trimmed. */
type Lines = [base: Vector3[][], copy: Vector3[][]];

export interface Wall {
  lines: Lines;
  isTrimmed: boolean;
  /** False where it passes through itself. */
  fits: boolean;
}

const DEFAULT_THICKNESS = 5;
/** Two unit directions whose sum is shorter turn straight back. */
const TURNING_BACK = 1e-6;
/** Lines that are closer become one. */
const LEAST_GAP = 0.01;
/** Of the area of a wall: lines drawn by hand have bends that are smaller than any wall. */
const NEGLIGIBLE = 0.002;
/** In square units of paths; what crosses by less does so by rounding. */
const LEAST_AREA = 1e-3 * PATH_SCALE ** 2;

const frame = new IntersectionPlane(false);
const halving = new Vector3();
const way = new Vector3();
const side = new Vector3();

const directionOf = (from: Vector3, to: Vector3) => new Vector3().subVectors(to, from).normalize();

/** Slides an offset vector along the incoming direction into the plane that halves the corner. */
function slideIntoMitre(carried: Vector3, incoming: Vector3, outgoing: Vector3): Vector3 {
  halving.addVectors(incoming, outgoing);
  if (halving.length() < TURNING_BACK) return carried;
  return carried.clone().addScaledVector(incoming, -carried.dot(halving) / incoming.dot(halving));
}

const findWayAcross = ([from, to]: readonly Vector3[]): Vector3 =>
  frame.setFromPointAndNormal(from, directionOf(to, from))._dx.clone();

/** For each point the way to its copy at a distance of 1, to the right of a walker whose head is at the normal. */
function findMitres({ points, isClosed, plane }: WallPath): Vector3[] {
  if (points.length === 2) return points.map(() => findWayAcross(points));
  const sides = points.map((from, at) => directionOf(from, points[(at + 1) % points.length]));
  const last = points.length - 1;
  if (!isClosed) sides[last] = sides[last - 1];
  const intoFirst = isClosed ? sides[last] : sides[0];
  let carried = new Vector3().crossVectors(intoFirst, plane._normal).normalize();
  return sides.map((outgoing, at) => {
    carried = slideIntoMitre(carried, at === 0 ? intoFirst : sides[at - 1], outgoing);
    return carried;
  });
}

export function listWallPaths(profile: ProfileGeometry): WallPath[] {
  const isVisited = new Uint8Array(profile.getEdgeAmount());
  return profile.getEdges().flatMap(({ _groupID }, first): WallPath | [] => {
    if (isVisited[first]) return [];
    const edges = findEdgePath(profile, first);
    for (const edge of edges) isVisited[edge] = 1;
    const walked = walkEdgePath(profile, edges).map((vertex) => profile.getVertices()[vertex]);
    const points = walked.filter((vertex, at) => at === 0 || !vertex.equals(walked[at - 1]));
    if (points.length < 2) return [];
    const plane = new IntersectionPlane(false);
    plane.setFromNeighborPoints(points[0], points);
    if (checkPointsOrientation(points, plane._normal)) points.reverse();
    if (points.length === 2)
      plane.setFromPointAndNormal(points[0], findWayAcross(points).cross(directionOf(points[0], points[1])));
    return { points, isClosed: walked.length === edges.length, group: _groupID, plane };
  });
}

function findWays(path: WallPath, useVertexNormals: boolean | undefined): Vector3[] {
  const { points } = path;
  if (!useVertexNormals) return findMitres(path);
  return points.map(({ _normal }) => (points.length === 2 ? points[0]._normal : _normal));
}

/** How far the path itself and its copy go. */
const distancesOf = ({ thickness = DEFAULT_THICKNESS, useMirroredThickness }: WallOptions): [number, number] => [
  useMirroredThickness ? -thickness : 0,
  thickness,
];

function layLines(path: WallPath, options: WallOptions): Lines {
  const ways = findWays(path, options.useVertexNormals);
  const [base, copy] = distancesOf(options).map((distance) =>
    path.points.map((point, at) => new Vector3().copy(point).addScaledVector(ways[at], distance)),
  );
  return [[base], [copy]];
}

const toOutline = (points: readonly Vector3[], plane: IntersectionPlane): IntegerPath =>
  points.map((point) => toPathPoint(...flatten(point, plane)));

/** The outlines of what lies between the lines of a wall. */
function outlineWall([base, copy]: Lines, { isClosed }: WallPath, plane: IntersectionPlane): PathSet {
  const outlines = isClosed ? [...base, ...copy] : [[...base[0], ...copy[0].toReversed()]];
  return outlines.map((points) => toOutline(points, plane));
}

const measureArea = (paths: PathSet): number => Math.abs(paths.reduce((sum, path) => sum + pathArea(path), 0));

/** Lines that are closer become one. */
function hasWidth(outline: IntegerPath): boolean {
  const perimeter = outline.reduce((sum, { X, Y }, at) => {
    const next = outline[(at + 1) % outline.length];
    return sum + Math.hypot(next.X - X, next.Y - Y);
  }, 0);
  return 2 * Math.abs(pathArea(outline)) > LEAST_GAP * PATH_SCALE * perimeter;
}

/** A line that has passed through the whole of itself may look sound again, but it runs the other way. */
function keepsDirection(line: readonly Vector3[], { points, isClosed }: WallPath): boolean {
  let progress = 0;
  for (let at = isClosed ? 0 : 1; at < points.length; at++) {
    const before = at === 0 ? points.length - 1 : at - 1;
    progress += way.subVectors(line[at], line[before]).dot(side.subVectors(points[at], points[before]));
  }
  return progress > 0;
}

/** The part of a wall, by its area, that passes through another part. */
function measureFault(wall: Lines, path: WallPath): number {
  const { points, isClosed, plane } = path;
  if (points.length === 2) return 0;
  const outlines = outlineWall(wall, path, plane);
  if (!wall.every(([line]) => keepsDirection(line, path)) || (isClosed && !outlines.every(hasWidth))) return 1;
  const [outer, inner = 0] = outlines.map(pathArea);
  const area = Math.abs(outer - inner);
  const fault = Math.abs(measureArea(simplifyPaths(outlines)) - area);
  return fault < LEAST_AREA ? 0 : fault / area;
}

/**
 * The lines of a closed flat wall without the corners that pass through themselves, as where it is thicker than they are
 * round; nothing where a line would vanish.
 */
function trimLines({ points, plane }: WallPath, options: WallOptions): Lines | undefined {
  const outline = toOutline(points, plane);
  const trim = (distance: number) => {
    const outlines = moveSides(outline, -distance * PATH_SCALE).filter(hasWidth);
    return outlines.map((line) => line.map((point) => placePathPoint(point, plane, new Vector3())));
  };
  const [base, copy] = distancesOf(options);
  const trimmed: Lines = [base === 0 ? [points] : trim(base), trim(copy)];
  return trimmed.every(({ length }) => length > 0) ? trimmed : undefined;
}

export function layWall(path: WallPath, options: WallOptions): Wall {
  const lines = layLines(path, options);
  const fault = measureFault(lines, path);
  const canBeTrimmed = path.isClosed && !options.useVertexNormals && liesInPlane(path.points, path.plane);
  const trimmed = fault > 0 && canBeTrimmed ? trimLines(path, options) : undefined;
  if (trimmed) return { lines: trimmed, isTrimmed: true, fits: true };
  return { lines, isTrimmed: false, fits: fault <= (canBeTrimmed ? 0 : NEGLIGIBLE) };
}

/** The part of a thickness at which a wall fits, unless it never does. */
function reduceThickness(thickness: number, fits: (thickness: number) => boolean): number {
  let least = Math.sign(thickness) * LEAST_GAP;
  if (fits(thickness) || !fits(least)) return thickness;
  let most = thickness;
  while (Math.abs(most - least) > LEAST_GAP / 4) {
    const middle = (least + most) / 2;
    if (fits(middle)) least = middle;
    else most = middle;
  }
  return least;
}

/** Whether two walls beside each other in a plane cover common ground. Those that branch off each other always do. */
function overlap([path, wall]: [WallPath, Wall], [otherPath, other]: [WallPath, Wall]): boolean {
  const { points, plane } = path;
  if (![points, otherPath.points].every((line) => liesInPlane(line, plane))) return false;
  if (points.some((point) => otherPath.points.includes(point))) return false;
  const common = outlineWall(wall.lines, path, plane);
  intersectPaths(common, outlineWall(other.lines, otherPath, plane));
  return measureArea(common) > LEAST_AREA;
}

/** The largest thickness at which no wall passes through itself or another; nothing when the given one fits. */
export function findThicknessLimit(profile: ProfileGeometry, options: WallOptions): number | undefined {
  const { thickness = DEFAULT_THICKNESS } = options;
  const paths = listWallPaths(profile);
  const lay = (path: WallPath, distance: number) => layWall(path, { ...options, thickness: distance });
  const reachOf = (distance: number) => distance + Math.sign(distance) * LEAST_GAP;
  let largest = thickness;
  for (const path of paths)
    largest = reduceThickness(largest, (distance) => lay(path, path.isClosed ? distance : reachOf(distance)).fits);
  const boxes = paths.map((path) => new Box3().setFromPoints(lay(path, largest).lines.flat(2)));
  for (const [at, path] of paths.entries()) {
    for (const [next, other] of paths.entries()) {
      if (next <= at || !boxes[at].intersectsBox(boxes[next])) continue;
      const layAt = (distance: number, path: WallPath): [WallPath, Wall] => [path, lay(path, reachOf(distance))];
      largest = reduceThickness(largest, (distance) => !overlap(layAt(distance, path), layAt(distance, other)));
    }
  }
  return largest === thickness ? undefined : Math.abs(largest);
}
