import type { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import { type AxisPlane, axisPlaneOf } from '../passes/axisPlane';

/** The unit normal of a triangle by the right-hand rule; all zero when its corners lie on one line. */
export function calculateBufferNormal(
  ax: number,
  ay: number,
  az: number,
  bx: number,
  by: number,
  bz: number,
  cx: number,
  cy: number,
  cz: number,
): [number, number, number] {
  const [ux, uy, uz] = [bx - ax, by - ay, bz - az];
  const [vx, vy, vz] = [cx - ax, cy - ay, cz - az];
  const [x, y, z] = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx];
  const length = Math.hypot(x, y, z);
  return length > 0 ? [x / length, y / length, z / length] : [0, 0, 0];
}

export function checkPlaneBasedOnNormal(normal: Vector3, callback: (plane: AxisPlane) => void): void {
  callback(axisPlaneOf(normal.x, normal.y, normal.z));
}

const functions = { calculateBufferNormal, checkPlaneBasedOnNormal };

declare module '../../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
