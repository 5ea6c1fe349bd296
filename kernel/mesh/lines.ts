/*
 * Offers small geometry helpers: where two segments meet, a view matrix, and the foot of a
 * perpendicular in two or three dimensions, all published on `THREEkv.MathUtils`. The
 * three-dimensional foot is found by flattening the points into their common plane and using the
 * two-dimensional one. The intersection record, the axis vectors and the plane are allocated once
 * and overwritten by later calls.
 */
import { Vector2, Vector3 } from 'three';
import { EPSILON } from '../base/constants';
import { THREEkv } from '../base/namespace';
import { roundFloat } from '../base/numbers';
import { publish } from '../base/utilities';
import { IntersectionPlane } from '../geometry/intersectionPlane';

/** Where two segments meet. */
class LineIntersection {
  x = 0;
  y = 0;
  /** The point lies strictly inside the first segment. */
  onA = false;
  onB = false;
  /** The lines are not parallel. */
  hasSolution = false;

  clear(): this {
    this.x = 0;
    this.y = 0;
    this.onA = false;
    this.onB = false;
    this.hasSolution = false;
    return this;
  }
}

/**
 * A share of the segment's length, not a distance: on a segment 1000 long the ends reach 1e-5
 * inwards.
 */
const END_TOLERANCE = 1e-8;
const intersection = new LineIntersection();

const isInside = (share: number) => share > END_TOLERANCE && share < 1 - END_TOLERANCE;

/** Answers one record for all calls: read it before the next one. */
export function lineLineIntersection(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  x3: number,
  y3: number,
  x4: number,
  y4: number,
): LineIntersection {
  intersection.clear();
  const determinant = (y4 - y3) * (x2 - x1) - (x4 - x3) * (y2 - y1);
  if (determinant === 0) return intersection;
  // The segments (0,0)-(4,0) and (1,-1)-(1,3) give a determinant of 16 and 4 / 16 = 0.25 for both
  // shares, so they meet at (1,0). The point is filled in even if it lies beyond the ends; only
  // `onA` and `onB` tell that.
  const shareA = ((x4 - x3) * (y1 - y3) - (y4 - y3) * (x1 - x3)) / determinant;
  const shareB = ((x2 - x1) * (y1 - y3) - (y2 - y1) * (x1 - x3)) / determinant;
  intersection.hasSolution = true;
  intersection.x = x1 + shareA * (x2 - x1);
  intersection.y = y1 + shareA * (y2 - y1);
  intersection.onA = isInside(shareA);
  intersection.onB = isInside(shareB);
  return intersection;
}

/** Sixteen numbers, column by column, in doubles. */
type PlainMatrix = Float64Array | Float32Array | number[];

export function identityMatrix<Matrix extends PlainMatrix>(out: Matrix): Matrix {
  for (let index = 0; index < 16; index++) out[index] = index % 5 === 0 ? 1 : 0;
  return out;
}

export function createMatrix4(): Float64Array {
  return identityMatrix(new Float64Array(16));
}

const axisX = new Vector3();
const axisY = new Vector3();
const axisZ = new Vector3();

/** The view matrix of somebody at `eye` who looks at `target`. */
export function lookAtMatrix<Matrix extends PlainMatrix>(
  out: Matrix,
  eye: Vector3,
  target: Vector3,
  up: Vector3,
): Matrix {
  axisZ.subVectors(eye, target);
  if (Math.abs(axisZ.x) < EPSILON && Math.abs(axisZ.y) < EPSILON && Math.abs(axisZ.z) < EPSILON) {
    return identityMatrix(out);
  }
  axisZ.normalize();
  // `up` must not be parallel to the view direction, or this cross product has no length and the
  // matrix collapses.
  axisX.crossVectors(up, axisZ).normalize();
  axisY.crossVectors(axisZ, axisX).normalize();
  // The axes go into the rows, which inverts the rotation; the last column then moves `eye` to the
  // origin.
  for (const [column, name] of (['x', 'y', 'z'] as const).entries()) {
    out[column * 4] = axisX[name];
    out[column * 4 + 1] = axisY[name];
    out[column * 4 + 2] = axisZ[name];
    out[column * 4 + 3] = 0;
  }
  out[12] = -axisX.dot(eye);
  out[13] = -axisY.dot(eye);
  out[14] = -axisZ.dot(eye);
  out[15] = 1;
  return out;
}

/** The foot of the perpendicular from c onto the line through a and b. */
export function findOrthographicPoint2D(a: Vector2, b: Vector2, c: Vector2): Vector2 {
  const direction = new Vector2().subVectors(b, a);
  const squaredLength = direction.lengthSq();
  // Not clamped, so the foot may lie beyond a or b; if both coincide, the answer is a.
  const share = squaredLength > 0 ? ((c.x - a.x) * direction.x + (c.y - a.y) * direction.y) / squaredLength : 0;
  return direction.multiplyScalar(share).add(a);
}

const pointsPlane = new IntersectionPlane(false);

export function findOrthographicPoint(a: Vector3, b: Vector3, c: Vector3): Vector3 {
  pointsPlane.setFromCoplanarPoints(a, b, c);
  // The clones keep the caller's points and the three flat results apart from whatever
  // `projectPoint` writes to.
  const [flatA, flatB, flatC] = [a, b, c].map((point) => pointsPlane.projectPoint(point.clone()).clone());
  return pointsPlane.unprojectPoint(findOrthographicPoint2D(flatA, flatB, flatC));
}

const functions = {
  EPSILON,
  roundFloat,
  lineLineIntersection,
  lookAtMatrix,
  identityMatrix,
  createMatrix4,
  findOrthographicPoint,
  findOrthographicPoint2D,
};

declare module '../base/utilities' {
  interface MathUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.MathUtils, functions);
