import { Vector3 } from 'three';
import type { ProfileEdge, ProfileGeometry, ProfileVertex } from '../../geometry/contracts';
import { otherEnd } from '../edgePaths';
import { appendEdge, appendVertex } from '../profileBuilder';

/** The cosine of some 0.8 degrees. */
const STRAIGHT = 0.9999;

/** Makes one edge of each straight chain. The rings must be current; drawing and rings are the caller's to renew. */
export function joinCollinearEdges(profile: ProfileGeometry, selectedOnly = false): void {
  const [vertices, edges] = [profile.getVertices(), profile.getEdges()];
  const used = new Set<ProfileEdge>();
  const directionOf = (from: number, to: number) => new Vector3().subVectors(vertices[to], vertices[from]).normalize();

  /** Measured against the first edge as well, or a finely drawn curve would become one line. */
  function findEnd(start: ProfileEdge, from: number): number {
    let [edge, vertex] = [start, otherEnd(start, from)];
    const first = directionOf(from, vertex);
    for (let last = first; vertices[vertex].edgeIds.length === 2; ) {
      const next = vertices[vertex].edgeIds.map((id) => edges[id]).find((other) => other !== edge);
      if (!next || used.has(next) || (selectedOnly && !(edge._selected && next._selected))) break;
      const direction = directionOf(vertex, otherEnd(next, vertex));
      if (direction.dot(last) < STRAIGHT || direction.dot(first) < STRAIGHT) break;
      used.add(next);
      [edge, vertex, last] = [next, otherEnd(next, vertex), direction];
    }
    return vertex;
  }

  const newVertices: ProfileVertex[] = [];
  const newEdges: ProfileEdge[] = [];
  const oldToNewVertex = new Int32Array(vertices.length).fill(-1);
  const take = (vertex: number) => {
    if (oldToNewVertex[vertex] < 0) oldToNewVertex[vertex] = appendVertex(newVertices, vertices[vertex]);
    return oldToNewVertex[vertex];
  };
  for (const edge of edges) {
    if (used.has(edge)) continue;
    used.add(edge);
    appendEdge(newEdges, take(findEnd(edge, edge.b)), take(findEnd(edge, edge.a)), edge._groupID)._selected =
      edge._selected;
  }
  profile.setVertices(newVertices);
  profile.setEdges(newEdges);
}
