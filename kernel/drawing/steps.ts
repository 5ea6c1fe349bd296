import { MathUtils, Vector3 } from 'three';
import { GEOM_TOLERANCE } from '../base/constants';
import type { IntersectionPlane } from '../geometry/intersectionPlane';
import type { DrawingSnapSettings } from './contracts';
import { cornerFrame, measureInPlane, pointInFrame } from './measurements';

/** What the steps need to know of the stroke in progress; its points are in the scene. */
export interface StepContext {
  settings: DrawingSnapSettings;
  last: Vector3 | undefined;
  previous: Vector3 | undefined;
  /** Where the angle of a first segment is counted. */
  anglePlane: IntersectionPlane;
  strokePlane: IntersectionPlane;
  /** What is under the pointer, unless that is an object. */
  plane: IntersectionPlane | undefined;
  allowsAngle: boolean;
  /** The stroke keeps to the axes of the plane. */
  isLocked: boolean;
  /** Locked to this direction for as long as the stroke goes on. */
  lockedDirection: Vector3 | undefined;
  /** Each coordinate takes steps of its own; else the distance from the last point does. */
  stepsCoordinates: boolean;
  /** The third point gives a width: its distance from the line through the other two takes the steps. */
  widthStep: number | undefined;
  isOnObject: boolean;
}

const RIGHT_ANGLE = 90;

const toStep = (value: number, step: number) => (step > 0 ? Math.round(value / step) * step : value);

const direction = new Vector3();
const across = new Vector3();

function stepCoordinates(point: Vector3, { settings, plane }: StepContext): void {
  direction.copy(point);
  for (const axis of ['x', 'y', 'z'] as const) point[axis] = toStep(point[axis], settings.decimalPrecision);
  if (!plane) return;
  // A plane may lie between two steps, or lean.
  const away = direction.sub(point).dot(plane._normal);
  if (Math.abs(away) > GEOM_TOLERANCE) point.addScaledVector(plane._normal, away);
}

function lengthOf(point: Vector3, last: Vector3, { autoPrecision, decimalPrecision }: DrawingSnapSettings): number {
  const length = point.distanceTo(last);
  return autoPrecision ? toStep(length, decimalPrecision) : length;
}

const inPlane = (plane: IntersectionPlane, last: Vector3, angle: number, length: number) =>
  pointInFrame({ x: plane._dx, y: plane._dy }, last, angle, length);

/** The axis of the plane that is nearest to the direction of the pointer. */
export function findLockedDirection(point: Vector3, last: Vector3, plane: IntersectionPlane): Vector3 {
  const { angle } = measureInPlane(last, point, plane);
  const turn = MathUtils.degToRad(toStep(MathUtils.radToDeg(angle), RIGHT_ANGLE));
  return inPlane(plane, new Vector3(), turn, 1);
}

function lock(point: Vector3, last: Vector3, context: StepContext): void {
  const along = context.lockedDirection ?? findLockedDirection(point, last, context.anglePlane);
  const distance = direction.subVectors(point, last).dot(along);
  const { autoPrecision, decimalPrecision } = context.settings;
  point.copy(last).addScaledVector(along, autoPrecision ? toStep(distance, decimalPrecision) : distance);
}

function stepAngle(point: Vector3, last: Vector3, context: StepContext): void {
  const { settings, previous, anglePlane, strokePlane } = context;
  const length = lengthOf(point, last, settings);
  const round = (angle: number) => MathUtils.degToRad(toStep(MathUtils.radToDeg(angle), settings.anglePrecision));
  if (previous) {
    const frame = cornerFrame(previous, last, point, strokePlane);
    direction.subVectors(point, last);
    point.copy(pointInFrame(frame, last, round(Math.atan2(direction.dot(frame.y), direction.dot(frame.x))), length));
    return;
  }
  const { angle, pointIsOnPlane } = measureInPlane(last, point, anglePlane);
  if (pointIsOnPlane) point.copy(inPlane(anglePlane, last, round(angle), length));
  else if (settings.autoPrecision && !context.isOnObject) stepCoordinates(point, context);
}

function stepLength(point: Vector3, context: StepContext): void {
  const { settings, last, previous, widthStep, stepsCoordinates, isOnObject } = context;
  if (!last || stepsCoordinates) {
    if (!isOnObject) stepCoordinates(point, context);
    return;
  }
  if (previous && widthStep !== undefined) {
    direction.subVectors(last, previous).normalize();
    across.subVectors(point, last);
    across.addScaledVector(direction, -across.dot(direction));
    const width = toStep(across.length(), widthStep);
    point.copy(last).addScaledVector(across.normalize(), width);
    return;
  }
  const length = lengthOf(point, last, settings);
  direction.subVectors(point, last).normalize();
  point.copy(last).addScaledVector(direction, length);
}

/** Moves the point to whole steps of length and angle from the stroke, or onto the axis that Shift locks it to. */
export function applySteps(point: Vector3, context: StepContext): void {
  const { settings, last, allowsAngle, isLocked } = context;
  if (isLocked && last) lock(point, last, context);
  else if (allowsAngle && last && settings.autoAnglePrecision) stepAngle(point, last, context);
  else if (settings.autoPrecision) stepLength(point, context);
}
