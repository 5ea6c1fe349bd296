/*
 * Carries outlines from whole-number plane coordinates into the scene, and finds the planes that a
 * profile's edges span or a ray meets. Outlines leave either as line segments or as points for
 * triangles, and both ways go through placePathPoint for scaling and lift. The module-level
 * vectors are scratch space shared by these functions, so their contents last only until the next
 * call that writes them. The functions are published together as one object, whose type also fills
 * the declared interface.
 */
import { type Ray, Vector2, Vector3 } from 'three';
import { EPSILON } from '../../base/constants';
import { hooks } from '../../base/hooks';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { Ids, ProfileGeometry } from '../../geometry/contracts';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { ProfilePlane } from '../../geometry/sketch/profileElements';
import { type ContourHoleRelations, pathsInOrder } from '../outlines/contourRelations';
import { type IntegerPath, PATH_SCALE, type PathPoint, type PathSet } from '../outlines/paths';
import '../utilities';

const coordinates = new Vector2();
const point = new Vector3();
const armA = new Vector3();
const armB = new Vector3();
const normal = new Vector3();

/** The place in the scene of an outline's point; with a distance, lifted off the plane. */
export function placePathPoint({ X, Y }: PathPoint, plane: IntersectionPlane, out: Vector3, distance = 0): Vector3 {
  plane.unprojectPoint(coordinates.set(X / PATH_SCALE, Y / PATH_SCALE), out);
  return out.addScaledVector(plane._normal, distance);
}

/** Writes the closed path as line segments of six numbers; answers where the next one goes. */
function writeSegments(segments: Float32Array, offset: number, path: IntegerPath, plane: IntersectionPlane): number {
  // A path of fewer than two points spans no segment and leaves the offset where it was, so the
  // next path follows without a gap.
  if (path.length < 2) return offset;
  for (const [index, from] of path.entries()) {
    // The remainder leads the last point back to the first: of four points, index 3 joins point 3
    // to point 0.
    const to = path[(index + 1) % path.length];
    placePathPoint(from, plane, point).toArray(segments, offset + index * 6);
    placePathPoint(to, plane, point).toArray(segments, offset + index * 6 + 3);
  }
  return offset + path.length * 6;
}

/**
 * The array must already hold six numbers for each point of each path with two or more points; a
 * typed array does not grow, and writes past its end are dropped.
 */
export function projectClippedPaths(segments: Float32Array, paths: PathSet, plane: IntersectionPlane): void {
  let offset = 0;
  for (const path of paths) offset = writeSegments(segments, offset, path, plane);
}

/** The outlines of all planes, outer contours and holes apart. */
export function projectClippedPathsForMultiplePlanes(
  outerSegments: Float32Array,
  holeSegments: Float32Array,
  pathSetsPerPlane: readonly PathSet[],
  planes: readonly IntersectionPlane[],
  relationsPerPlane: readonly ContourHoleRelations[],
): void {
  let outer = 0;
  let inner = 0;
  for (const [index, plane] of planes.entries()) {
    // Path ids are positions in the plane's path set, so a hole is recognised by its index alone.
    const holes = new Set(Object.values(relationsPerPlane[index]).flatMap((entry) => entry.holes));
    for (const [id, path] of pathSetsPerPlane[index].entries()) {
      if (holes.has(id)) inner = writeSegments(holeSegments, inner, path, plane);
      else outer = writeSegments(outerSegments, outer, path, plane);
    }
  }
}

/** Fills `positions` with the points that the triangles of `triangulatePaths` number. */
export function projectPathsForTriangulation(
  positions: number[],
  paths: PathSet,
  plane: IntersectionPlane,
  relations: ContourHoleRelations,
  pathEnds?: number[] | null,
  lift = false,
  distance = 0,
): void {
  // Only the positions are emptied here; `pathEnds` is appended to, so a list that is used again
  // must be cleared by the caller.
  positions.length = 0;
  for (const path of pathsInOrder(paths, relations).flat()) {
    for (const pathPoint of path) {
      const { x, y, z } = placePathPoint(pathPoint, plane, point, lift ? distance : 0);
      positions.push(x, y, z);
    }
    // Three numbers make a point, so this is the running count of points: paths of 4 and 3 points
    // give 4 and 7.
    pathEnds?.push(positions.length / 3);
  }
}

/**
 * Rounds by magnitude so that opposite values stay opposite: 2.5 gives 3 and -2.5 gives -3, where
 * Math.round alone would give -2.
 */
const roundedAwayFromZero = (value: number) => Math.sign(value) * Math.round(Math.abs(value)) + 0;

/**
 * Rounds the constant to whole units and the normal to tenths, so nearly equal planes share a key.
 * Normal (0, 1, 0) with constant -5 gives "-5;0;10;0", and with sign -1 "5;0;-10;0".
 */
function planeKey(constant: number, { x, y, z }: Vector3, sign: 1 | -1): string {
  return [constant, x * 10, y * 10, z * 10].map((value) => roundedAwayFromZero(sign * value)).join(';');
}

/** The planes that neighbouring edges of a profile span, each with its edges; straight runs go to the first plane. */
export function createEdgePlanes(profile: ProfileGeometry, edgeIds?: Ids | null): ProfilePlane[] {
  const vertices = profile.getVertices();
  const edges = profile.getEdges();
  const wanted = edgeIds && edgeIds.length > 0 ? new Set(Array.from(edgeIds)) : null;
  const planes: ProfilePlane[] = [];
  const byKey = new Map<string, ProfilePlane>();
  const recorded: Set<number>[] = [];
  const straight = new Set<number>();

  const record = (plane: ProfilePlane, edge: number) => {
    // `recorded` is indexed by plane id, which therefore has to equal the plane's place in
    // `planes`.
    if (recorded[plane._ID].has(edge) || (wanted && !wanted.has(edge))) return;
    recorded[plane._ID].add(edge);
    plane._edgeIds.push(edge);
  };
  // Reads the normal from the shared vector, which must be set for this corner before the call.
  const planeOf = (corner: Vector3): ProfilePlane => {
    const constant = -corner.dot(normal);
    const key = planeKey(constant, normal, 1);
    const known = byKey.get(key);
    if (known) return known;
    const plane = new ProfilePlane();
    plane._ID = planes.length;
    plane.setFromPointAndNormal(corner, normal);
    // The same plane can turn up with its normal flipped, depending on the order of the two edges,
    // so it is filed under both keys.
    byKey.set(key, plane).set(planeKey(constant, normal, -1), plane);
    recorded.push(new Set());
    planes.push(plane);
    return plane;
  };

  for (const { edgeIds: around } of vertices) {
    // Two edges make one pair, since wrapping round would only repeat it; three make 0-1, 1-2 and
    // 2-0.
    const pairs = around.length === 2 ? 1 : around.length < 2 ? 0 : around.length;
    for (let index = 0; index < pairs; index++) {
      const [first, second] = [around[index], around[(index + 1) % around.length]];
      const [a, b] = [edges[first], edges[second]];
      const shared = [a.a, a.b].find((vertex) => vertex === b.a || vertex === b.b);
      if (shared === undefined) {
        hooks.trace('Unexpected behavior');
        continue;
      }
      armA.subVectors(vertices[a.a === shared ? a.b : a.a], vertices[shared]).normalize();
      armB.subVectors(vertices[b.a === shared ? b.b : b.a], vertices[shared]).normalize();
      // Normalizing a zero vector in three leaves it zero, which the length test below relies on.
      normal.crossVectors(armA, armB).normalize();
      // An edge without length spans no plane either.
      if (Math.abs(armA.dot(armB)) > 1 - EPSILON || normal.lengthSq() === 0) {
        straight.add(first).add(second);
        continue;
      }
      const plane = planeOf(vertices[shared]);
      record(plane, first);
      record(plane, second);
    }
  }
  // Waits until all corners are seen, because the first plane may come from a later one. Without a
  // plane these edges are dropped.
  if (planes.length > 0) for (const edge of straight) record(planes[0], edge);
  return planes;
}

/** Writes the point where the ray, as a half-line, meets the plane; false when it does not. */
export function intersectRayWithPlane(
  { origin, direction }: Pick<Ray, 'origin' | 'direction'>,
  plane: Pick<IntersectionPlane, '_normal' | '_constant'>,
  out: Vector3,
): boolean {
  const slope = plane._normal.dot(direction);
  if (Math.abs(slope) < 1e-12) return false;
  // Counted in lengths of `direction`: from height 8 straight down to a plane at height 5, the
  // slope is -1 and the distance 3. An origin on the plane gives zero and still counts as a hit.
  const distance = -(origin.dot(plane._normal) + plane._constant) / slope;
  if (distance < 0) return false;
  out.copy(direction).multiplyScalar(distance).add(origin);
  return true;
}

const functions = {
  projectClippedPaths,
  projectClippedPathsForMultiplePlanes,
  projectPathsForTriangulation,
  createEdgePlanes,
  intersectRayWithPlane,
};

declare module '../utilities' {
  interface PlaneUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.PlaneUtils, functions);
