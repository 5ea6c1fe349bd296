import { Vector3 } from 'three';
import { EPSILON } from '../base/constants';
import type { ProfileGeometry } from '../geometry/contracts';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { checkPointsOrientation } from '../mesh/orientation';
import { findEdgePath } from '../profile/edgePaths';
import { constrainedDelaunayTriangulation, type IndexTriple, type Point2 } from '../profile/fill/triangulate';

/** A cross-section, ready to be carried along a path. */
export interface SweepSection {
  /** Counter-clockwise in the plane's coordinates. */
  points: Vector3[];
  /** x and y in the plane, z the distance from it. */
  coordinates: Vector3[];
  isLoop: boolean;
  plane: IntersectionPlane;
}

function walk(profile: ProfileGeometry): { points: Vector3[]; isLoop: boolean } {
  const edges = findEdgePath(profile, 0).map((id) => profile.getEdges()[id]);
  const [first, second] = edges;
  if (!first) throw new Error('A section without edges cannot be swept.');
  const isShared = (vertex: number) => second?.a === vertex || second?.b === vertex;
  const ids = [isShared(first.a) && !isShared(first.b) ? first.b : first.a];
  for (const { a, b } of edges) ids.push(a === ids.at(-1) ? b : a);
  const isLoop = ids.at(-1) === ids[0];
  return {
    points: ids.slice(0, isLoop ? -1 : undefined).map((id) => new Vector3().copy(profile.getVertices()[id])),
    isLoop,
  };
}

function findPlane(points: readonly Vector3[], normal: Vector3 | null | undefined): IntersectionPlane {
  const plane = new IntersectionPlane(false);
  const centroid = points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);
  if (normal) return plane.setFromPointAndNormal(centroid, normal);
  if (points.length > 2) {
    plane.setFromNeighborPoints(centroid, points);
    return plane;
  }
  const isUpright =
    Math.abs(
      points[0]
        .clone()
        .sub(points[points.length - 1])
        .normalize().y,
    ) >
    1 - EPSILON;
  return plane.setFromPointAndNormal(centroid, isUpright ? new Vector3(0, 0, 1) : new Vector3(0, 1, 0));
}

/**
 * The chain or loop through the first edge; without a normal its plane is fitted. The path runs through the section's
 * middle, or where its plane meets the origin.
 */
export function readSection(profile: ProfileGeometry, normal?: Vector3 | null, origin?: Vector3 | null): SweepSection {
  const { points, isLoop } = walk(profile);
  const plane = findPlane(points, normal);
  if (checkPointsOrientation(points, plane._normal)) points.reverse();
  const { x: shiftX, y: shiftY } = plane.projectPoint((origin ?? plane._center).clone());
  const coordinates = points.map((point) => {
    const { x, y } = plane.projectPoint(point.clone());
    return new Vector3(x - shiftX, y - shiftY, plane.distanceToVectorWithoutAbs(point));
  });
  return { points, coordinates, isLoop, plane };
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

/** The triangles that close the section, a chain too; none for an outline that crosses itself. */
export function triangulateSection({ coordinates }: SweepSection): IndexTriple[] {
  if (crossesItself(coordinates)) return [];
  return constrainedDelaunayTriangulation(
    coordinates.map(({ x, y }): Point2 => [x, y]),
    coordinates.map((_, point): Point2 => [point, (point + 1) % coordinates.length]),
  );
}
