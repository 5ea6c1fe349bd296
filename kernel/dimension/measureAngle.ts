import { Vector3 } from 'three';

export interface MeasuredAngle {
  /** In radians. */
  angle: number;
  /** Of the arc that shows it. */
  radius: number;
}

const ARC_SEGMENTS = 50;
export const ARC_POINTS = ARC_SEGMENTS * 2;
const AXIS_TOLERANCE = 1e-6;

const toFirst = new Vector3();
const toLast = new Vector3();
const normal = new Vector3();
const across = new Vector3();
const UP = new Vector3(0, 1, 0);
const SIDE = new Vector3(1, 0, 0);

/** In an axis plane the order of the points says whether the inner or the outer angle is meant. */
export function measureAngle(first: Vector3, middle: Vector3, last: Vector3): MeasuredAngle {
  toFirst.subVectors(first, middle);
  toLast.subVectors(last, middle);
  const inner = toFirst.lengthSq() === 0 || toLast.lengthSq() === 0 ? 0 : toLast.angleTo(toFirst);
  const radius = Math.min(toFirst.length(), toLast.length()) / 3;
  normal.crossVectors(toLast, toFirst).normalize();
  const isOuter = Math.min(normal.x, normal.y, normal.z) < AXIS_TOLERANCE - 1;
  return { angle: isOuter ? 2 * Math.PI - inner : inner, radius };
}

/** Directions in the plane of an angle: `x` along the first arm, `y` on the last one's side. */
interface AngleAxes {
  x: Vector3;
  y: Vector3;
  /** The angle is counted the other way round, past the half turn. */
  isOuter: boolean;
}

/** Arms on one line leave the plane open: it is that of the drawing, where the arm lies in it. */
export function findAngleAxes(first: Vector3, middle: Vector3, last: Vector3, drawingNormal: Vector3): AngleAxes {
  const { angle } = measureAngle(first, middle, last);
  const x = new Vector3().subVectors(first, middle).normalize();
  const y = new Vector3().subVectors(last, middle).normalize();
  y.addScaledVector(x, -x.dot(y));
  if (y.lengthSq() < AXIS_TOLERANCE ** 2) {
    const isHeld = drawingNormal.lengthSq() > 0 && Math.abs(drawingNormal.dot(x)) < AXIS_TOLERANCE;
    const plane = isHeld ? drawingNormal : across.copy(Math.abs(x.y) < 0.9 ? UP : SIDE);
    y.crossVectors(plane, x);
  }
  return { x, y: y.normalize(), isOuter: angle > Math.PI };
}

export const pointAtAngle = (center: Vector3, { x, y }: AngleAxes, angle: number, distance: number): Vector3 =>
  center
    .clone()
    .addScaledVector(x, Math.cos(angle) * distance)
    .addScaledVector(y, Math.sin(angle) * distance);

/** Writes the arc from the first arm on as line segments. */
export function writeArc(
  positions: { setXYZ(index: number, x: number, y: number, z: number): unknown },
  center: Vector3,
  axes: AngleAxes,
  { angle, radius }: MeasuredAngle,
): void {
  const sense = axes.isOuter ? -1 : 1;
  for (let end = 0; end < ARC_POINTS; end++) {
    const { x, y, z } = pointAtAngle(center, axes, (sense * angle * Math.ceil(end / 2)) / ARC_SEGMENTS, radius);
    positions.setXYZ(end, x, y, z);
  }
}
