import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import type { ProfileGeometry } from '../geometry/contracts';
import './utilities';

/**
 * The chain of edges through the given one, in walking order. It ends where lines branch or meet a spline or an arc,
 * and before the end edge, which is then put at its end of the chain.
 */
export function findEdgePath(profile: ProfileGeometry, startEdge: number, endEdge = -1): number[] {
  const edges = profile.getEdges();
  const vertices = profile.getVertices();
  const start = edges[startEdge];
  if (!start) return [];
  const visited = new Set([startEdge]);

  const walkFrom = (firstVertex: number): number[] => {
    const found: number[] = [];
    let vertex = firstVertex;
    let current = startEdge;
    while (current !== endEdge) {
      const { edgeIds, splineIds, arcIds } = vertices[vertex];
      if (edgeIds.length !== 2 || splineIds.length > 0 || arcIds.length > 0) break;
      const other = edgeIds[0] === current ? edgeIds[1] : edgeIds[0];
      if (visited.has(other) || other === endEdge) break;
      vertex = edges[other].a === vertex ? edges[other].b : edges[other].a;
      visited.add(other);
      found.push(other);
      current = other;
    }
    return found;
  };

  const backward = walkFrom(start.a).reverse();
  const forward = walkFrom(start.b);
  const end = edges[endEdge];
  if (!end || [end.a, end.b].some((vertex) => vertex === start.a || vertex === start.b)) {
    return [...backward, startEdge, ...forward];
  }
  if (forward.length > 0 && forward.length < backward.length) return [startEdge, ...forward, endEdge];
  return [endEdge, ...backward, startEdge];
}

const functions = { findEdgePath };

declare module './utilities' {
  interface EdgeUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.EdgeUtils, functions);
