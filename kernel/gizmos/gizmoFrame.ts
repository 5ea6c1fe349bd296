import { Matrix4, type Object3D, Vector3 } from 'three';
import type { IntersectionPlane } from '../geometry/intersectionPlane';

/** The gizmo's frame in world space. */
export interface GizmoAxes {
  readonly _xAxis: Vector3;
  readonly _yAxis: Vector3;
  readonly _zAxis: Vector3;
  /** Between +X and +Z, and between +X and -Z. */
  readonly _xpzpAxis: Vector3;
  readonly _xpzmAxis: Vector3;
}

/** Rounding noise in an upright direction must not swap the level axes. */
const UPRIGHT = 1e-6;

const side = new Vector3();
const basis = new Matrix4();
const corner = new Vector3();

/**
 * Lays a plane for handles. The general rule tilts the axes of a level plane by a ten-thousandth, by which a long drag
 * would sink an object into the floor, so those are exact here.
 */
export function layPlane(plane: IntersectionPlane, point: Vector3, normal: Vector3): void {
  plane.setFromPointAndNormal(point, normal);
  if (Math.hypot(normal.x, normal.z) >= UPRIGHT) return;
  const up = Math.sign(normal.y);
  plane._normal.set(0, up, 0);
  plane._dx.set(1, 0, 0);
  plane._dy.set(0, 0, up);
  plane.updateCenter(point);
}

/** Spans the square on which the pointer is caught exactly along the plane's axes. */
export function spanPickMesh(plane: IntersectionPlane, size: number): void {
  plane.updatePlaneMesh(size);
  const { _planeMesh: mesh, _initVertices: square } = plane;
  if (!mesh || !square) return;
  const positions = mesh.geometry.getAttribute('position');
  for (let vertex = 0; vertex < positions.count; vertex++) {
    corner
      .set(0, 0, 0)
      .addScaledVector(plane._dx, square[vertex * 3] * size)
      .addScaledVector(plane._dy, square[vertex * 3 + 1] * size);
    positions.setXYZ(vertex, corner.x, corner.y, corner.z);
  }
  mesh.geometry.computeBoundingBox();
  mesh.geometry.computeBoundingSphere();
}

/** Places what carries the handles: its +X is the gizmo's X axis and its +Z the gizmo's way up. */
export function turnHolder(holder: Object3D, origin: Vector3, { _xAxis, _yAxis, _zAxis }: GizmoAxes): void {
  side.crossVectors(_yAxis, _xAxis);
  // The axes may be left-handed: the handles are mirrored then, so that each stands on the side that it moves.
  holder.scale.y = side.dot(_zAxis) > 0 ? -holder.scale.x : holder.scale.x;
  holder.quaternion.setFromRotationMatrix(basis.makeBasis(_xAxis, side, _yAxis));
  holder.position.copy(origin);
  holder.updateMatrixWorld();
}

export function resetAxes({ _xAxis, _yAxis, _zAxis }: GizmoAxes): void {
  _xAxis.set(1, 0, 0);
  _yAxis.set(0, 1, 0);
  _zAxis.set(0, 0, 1);
}

export function updateDiagonals({ _xAxis, _zAxis, _xpzpAxis, _xpzmAxis }: GizmoAxes): void {
  _xpzpAxis.addVectors(_xAxis, _zAxis).normalize();
  _xpzmAxis.subVectors(_xAxis, _zAxis).normalize();
}
