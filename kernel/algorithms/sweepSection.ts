import { Vector3 } from 'three';
import { EPSILON } from '../base/constants';
import type { ProfileGeometry } from '../geometry/contracts';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { layPlane } from '../gizmos/gizmoFrame';
import { checkPointsOrientation } from '../mesh/orientation';
import { nameCorners } from '../profile/fill/regionFaces';
import { type IndexTriple, type Point2, triangulateLoops } from '../profile/fill/triangulate';
import { partLooseLines } from '../profile/looseLines';
import { nestLoops } from '../profile/outlines/contourRelations';
import { listPathObjects } from './followPath/pathWalk';
import type { PathObject } from './pathObject';

/** A cross-section, ready to be carried along a path. */
export interface SweepSection {
  /** Those of one contour after those of the other. */
  points: Vector3[];
  /** x and y in the plane, z the distance from it. */
  coordinates: Vector3[];
  /** The numbers of their points. In the plane's coordinates, outlines run counter-clockwise and holes clockwise. */
  contours: number[][];
  /** Outlines, each followed by its holes. An open chain stands for the outline that its ends close. */
  regions: number[][][];
  areLoops: boolean;
  plane: IntersectionPlane;
}

/** Its outlines and their holes; a sketch without any is swept into a sheet for each of its chains. */
function listContours(profile: ProfileGeometry): PathObject[] {
  const paths = partLooseLines(profile).flatMap(listPathObjects);
  if (paths.length === 0) throw new Error('A section without edges cannot be swept.');
  const loops = paths.filter(({ closedPath }) => closedPath);
  return loops.length > 0 ? loops : paths;
}

const middleOf = (points: readonly Vector3[]): Vector3 =>
  points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);

function fitPlane(plane: IntersectionPlane, centroid: Vector3, points: readonly Vector3[]): void {
  if (points.length > 2) {
    plane.setFromNeighborPoints(centroid, points);
    return;
  }
  const isUpright =
    Math.abs(
      points[0]
        .clone()
        .sub(points[points.length - 1])
        .normalize().y,
    ) >
    1 - EPSILON;
  plane.setFromPointAndNormal(centroid, isUpright ? new Vector3(0, 0, 1) : new Vector3(0, 1, 0));
}

/** Rounding errors in a level section must not turn it. */
function findPlane(points: readonly Vector3[], normal: Vector3 | null | undefined): IntersectionPlane {
  const plane = new IntersectionPlane(false);
  const centroid = middleOf(points);
  if (!normal) fitPlane(plane, centroid, points);
  layPlane(plane, centroid, normal ?? plane._normal);
  return plane;
}

/**
 * Without a normal the plane is fitted. The path runs through the middle of the outlines, or where the plane meets the
 * origin.
 */
export function readSection(profile: ProfileGeometry, normal?: Vector3 | null, origin?: Vector3 | null): SweepSection {
  const found = listContours(profile);
  const points = found.flatMap((contour) => contour.points);
  const plane = findPlane(points, normal);
  let first = 0;
  const contours = found.map((contour) => contour.points.map(() => first++));
  const regions = nestLoops(contours, (id) => projectFlat(plane, points[id]), false);
  const outlines = regions.map(([outline]) => outline);
  for (const contour of contours) {
    const runsClockwise = checkPointsOrientation(
      contour.map((id) => points[id]),
      plane._normal,
    );
    if (runsClockwise === outlines.includes(contour)) contour.reverse();
  }
  const centre = origin ?? middleOf(outlines.flat().map((id) => points[id]));
  const [shiftX, shiftY] = projectFlat(plane, centre);
  const coordinates = points.map((point) => {
    const [x, y] = projectFlat(plane, point);
    return new Vector3(x - shiftX, y - shiftY, plane.distanceToVectorWithoutAbs(point));
  });
  return { points, coordinates, contours, regions, areLoops: found[0].closedPath, plane };
}

function projectFlat(plane: IntersectionPlane, point: Vector3): Point2 {
  const { x, y } = plane.projectPoint(point.clone());
  return [x, y];
}

const turnOf = (a: Vector3, b: Vector3, c: Vector3) => (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);

function crossesItself(outline: readonly Vector3[]): boolean {
  for (let one = 1; one < outline.length; one++) {
    const [a, b] = [outline[one - 1], outline[one]];
    for (let other = one + 1; other < outline.length; other++) {
      const c = outline[other];
      const d = outline[(other + 1) % outline.length];
      if (turnOf(a, b, c) * turnOf(a, b, d) < -EPSILON && turnOf(c, d, a) * turnOf(c, d, b) < -EPSILON) return true;
    }
  }
  return false;
}

/** The triangles that close each region of the section; none for an outline that crosses itself. */
export function triangulateSection({ coordinates, regions }: SweepSection): IndexTriple[][] {
  return regions.map((loops) => {
    const places = loops.map((loop) => loop.map((id) => coordinates[id]));
    if (places.some(crossesItself)) return [];
    const triangles = triangulateLoops(places.map((loop) => loop.map(({ x, y }): Point2 => [x, y])));
    return nameCorners(triangles, loops);
  });
}
