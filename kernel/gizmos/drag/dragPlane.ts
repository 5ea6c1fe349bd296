import { Vector3 } from 'three';
import type { GizmoAxes } from '../gizmoFrame';
import type { HandleDirection } from '../handles/handleTables';
import type { Transformations } from '../transformations';

const view = new Vector3();
const across = new Vector3();

/** How much the camera looks along each axis. */
function lookAlong(axes: GizmoAxes, view: Vector3) {
  const along = (axis: Vector3) => Math.abs(view.dot(axis));
  return {
    x: along(axes._xAxis),
    y: along(axes._yAxis),
    z: along(axes._zAxis),
    xpzp: along(axes._xpzpAxis),
    xpzm: along(axes._xpzmAxis),
  };
}

/** Of the planes that hold the handle's direction, takes the one that faces the camera most. */
export function facePlaneToCamera(controller: Transformations, direction: HandleDirection, isExtrusion: boolean): void {
  const { _projectionPlane: plane, _gizmoAxisDirections: axes } = controller;
  const { _xAxis: x, _yAxis: y, _zAxis: z } = axes;
  view.subVectors(controller._viewport.getActiveCamera().position, controller._origin);
  const look = lookAlong(axes, view);
  const lay = (dx: Vector3, dy: Vector3) => {
    plane._dx.copy(dx);
    plane._dy.copy(dy);
  };
  const level = (diagonal: Vector3) => across.crossVectors(y, diagonal).normalize();

  if (isExtrusion) lay(y, look.z <= look.x ? z : x);
  else if (direction.startsWith('X+Z') || direction.startsWith('X-Z')) {
    const isSameSign = direction === 'X+Z+' || direction === 'X-Z-';
    const diagonal = isSameSign ? axes._xpzpAxis : axes._xpzmAxis;
    const isSeenFromAbove = (isSameSign ? look.xpzm : look.xpzp) <= look.y;
    lay(diagonal, isSeenFromAbove ? level(diagonal) : y);
  } else if (direction === 'XZfree') lay(x, z);
  else if (direction.startsWith('X')) lay(x, look.z <= look.y ? z : y);
  else if (direction.startsWith('Y')) lay(look.x <= look.z ? x : z, y);
  else lay(look.x <= look.y ? x : y, z);

  // Other planes have the opposite normal: none of these may reach a triangulation.
  plane._normal.crossVectors(plane._dx, plane._dy).normalize();
  plane.updateCenter(plane._center);
}
