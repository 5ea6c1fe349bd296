import { Vector3 } from 'three';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { readVertex } from '../geometry/meshElements';
import { type GizmoAxes, layPlane } from './gizmoFrame';
import type { RegionParameters } from './regionParameters';

const UP = new Vector3(0, 1, 0);

const plane = new IntersectionPlane(false);
const point = new Vector3();

/** Lays the gizmo's axes by the side of the picked region. */
export function layRegionFrame(axes: GizmoAxes, { _normal }: RegionParameters, center: Vector3): void {
  layPlane(plane, center, _normal.lengthSq() > 0 ? _normal : UP);
  axes._xAxis.copy(plane._dx).multiplyScalar(plane._dx.x < 0 ? -1 : 1);
  axes._yAxis.copy(plane._normal);
  axes._zAxis.copy(plane._dy).multiplyScalar(plane._dy.z < 0 ? -1 : 1);
}

/** Finds the place over or under the middle of the region that is level with its farthest vertex. */
export function reachFarthest(
  { _verticesToTransform: ids, _mesh: object }: RegionParameters,
  center: Vector3,
  axis: Vector3,
  out: Vector3,
): void {
  let [above, below] = [0, 0];
  if (object) {
    const { geometry, matrix } = object;
    for (const id of ids) {
      const distance = readVertex(geometry, id, point).applyMatrix4(matrix).sub(center).dot(axis);
      above = Math.max(above, distance);
      below = Math.max(below, -distance);
    }
  }
  out.copy(center).addScaledVector(axis, below <= above ? above : -below);
}
