import { type Vector2, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { distance2PointTriangleEdges } from '../base/triangleDistance';
import { publish } from '../base/utilities';

const RAY_TOLERANCE = 1e-15;
const AREA_TOLERANCE = 1e-12;

const across = new Vector3();
const toOrigin = new Vector3();
const around = new Vector3();
const rayEdge1 = new Vector3();
const rayEdge2 = new Vector3();
const toPoint = new Vector3();
const sphereEdge0 = new Vector3();
const sphereEdge1 = new Vector3();
const sideA = new Vector3();
const sideB = new Vector3();
const toSideA = new Vector3();
const toSideB = new Vector3();
const product = new Vector3();

/** How far along the ray the triangle is hit, from either side; -1 when it is missed. */
export function intersectionRayTriangleEdges(
  origin: Vector3,
  direction: Vector3,
  edge1: Vector3,
  edge2: Vector3,
  corner: Vector3,
  out?: Vector3,
): number {
  across.crossVectors(direction, edge2);
  const determinant = edge1.dot(across);
  if (determinant > -RAY_TOLERANCE && determinant < RAY_TOLERANCE) return -1;
  toOrigin.subVectors(origin, corner);
  const u = toOrigin.dot(across) / determinant;
  if (u < -RAY_TOLERANCE || u > 1 + RAY_TOLERANCE) return -1;
  around.crossVectors(toOrigin, edge1);
  const v = direction.dot(around) / determinant;
  if (v < -RAY_TOLERANCE || u + v > 1 + RAY_TOLERANCE) return -1;
  const distance = edge2.dot(around) / determinant;
  if (distance < -RAY_TOLERANCE) return -1;
  out?.copy(origin).addScaledVector(direction, distance);
  return distance;
}

export function intersectionRayTriangle(
  origin: Vector3,
  direction: Vector3,
  a: Vector3,
  b: Vector3,
  c: Vector3,
  out?: Vector3,
): number {
  return intersectionRayTriangleEdges(origin, direction, rayEdge1.subVectors(b, a), rayEdge2.subVectors(c, a), a, out);
}

/** True when the triangle reaches into the sphere. */
export function triangleInsideSphere(
  center: Vector3,
  squaredRadius: number,
  a: Vector3,
  b: Vector3,
  c: Vector3,
): boolean {
  sphereEdge0.subVectors(b, a);
  sphereEdge1.subVectors(c, a);
  const [aa, ab, bb] = [sphereEdge0.lengthSq(), sphereEdge0.dot(sphereEdge1), sphereEdge1.lengthSq()];
  return distance2PointTriangleEdges(center, sphereEdge0, sphereEdge1, a, aa, ab, bb) < squaredRadius;
}

/** True when the three triangles between the point and the sides cover exactly the triangle. */
export function pointInsideTriangle(point: Vector3, a: Vector3, b: Vector3, c: Vector3): boolean {
  sideA.subVectors(a, b);
  sideB.subVectors(a, c);
  toSideA.subVectors(point, b);
  toSideB.subVectors(point, c);
  const area = product.crossVectors(sideA, sideB).length();
  const covered =
    product.crossVectors(sideA, toSideA).length() +
    product.crossVectors(sideB, toSideB).length() +
    product.crossVectors(toSideA, toSideB).length();
  return Math.abs(area - covered) <= AREA_TOLERANCE * area;
}

/** Reflects the point through a plane, in place. */
export function mirrorPoint(point: Vector3, planeOrigin: Vector3, planeNormal: Vector3): Vector3 {
  const distance = toPoint.subVectors(point, planeOrigin).dot(planeNormal);
  return point.addScaledVector(planeNormal, -2 * distance);
}

/** A new point: the one on the endless line through a and b that is nearest to the given one. */
export function vertexOnLine(point: Vector3, a: Vector3, b: Vector3): Vector3 {
  const direction = new Vector3().subVectors(b, a);
  const squaredLength = direction.lengthSq();
  const share = squaredLength > 0 ? toPoint.subVectors(point, a).dot(direction) / squaredLength : 0;
  return direction.multiplyScalar(share).add(a);
}

/** The angle that turns a onto b, counter-clockwise positive, from -π to π. */
export function signedAngle2d(a: Vector2, b: Vector2): number {
  return Math.atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y);
}

const functions = {
  intersectionRayTriangleEdges,
  intersectionRayTriangle,
  distance2PointTriangleEdges,
  triangleInsideSphere,
  pointInsideTriangle,
  mirrorPoint,
  vertexOnLine,
  signedAngle2d,
};

declare module '../base/utilities' {
  interface ExtendedGeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ExtendedGeometryUtils, functions);
