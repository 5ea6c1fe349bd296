import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import type { Geometry, ProfileGeometry } from '../geometry/contracts';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { readVertex } from '../geometry/meshElements';
import './utilities';

/** Vertex ids in walking order; a closed path does not repeat its first. */
export interface PathRecord {
  ids: number[];
  closed: boolean;
}

export interface PlaneGroup {
  paths: PathRecord[];
  plane: IntersectionPlane;
  /** False when the path that opened the group does not lie in the plane that fits it best. */
  isCoplanar: boolean;
}

/** How far a point of a flat outline may lie from its plane. */
export const FLATNESS = 0.1;

const ALONG_X = new Vector3(1, 0, 0);
const ALONG_Y = new Vector3(0, 1, 0);
const direction = new Vector3();

export const liesInPlane = (points: readonly Vector3[], plane: IntersectionPlane): boolean =>
  points.every((point) => plane.classifyPointSide(point, FLATNESS) === -1);

function fitPlane(points: readonly Vector3[]): IntersectionPlane {
  const plane = new IntersectionPlane(false);
  plane.setFromNeighborPoints(points[0], points);
  const isUpright = points.length === 2 && Math.abs(direction.subVectors(points[1], points[0]).normalize().y) > 0.8;
  return points.length < 3 ? plane.setFromPointAndNormal(points[0], isUpright ? ALONG_X : ALONG_Y) : plane;
}

/** Groups copies of the paths by the plane they lie in. */
export function sortCoplanarPaths(paths: readonly PathRecord[], geometry: Geometry | ProfileGeometry): PlaneGroup[] {
  const groups: PlaneGroup[] = [];
  for (const { ids, closed } of paths) {
    if (ids.length === 0) continue;
    const points = ids.map((id) => readVertex(geometry, id));
    const copy = { ids: [...ids], closed };
    const home = groups.find(({ plane }) => liesInPlane(points, plane));
    if (home) {
      home.paths.push(copy);
      continue;
    }
    const plane = fitPlane(points);
    groups.push({ paths: [copy], plane, isCoplanar: liesInPlane(points, plane) });
  }
  return groups;
}

const functions = { sortCoplanarPaths };

declare module './utilities' {
  interface PathUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.PathUtils, functions);
