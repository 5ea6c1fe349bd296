import { Vector3 } from 'three';
import { EPSILON } from '../base/constants';
import type { IntersectionPlane } from '../geometry/intersectionPlane';

interface DrawingMeasurements {
  distance: number;
  /** The angle in radians. */
  angle: number;
  /** The radius of the small arc that shows the angle. */
  radius: number;
  /** False when the segment leaves the plane in which the angle was asked for. */
  pointIsOnPlane: boolean;
}

const TURN = 2 * Math.PI;
/** The cosine, against the normal, of segments that count as lying in the plane. */
const IN_PLANE = 0.01;
/** Points this close to the plane of the stroke are drawn in it. */
const NEAR_PLANE = 0.05;
/** Two segments with a smaller sine between them give no plane. */
const STRAIGHT = 1e-6;

export const HUNDREDTHS = 100;
/** Typed lengths are as exact as that. */
export const THOUSANDTHS = 1000;

export const roundPoint = (point: Vector3, parts: number): Vector3 =>
  point.multiplyScalar(parts).round().divideScalar(parts);

/** What lies in a tilted plane stays in it. */
export function roundWithinPlane(point: Vector3, normal: Vector3, parts = HUNDREDTHS): Vector3 {
  const height = normal.dot(point);
  const gap = height - normal.dot(roundPoint(point, parts));
  return Math.abs(gap) > EPSILON ? point.addScaledVector(normal, gap) : point;
}

const segment = new Vector3();
const arm = new Vector3();
const normal = new Vector3();
const shared: DrawingMeasurements = { distance: 0, angle: 0, radius: 0, pointIsOnPlane: true };

function fill(distance: number, angle: number, pointIsOnPlane: boolean, radius = distance / 4): DrawingMeasurements {
  return Object.assign(shared, { distance, angle, pointIsOnPlane, radius });
}

/** The axes in which the angle at a corner is counted, from the segment that arrives there. */
interface CornerFrame {
  x: Vector3;
  y: Vector3;
}

const frame: CornerFrame = { x: new Vector3(), y: new Vector3() };

const isNear = (plane: IntersectionPlane, point: Vector3) => plane.distanceToVector(point) <= NEAR_PLANE;

/** Turned to the side of the axis that is nearest, so that angles count the same way wherever one looks from. */
function faceNearestAxis(direction: Vector3): Vector3 {
  const [x, y, z] = [Math.abs(direction.x), Math.abs(direction.y), Math.abs(direction.z)];
  const main = z >= x && z >= y ? direction.z : y >= x ? direction.y : direction.x;
  return main < 0 ? direction.negate() : direction;
}

/**
 * The frame at a corner: in the plane of the stroke when the points lie in it, else in that of the points. The next
 * call reuses it.
 */
export function cornerFrame(
  previous: Vector3,
  corner: Vector3,
  point: Vector3,
  strokePlane: IntersectionPlane,
): CornerFrame {
  frame.x.subVectors(previous, corner).normalize();
  segment.subVectors(point, corner).normalize();
  normal.crossVectors(segment, frame.x);
  const isInStroke = [previous, corner, point].every((each) => isNear(strokePlane, each));
  if (isInStroke || normal.length() < STRAIGHT) normal.copy(strokePlane._normal);
  // A stroke that stands on its plane gives no frame in it.
  if (Math.abs(normal.dot(frame.x)) > 1 - STRAIGHT) normal.set(frame.x.y, frame.x.z, frame.x.x);
  faceNearestAxis(normal.projectOnPlane(frame.x).normalize());
  frame.y.crossVectors(frame.x, normal);
  return frame;
}

/** The point at an angle and a distance from the corner of a frame. */
export const pointInFrame = ({ x, y }: CornerFrame, corner: Vector3, angle: number, distance: number): Vector3 =>
  new Vector3()
    .copy(corner)
    .addScaledVector(x, Math.cos(angle) * distance)
    .addScaledVector(y, Math.sin(angle) * distance);

/** The angle at the corner from the segment that arrives to the one that leaves; 0 straight on. */
export function measureCorner(
  previous: Vector3,
  corner: Vector3,
  point: Vector3,
  strokePlane: IntersectionPlane,
  keepInnerAngle = false,
): DrawingMeasurements {
  const { x, y } = cornerFrame(previous, corner, point, strokePlane);
  segment.subVectors(point, corner);
  const distance = segment.length();
  const turned = Math.atan2(segment.dot(y), segment.dot(x));
  const isStraightOn = distance > 0 && segment.angleTo(arm.subVectors(corner, previous)) === 0;
  if (isStraightOn) return fill(distance, 0, true);
  return fill(distance, keepInnerAngle ? Math.abs(turned) : (turned + TURN) % TURN, true);
}

/** The direction of a segment within a plane, counted from its first axis: along that axis it is a whole turn. */
export function measureInPlane(corner: Vector3, point: Vector3, plane: IntersectionPlane): DrawingMeasurements {
  segment.subVectors(point, corner);
  const distance = segment.length();
  const rise = distance > 0 ? segment.dot(plane._normal) / distance : 0;
  if (Math.abs(rise) >= IN_PLANE) return fill(distance, 0, false, 0);
  const turned = Math.atan2(segment.dot(plane._dy), segment.dot(plane._dx));
  return fill(distance, turned > 0 ? turned : turned + TURN, true);
}
