import { MathUtils, Vector3 } from 'three';
import type { ViewCamera } from './viewCamera';

const NEAREST = 3;
/** In workspace sizes. */
const FARTHEST = 10;
const SMALLEST_ZOOM = 0.000001;
const LARGEST_ZOOM = 1000;
/** The camera never passes over a pole. */
const POLE_GAP = 0.000001;

const arm = new Vector3();
const shift = new Vector3();

function aim(camera: ViewCamera): void {
  camera.lookAt(camera._lookAt);
  camera.updateProjectionMatrix();
  camera.updateMatrixWorld();
}

export function placeCamera(camera: ViewCamera, position: Vector3, lookAt: Vector3): void {
  camera.position.copy(position);
  camera._lookAt.copy(lookAt);
  aim(camera);
}

function moveCamera(camera: ViewCamera, by: Vector3): void {
  camera.position.add(by);
  camera._lookAt.add(by);
  camera.updateProjectionMatrix();
  camera.updateMatrixWorld();
}

/** Turns the camera about a point, by an azimuth `x` and a polar angle `y`. */
export function orbit(camera: ViewCamera, angles: { x: number; y: number }, center: Vector3): void {
  arm.subVectors(camera.position, center);
  const radius = arm.length();
  if (radius === 0) return;
  const polar = Math.acos(MathUtils.clamp(arm.y / radius, -1, 1)) + angles.y;
  const azimuth = Math.atan2(arm.x, arm.z) - angles.x;
  arm.setFromSphericalCoords(radius, MathUtils.clamp(polar, POLE_GAP, Math.PI - POLE_GAP), azimuth);
  camera._lookAt.copy(center);
  camera.position.addVectors(camera._lookAt, arm);
  aim(camera);
}

/** Moves camera and aim by a vector in the camera's own directions. */
export function pan(camera: ViewCamera, vector: Vector3): void {
  moveCamera(camera, shift.copy(vector).divideScalar(camera.zoom).applyQuaternion(camera.quaternion));
}

/** Moves towards the target by that length, or away from it; false when that would leave the limits. */
export function zoomPerspective(
  camera: ViewCamera,
  toTarget: Vector3,
  length: number,
  workspaceSize = camera._workspaceSize,
): boolean {
  const distance = toTarget.length();
  if (length > 0 && distance - length < NEAREST) return false;
  if (length < 0 && camera.position.length() + distance > FARTHEST * workspaceSize) return false;
  moveCamera(camera, shift.copy(toTarget).setLength(length));
  return true;
}

/** Changes the zoom by a share of it; the target keeps its place in the picture. False when that would leave the limits. */
export function zoomOrthographic(camera: ViewCamera, toTarget: Vector3, change: number): boolean {
  const zoom = camera.zoom * (1 + change);
  if (zoom < SMALLEST_ZOOM * camera._workspaceSize || zoom > LARGEST_ZOOM) return false;
  camera.zoom = zoom;
  moveCamera(camera, shift.copy(toTarget).multiplyScalar(change / (1 + change)));
  return true;
}
