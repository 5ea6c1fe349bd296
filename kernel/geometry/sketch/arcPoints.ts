import { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { ProfileArc } from '../contracts';

type ArcRecord = Pick<ProfileArc, '_center' | '_v0' | '_v1' | '_v2' | '_flipped'>;

/** Vertices closer than this make the arc a straight piece. */
const NEAR = 0.1;
const TURN = 2 * Math.PI;

const center = new Vector3();
const axisX = new Vector3();
const axisY = new Vector3();
const normal = new Vector3();
const towardsEnd = new Vector3();
const armA = new Vector3();
const armB = new Vector3();
const apex = new Vector3();
const midpoint = new Vector3();

/** Rounding takes the cosines of half circles beyond 1. */
const angleBetween = (a: Vector3, b: Vector3) => Math.acos(Math.min(1, Math.max(-1, a.dot(b))));

/** The normal of the plane through three points, all zero when they lie on one line. */
function setNormal(out: Vector3, a: Vector3, b: Vector3, c: Vector3): Vector3 {
  armA.subVectors(c, b);
  armB.subVectors(a, b);
  const scale = armA.length() * armB.length();
  out.crossVectors(armA, armB);
  return out.length() <= scale * 1e-9 ? out.set(0, 0, 0) : out.normalize();
}

/** The plane to turn in: that of the points, or any through `axisX` when they lie on one line. */
function setNormalAcrossAxis(a: Vector3, b: Vector3, c: Vector3): void {
  setNormal(normal, a, b, c);
  if (normal.lengthSq() === 0) normal.set(0, 1, 0).addScaledVector(axisX, -axisX.y);
  if (normal.lengthSq() < 1e-12) normal.set(0, 0, 1);
}

/** False when the points lie on one line. */
function setCircumcenter(out: Vector3, a: Vector3, b: Vector3, c: Vector3): boolean {
  if (setNormal(out, a, b, c).lengthSq() === 0) return false;
  armA.subVectors(a, b);
  armB.subVectors(c, b);
  const [lengthA, lengthB] = [armA.lengthSq(), armB.lengthSq()];
  const across = out.crossVectors(armA, armB);
  const scale = 1 / (2 * across.lengthSq());
  armB.multiplyScalar(lengthA).addScaledVector(armA, -lengthB);
  out.crossVectors(armB, across).multiplyScalar(scale).add(b);
  return true;
}

/** Fills the list with the points from `axisX` over the sweep; a whole circle does not repeat its first point. */
function fillCirclePoints(points: Vector3[], radius: number, sweep: number, wanted: number): void {
  const segments = Math.max(1, wanted);
  points.length = 0;
  for (let index = 0; index <= segments; index++) {
    if (index === segments && sweep >= TURN) break;
    const turned = (index * sweep) / segments;
    const point = new Vector3().copy(center).addScaledVector(axisX, radius * Math.cos(turned));
    points.push(point.addScaledVector(axisY, radius * Math.sin(turned)));
  }
}

function fillStraight(points: Vector3[], corners: readonly Vector3[], wanted: number): void {
  const segments = Math.max(1, wanted);
  points.length = 0;
  const legs = corners.length - 1;
  for (let index = 0; index <= segments; index++) {
    const place = (index * legs) / segments;
    const leg = Math.min(legs - 1, Math.floor(place));
    points.push(new Vector3().lerpVectors(corners[leg], corners[leg + 1], place - leg));
  }
}

function fixEnds(points: Vector3[], first: Vector3, last: Vector3): void {
  points[0].copy(first);
  points[points.length - 1].copy(last);
}

function writeRecord(arc: ArcRecord | null | undefined, points: readonly Vector3[], isLong: boolean): void {
  if (!arc) return;
  arc._center.copy(center);
  arc._v0.copy(points[0]);
  arc._v1.copy(points[Math.floor(points.length / 2)]);
  arc._v2.copy(points[points.length - 1]);
  arc._flipped = isLong;
}

const through3 = [] as Vector3[];

/** The arc from start through middle to end, or with an angle that far round from start on the side of middle. */
export function arcPointsFrom3Vertices(
  start: Vector3,
  middle: Vector3,
  end: Vector3,
  segments: number,
  arc?: ArcRecord | null,
  angle?: number | null,
  out?: { angle?: number } | null,
): Vector3[] {
  if (!setCircumcenter(center, start, middle, end)) {
    center.addVectors(start, end).multiplyScalar(0.5);
    fillStraight(through3, segments > 1 ? [start, middle, end] : [start, end], segments);
    if (out) out.angle = Math.PI;
    writeRecord(arc, through3, false);
    return through3;
  }
  setNormal(normal, start, middle, end);
  axisX.subVectors(start, center).normalize();
  axisY.crossVectors(axisX, normal).normalize();
  const isReversed = axisY.dot(towardsEnd.subVectors(middle, center)) < 0;
  if (isReversed) axisY.negate();
  towardsEnd.subVectors(end, center).normalize();
  let sweep = angle && angle > 0 ? (angle * Math.PI) / 180 : angleBetween(axisX, towardsEnd);
  const atMiddle = angleBetween(armA.subVectors(start, middle).normalize(), armB.subVectors(end, middle).normalize());
  const isLong = !(angle && angle > 0) && atMiddle < Math.PI / 2;
  if (isLong) sweep = isReversed ? TURN - sweep : sweep - TURN;
  if (out) out.angle = TURN - atMiddle;
  fillCirclePoints(through3, center.distanceTo(start), sweep, segments);
  fixEnds(through3, start, end);
  writeRecord(arc, through3, isLong);
  return through3;
}

const refreshed = [] as Vector3[];

/** The polyline of a stored arc, whose record follows its three vertices; the next call reuses the list. */
export function updateArcPointsFrom3Vertices(arc: ProfileArc, vertices: readonly Vector3[]): Vector3[] {
  const [start, middle, end] = arc.vertexIds.map((id) => vertices[id]);
  const straight =
    start.distanceTo(middle) < NEAR ? [middle, end] : middle.distanceTo(end) < NEAR ? [start, middle] : null;
  if (!straight) return arcPointsFrom3Vertices(start, middle, end, arc.smoothness, arc);
  const [from, to] = straight;
  refreshed.splice(0, refreshed.length, from.clone(), to.clone());
  arc._v0.copy(from);
  arc._v1.copy(middle);
  arc._v2.copy(to);
  arc._center.addVectors(from, to).multiplyScalar(0.5);
  return refreshed;
}

const between2 = [] as Vector3[];

/** The arc from the second vertex to the first that bulges as far from their line as the third point. */
export function arcPointsFrom2Vertices(
  first: Vector3,
  second: Vector3,
  third: Vector3,
  segments: number,
  arc?: ArcRecord | null,
): Vector3[] {
  midpoint.addVectors(first, second).multiplyScalar(0.5);
  const chord = axisX.subVectors(second, first).normalize();
  apex.subVectors(third, midpoint);
  apex.addScaledVector(chord, -apex.dot(chord)).add(midpoint);
  if (!setCircumcenter(center, first, apex, second)) {
    center.copy(midpoint);
    fillStraight(between2, [second, first], segments);
    writeRecord(arc, between2, false);
    return between2;
  }
  setNormal(normal, first, apex, second);
  axisX.subVectors(second, center).normalize();
  axisY.crossVectors(axisX, normal).normalize();
  const short = angleBetween(axisX, towardsEnd.subVectors(first, center).normalize());
  const isLong = armA.subVectors(midpoint, center).dot(armB.subVectors(midpoint, apex)) >= 0;
  fillCirclePoints(between2, center.distanceTo(first), isLong ? TURN - short : short, segments);
  fixEnds(between2, second, first);
  writeRecord(arc, between2, isLong);
  return between2;
}

const around1 = [] as Vector3[];

/** The arc around a centre from start into the direction of end, the long way when an angle above 180 is given. */
export function arcPointsFrom1Vertex(
  middle: Vector3,
  start: Vector3,
  end: Vector3,
  segments: number,
  arc?: ArcRecord | null,
  angle?: number | null,
  fallback?: Vector3 | null,
): Vector3[] {
  center.copy(middle);
  axisX.subVectors(start, center).normalize();
  towardsEnd.subVectors(end, center).normalize();
  const short = angleBetween(axisX, towardsEnd);
  const areOpposite = axisX.dot(towardsEnd) < -0.9999;
  setNormalAcrossAxis(center, start, fallback && !angle && areOpposite ? fallback : end);
  axisY.crossVectors(axisX, normal).normalize();
  fillCirclePoints(around1, center.distanceTo(start), angle && angle > 180 ? TURN - short : -short, segments);
  around1[0].copy(start);
  writeRecord(arc, around1, false);
  return around1;
}

const stored = [] as Vector3[];

/** The arc as old files keep it, from the direction of end to start. */
export function arcPointsFromCenterStartAndEndPoint(
  middle: Vector3,
  start: Vector3,
  end: Vector3,
  arc: Pick<ProfileArc, '_flipped' | 'smoothness'>,
): Vector3[] {
  center.copy(middle);
  axisX.subVectors(end, center).normalize();
  setNormalAcrossAxis(start, center, end);
  axisY.crossVectors(axisX, normal).normalize();
  const short = angleBetween(towardsEnd.subVectors(start, center).normalize(), axisX);
  fillCirclePoints(stored, center.distanceTo(start), arc._flipped ? TURN - short : -short, arc.smoothness);
  return stored;
}

/** The angle from each vertex of an arc to the next; one above π is a piece that runs the long way. */
export function getArcAnglesFromVertices(
  arc: Pick<ProfileArc, '_center' | '_flipped'>,
  vertexIds: readonly number[],
  vertices: readonly Vector3[],
): number[] {
  const fromFirst = axisX.subVectors(vertices[vertexIds[0]], arc._center).normalize();
  const toLast = armA.subVectors(arc._center, vertices[vertexIds[vertexIds.length - 1]]).normalize();
  if (toLast.dot(fromFirst) > 0.9999) normal.set(0, 0, 0);
  else normal.crossVectors(fromFirst, toLast).normalize();
  const side = axisY.crossVectors(fromFirst, normal);
  if (arc._flipped) side.negate();

  const angles = [0];
  let previous = 0;
  for (let index = 1; index < vertexIds.length; index++) {
    const direction = armB.subVectors(vertices[vertexIds[index]], arc._center).normalize();
    let turned = angleBetween(direction, fromFirst);
    if (direction.dot(side) < 0) {
      turned = TURN - turned;
      if (index === 1) previous = TURN;
    }
    let angle = turned - previous;
    if (angle * angles[index - 1] < 0) angle += angle < 0 ? Math.PI : -TURN;
    angles.push(angle);
    previous = turned;
  }
  return angles;
}

const functions = {
  arcPointsFrom3Vertices,
  updateArcPointsFrom3Vertices,
  arcPointsFrom2Vertices,
  arcPointsFrom1Vertex,
  arcPointsFromCenterStartAndEndPoint,
  getArcAnglesFromVertices,
};

declare module '../../base/utilities' {
  interface MathUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.MathUtils, functions);
