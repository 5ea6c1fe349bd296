import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import type { ProfileEdge, ProfileGeometry } from '../geometry/contracts';
import './utilities';

export const otherEnd = ({ a, b }: Pick<ProfileEdge, 'a' | 'b'>, vertex: number): number => (a === vertex ? b : a);

export const joins = ({ a, b }: ProfileEdge, one: number, other: number): boolean =>
  (a === one && b === other) || (a === other && b === one);

export const shareVertex = (one: ProfileEdge, other: ProfileEdge): boolean =>
  one.a === other.a || one.a === other.b || one.b === other.a || one.b === other.b;

/**
 * The chain of edges through the given one, in walking order. It ends where lines branch or meet a spline or an arc,
 * and before the end edge, which is then put at its end of the chain.
 */
export function findEdgePath(profile: ProfileGeometry, startEdge: number, endEdge = -1): number[] {
  const edges = profile.getEdges();
  const vertices = profile.getVertices();
  const start = edges[startEdge];
  if (!start) return [];
  if (startEdge === endEdge) return [startEdge];
  const visited = new Set([startEdge]);

  const walkFrom = (firstVertex: number): { found: number[]; hasArrived: boolean } => {
    const found: number[] = [];
    let vertex = firstVertex;
    for (let current = startEdge; ; ) {
      const { edgeIds, splineIds, arcIds } = vertices[vertex];
      if (edgeIds.length !== 2 || splineIds.length > 0 || arcIds.length > 0) return { found, hasArrived: false };
      current = edgeIds[0] === current ? edgeIds[1] : edgeIds[0];
      if (visited.has(current) || current === endEdge) return { found, hasArrived: current === endEdge };
      vertex = otherEnd(edges[current], vertex);
      visited.add(current);
      found.push(current);
    }
  };

  const [back, forth] = [walkFrom(start.a), walkFrom(start.b)];
  const [backward, forward] = [back.found.reverse(), forth.found];
  const end = edges[endEdge];
  const isOnlyOneWay = back.hasArrived !== forth.hasArrived;
  if (!end || (!isOnlyOneWay && shareVertex(start, end))) return [...backward, startEdge, ...forward];
  const goesForward = isOnlyOneWay ? forth.hasArrived : forward.length > 0 && forward.length < backward.length;
  return goesForward ? [startEdge, ...forward, endEdge] : [endEdge, ...backward, startEdge];
}

/** The vertices along a chain of edges; a closed chain does not repeat its first. */
export function walkEdgePath(profile: ProfileGeometry, edgePath: readonly number[]): number[] {
  const edges = profile.getEdges();
  const first = edges[edgePath[0]];
  const second = edges[edgePath[1]];
  if (!second) return [first.a, first.b];
  const start = first.a === second.a || first.a === second.b ? first.b : first.a;
  const vertices = [start];
  let current = start;
  for (const id of edgePath) {
    current = otherEnd(edges[id], current);
    if (current === start) break;
    vertices.push(current);
  }
  return vertices;
}

/** True when the edge lies on a cycle of edges; splines and arcs connect nothing here. */
export function checkEdgeGraphClassification(profile: ProfileGeometry, edgeId: number): boolean {
  const [vertices, edges] = [profile.getVertices(), profile.getEdges()];
  const { a, b } = edges[edgeId];
  const reached = new Set([b]);
  for (const vertex of reached) {
    for (const id of vertices[vertex].edgeIds) {
      if (id === edgeId) continue;
      const next = otherEnd(edges[id], vertex);
      if (next === a) return true;
      reached.add(next);
    }
  }
  return false;
}

const functions = { findEdgePath, checkEdgeGraphClassification };

declare module './utilities' {
  interface EdgeUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.EdgeUtils, functions);
