import { MathUtils, Vector3 } from 'three';
import type { ProfileArc, ProfileGeometry } from '../../geometry/contracts';
import { appendEdge } from '../profileBuilder';

export type GapLimits = {
  /** The longest gap that is closed. */
  distance: number;
  /** In degrees: how far a join may turn away from the straight continuation of an end. */
  angle: number;
};

interface OpenEnd {
  vertex: number;
  position: Vector3;
  /** Points from the end into its line. */
  inward: Vector3;
  group: number;
}

interface Gap extends GapLimits {
  from: OpenEnd;
  to: OpenEnd;
}

const across = new Vector3();

/** The tangent of the arc's circle at an end, on the side of its middle vertex. */
function tangentOf({ _center: centre }: ProfileArc, end: Vector3, middle: Vector3): Vector3 {
  const outward = end.clone().sub(centre);
  return outward.clone().cross(middle.clone().sub(centre)).cross(outward);
}

/** When lines are selected, only those count. */
function findOpenEnds(profile: ProfileGeometry): OpenEnd[] {
  const vertices = profile.getVertices();
  const lines = [
    ...profile.getEdges().map((line) => ({ line, ids: [line.a, line.b], arc: undefined })),
    ...profile.getSplines().map((line) => ({ line, ids: line.vertexIds, arc: undefined })),
    ...profile.getArcs().map((line) => ({ line, ids: line.vertexIds, arc: line })),
  ];
  const selected = lines.filter(({ line }) => line._selected);
  const ends = new Map<number, OpenEnd | undefined>();
  for (const { line, ids, arc } of selected.length > 0 ? selected : lines) {
    for (const [vertex, neighbour] of [ids, ids.toReversed()]) {
      const position = vertices[vertex];
      const inward = arc
        ? tangentOf(arc, position, vertices[neighbour])
        : across.subVectors(vertices[neighbour], position).clone();
      ends.set(
        vertex,
        ends.has(vertex) ? undefined : { vertex, position, inward: inward.normalize(), group: line._groupID },
      );
    }
  }
  return [...ends.values()].filter((end) => end !== undefined);
}

/** Ends at one place have no direction to each other, which counts as a right angle. */
function deviationAt(end: OpenEnd, other: OpenEnd): number {
  const cosine = across.subVectors(other.position, end.position).normalize().dot(end.inward);
  return 180 - MathUtils.radToDeg(Math.acos(MathUtils.clamp(cosine, -1, 1)));
}

function findGaps(ends: readonly OpenEnd[], limits: GapLimits): Gap[] {
  const gaps: Gap[] = [];
  for (const [place, from] of ends.entries()) {
    for (let later = place + 1; later < ends.length; later++) {
      const to = ends[later];
      const distance = from.position.distanceTo(to.position);
      if (distance > limits.distance) continue;
      const angle = Math.min(deviationAt(from, to), deviationAt(to, from));
      if (angle <= limits.angle) gaps.push({ from, to, distance, angle });
    }
  }
  return gaps;
}

/** Short and straight ones first. */
function rankGaps(gaps: readonly Gap[]): Gap[] {
  const shortest = gaps.reduce((least, { distance }) => Math.min(least, distance), Infinity);
  const widest = gaps.reduce((most, { angle }) => Math.max(most, angle), 0);
  const scoreOf = ({ distance, angle }: Gap) =>
    (shortest > 0 ? distance / shortest : 0) + (widest > 0 ? angle / widest : 0);
  return gaps.toSorted((first, second) => scoreOf(first) - scoreOf(second));
}

/** Gives `target`, a copy of `source`, a straight edge across each gap within the limits; no end gets two. */
export function closeGaps(source: ProfileGeometry, target: ProfileGeometry, limits: GapLimits): void {
  const joined = new Set<OpenEnd>();
  for (const { from, to } of rankGaps(findGaps(findOpenEnds(source), limits))) {
    if (joined.has(from) || joined.has(to)) continue;
    appendEdge(target.getEdges(), from.vertex, to.vertex, from.group);
    joined.add(from).add(to);
  }
  target.drawGeometry();
  target.computeVertexRings();
}
