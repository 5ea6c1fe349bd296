/*
 * Works out which place on a sketch a hit means, and puts a new vertex on a line. A hit becomes a
 * line first, then a place that may be drawn to a vertex or to the middle of an edge. The line and
 * place of such a point are what addVertexToProfileEdge takes; it changes a clone and has it drawn
 * at the end. For a spline it reads the drawn segments of the source, so the source has to be
 * drawn beforehand.
 */
import { Vector3 } from 'three';
import type { Profile, ProfileArc, ProfileGeometry, ProfileSpline } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { readVertex } from '../geometry/meshElements';
import { append, appendEdge, appendVertex, renumber } from '../profile/profileBuilder';
import { lineOfHit } from '../region/elements';
import type { DetailHit } from './contracts';
import { toLocal, vertexOfHit } from './elements';
import { isNearMiddle } from './offsets';
import { finishSketch } from './sketchEditor';

/** In millimetres. */
const VERTEX_REACH = 2;

type Line = NonNullable<ReturnType<typeof lineOfHit>>;

/** A place on a line of a sketch, or one of its vertices. */
export interface SketchPoint {
  line: Line;
  vertex: number;
  /** -1 on a spline or an arc. */
  edge: number;
  group: number;
  /** In the object's own space. */
  place: Vector3;
  /**
   * True on a vertex or in the middle of an edge, where the place was drawn to something.
   */
  isExact: boolean;
}

/** As hits and lessons name it: -1 for the other kinds. */
export const nameLine = ({ kind, id }: Line) => ({
  type: kind,
  edgeId: kind === 'edge' ? id : NO_ID,
  splineId: kind === 'spline' ? id : NO_ID,
  arcId: kind === 'arc' ? id : NO_ID,
});

export function findLine({ type, edgeId, splineId, arcId, point, object }: DetailHit): Line | undefined {
  return object && lineOfHit({ type, edgeId, splineId, arcId, point, object, distance: 0, color: '' });
}

function groupOfLine(profile: ProfileGeometry, { kind, id }: Line): number {
  const lists = { edge: profile.getEdges(), spline: profile.getSplines(), arc: profile.getArcs() };
  return lists[kind][id]?._groupID ?? 0;
}

/** Drawn to a near vertex, and on an edge to its middle. */
export function sketchPointOfHit(object: Profile, hit: DetailHit): SketchPoint | undefined {
  const line = findLine(hit);
  if (!line) return undefined;
  const { geometry } = object;
  const edge = line.kind === 'edge' ? line.id : NO_ID;
  const vertex = vertexOfHit(object, hit, VERTEX_REACH);
  const point = { line, vertex, edge, group: groupOfLine(geometry, line) };
  // A near vertex wins over the line, on curves as well as on edges.
  if (vertex !== NO_ID) return { ...point, place: readVertex(geometry, vertex), isExact: true };
  const place = toLocal(object, hit.point);
  if (edge === NO_ID) return { ...point, place, isExact: false };
  const { a, b } = geometry.getEdges()[edge];
  const [start, end] = [a, b].map((id) => readVertex(geometry, id));
  const way = end.clone().sub(start);
  // The projection as a share of the edge: 30 along an edge of 100 gives 30 * 100 / 10000 = 0.3.
  // From here on place is relative to the start and no longer a position.
  const share = place.sub(start).dot(way) / way.lengthSq();
  const isExact = isNearMiddle(share);
  return { ...point, place: start.lerp(end, isExact ? 0.5 : share), isExact };
}

/** Where the drawn curve passes each of its vertices, and the given place: counted in drawn segments. */
function findStops(profile: ProfileGeometry, curve: ProfileSpline | ProfileArc, place: Vector3) {
  // Each drawn segment takes six numbers, its start and then its end: segment 2 starts at 12 and
  // ends at 15.
  const positions = profile.getPositions();
  const ends = curve._bufferIndexes.map((segment) => new Vector3().fromArray(positions, segment * 6 + 3));
  const starts = curve._bufferIndexes.map((segment) => new Vector3().fromArray(positions, segment * 6));
  const nearest = (distances: number[]) => distances.indexOf(Math.min(...distances));
  // The detour from start to end by way of the place. It is 0 on the segment itself and grows with
  // the distance from it, so the least one marks the segment that was hit.
  const excess = starts.map(
    (start, at) => start.distanceTo(place) + ends[at].distanceTo(place) - start.distanceTo(ends[at]),
  );
  const segment = nearest(excess);
  // A vertex that lies at the end of segment 9 gets stop 10, as ten segments come before it. The
  // first is fixed at 0, since on a closed curve its place is also the end of the last segment.
  const vertices = curve.vertexIds.map((id, at) =>
    at === 0 ? 0 : nearest(ends.map((end) => end.distanceTo(profile.getVertices()[id]))) + 1,
  );
  return { segment, vertices };
}

/** The turn from one place on a circle to another, from 0 to a whole round, counter-clockwise about the normal. */
function turnBetween(center: Vector3, normal: Vector3, from: Vector3, to: Vector3): number {
  const [one, other] = [from.clone().sub(center), to.clone().sub(center)];
  // The cross product gives the sine and the dot product the cosine, both scaled by the same
  // lengths, which cancel out. A quarter turn clockwise comes out as -90 degrees and is answered
  // as 270.
  const turn = Math.atan2(one.clone().cross(other).dot(normal), one.dot(other));
  return turn < 0 ? turn + 2 * Math.PI : turn;
}

/** Two arcs on the same circle take the place of the arc. */
function splitArc(profile: ProfileGeometry, arc: ProfileArc, place: Vector3): void {
  const vertices = profile.getVertices();
  const [startId, middleId, endId] = arc.vertexIds;
  const [start, middle, end] = arc.vertexIds.map((id) => vertices[id]);
  const center = new Vector3().copy(arc._center);
  // Built from the way the arc runs, so that start, middle and end follow each other
  // counter-clockwise about it. It is zero when the three lie on one line, and there is no circle
  // to turn on then.
  const normal = middle.clone().sub(start).cross(end.clone().sub(middle)).normalize() as Vector3;
  const radius = center.distanceTo(start);
  const onCircle = place.clone().sub(center).setLength(radius).add(center);
  const isStraight = normal.lengthSq() === 0;
  const added = appendVertex(vertices, isStraight ? place : onCircle);
  const turnTo = (to: Vector3) => turnBetween(center, normal, start, to);
  const isFirstHalf = isStraight
    ? start.distanceTo(place) < start.distanceTo(middle)
    : turnTo(onCircle) < turnTo(middle);
  // With the middle at 90 degrees and the new vertex at 45, the new half runs from 0 to 45 and
  // gets its own middle at 22.5.
  const [from, to] = isFirstHalf ? [0, turnTo(onCircle)] : [turnTo(onCircle), turnTo(end)];
  const between = isStraight
    ? place.clone().lerp(isFirstHalf ? start : end, 0.5)
    : new Vector3()
        .copy(start)
        .sub(center)
        .applyAxisAngle(normal, (from + to) / 2)
        .add(center);
  const half = append(profile.getArcs(), arc.clone() as ProfileArc);
  const newMiddle = appendVertex(vertices, between);
  half.vertexIds = isFirstHalf ? [startId, newMiddle, added] : [added, newMiddle, endId];
  // The present arc keeps the old middle, and the new one takes the side without it, because both
  // need a vertex between their ends.
  arc.vertexIds = isFirstHalf ? [added, middleId, endId] : [startId, middleId, added];
}

function splitEdge(profile: ProfileGeometry, edgeId: number, place: Vector3): void {
  const added = appendVertex(profile.getVertices(), place);
  const { a, b, _groupID } = profile.getEdges()[edgeId];
  // Made in lists of their own, so that both can take the place of the old edge side by side.
  // Later edges move up by one, hence the new numbering.
  const halves = [appendEdge([], a, added, _groupID), appendEdge([], added, b, _groupID)];
  profile.getEdges().splice(edgeId, 1, ...halves);
  renumber(profile.getEdges());
}

/** Puts a vertex on a line of the sketch: an edge and an arc become two, a spline gets one more vertex. */
export function addVertexToProfileEdge(source: ProfileGeometry, { kind, id }: Line, place: Vector3): ProfileGeometry {
  const profile = source.topologyClone();
  if (kind === 'edge') splitEdge(profile, id, place);
  else if (kind === 'arc') splitArc(profile, profile.getArcs()[id], place);
  else {
    const spline = profile.getSplines()[id];
    const { segment, vertices } = findStops(source, source.getSplines()[id], place);
    // With stops 0, 10, 20 and 30, a hit on segment 10 goes behind the second vertex, at index 2.
    const at = vertices.findLastIndex((stop) => stop <= segment) + 1;
    spline.vertexIds.splice(
      Math.min(Math.max(at, 1), spline.vertexIds.length - 1),
      0,
      appendVertex(profile.getVertices(), place),
    );
  }
  return finishSketch(profile);
}
