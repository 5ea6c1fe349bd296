import { Ray, Vector3 } from 'three';
import type { AngleTarget } from './contracts';

/** So far from the ends of the edge that it meets, in radians, a turned edge stays. */
const MARGIN = 0.015;
const SAME_DIRECTION = 0.9999;
const ARC_SEGMENTS = 50;
const REACH = 0.1;

export const toDegrees = (radians: number): number => (radians * 180) / Math.PI;
export const toRadians = (degrees: number): number => (degrees * Math.PI) / 180;

/** The angle at the start of a drawn edge, from an edge that is there. */
export interface DrawnAngle {
  /** In radians, and between which an edge to the same side can turn. */
  angle: number;
  min: number;
  max: number;
  center: Vector3;
  /** Unit vectors: along the old edge, and across it towards the drawn one. */
  along: Vector3;
  across: Vector3;
}

const angleBetween = (one: Vector3, other: Vector3): number =>
  Math.acos(Math.min(1, Math.max(-1, one.dot(other)))) || 0;

export const wayFrom = (from: Vector3, to: Vector3): Vector3 => to.clone().sub(from).normalize();

/** Undefined when start, end and the old edge lie in one line. */
export function measureAngle(
  start: Vector3,
  end: Vector3,
  oldEdge: readonly [Vector3, Vector3],
  endEdge: readonly Vector3[],
): DrawnAngle | undefined {
  const reference = oldEdge[0].distanceTo(start) < 1e-6 ? oldEdge[1] : oldEdge[0];
  const [along, way] = [wayFrom(start, reference), wayFrom(start, end)];
  if (Math.abs(along.dot(way)) >= SAME_DIRECTION) return undefined;
  const across = way.clone().addScaledVector(along, -along.dot(way)).normalize();
  const limits = endEdge.map((place) => angleBetween(along, wayFrom(start, place)));
  return {
    angle: angleBetween(along, way),
    min: limits.length > 0 ? Math.min(...limits) + MARGIN : 0,
    max: limits.length > 0 ? Math.max(...limits) - MARGIN : Math.PI,
    center: start.clone(),
    along,
    across,
  };
}

export const directionAt = ({ along, across }: Pick<DrawnAngle, 'along' | 'across'>, angle: number): Vector3 =>
  along.clone().multiplyScalar(Math.cos(angle)).addScaledVector(across, Math.sin(angle));

/** Six numbers per segment. */
export function drawArc(drawn: DrawnAngle, radius: number): number[] {
  const places = Array.from({ length: ARC_SEGMENTS + 1 }, (_, at) =>
    drawn.center
      .clone()
      .addScaledVector(directionAt(drawn, (drawn.angle * at) / ARC_SEGMENTS), radius)
      .toArray(),
  );
  return places.slice(1).flatMap((place, at) => [...places[at], ...place]);
}

/** Where a ray from the start at that angle meets the edge; undefined when it passes by. */
export function meetEdge(
  drawn: Pick<DrawnAngle, 'center' | 'along' | 'across'>,
  angle: number,
  [a, b]: readonly [Vector3, Vector3],
  reach = REACH,
): Vector3 | undefined {
  const onEdge = new Vector3();
  const distance = new Ray(drawn.center, directionAt(drawn, angle)).distanceSqToSegment(a, b, undefined, onEdge);
  return distance < reach ** 2 ? onEdge : undefined;
}

/** Lets a typed angle turn the drawn edge. */
export const turnable = (
  { center, along, across, min, max }: DrawnAngle,
  vertices: Pick<AngleTarget, 'vertexId' | 'segmentVertexIds' | 'edgeA' | 'edgeB'>,
): AngleTarget => ({
  kind: 'angle',
  center,
  along,
  across,
  min: toDegrees(min),
  max: toDegrees(max),
  ...vertices,
});

/** Where a typed angle puts the end of the edge, and the vertices that divide it. */
export function placeByAngle(target: AngleTarget, degrees: number, placeOf: (vertex: number) => Vector3) {
  const { min, max, vertexId, edgeA, edgeB, center, segmentVertexIds } = target;
  const angle = toRadians(Math.min(Math.max(degrees, min), max));
  const end = meetEdge(target, angle, [placeOf(edgeA), placeOf(edgeB)], Number.POSITIVE_INFINITY);
  if (!end) return [];
  const share = 1 / (segmentVertexIds.length + 1);
  const between = segmentVertexIds.map((id, at) => ({
    vertexId: id,
    place: center.clone().lerp(end, share * (at + 1)),
  }));
  return [{ vertexId, place: end }, ...between];
}
