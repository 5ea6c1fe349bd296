import type { PlainPoint } from '../geometry/contracts';
import { ProfileEdge, ProfileVertex } from '../geometry/sketch/profileElements';
import { ProfileGeometry } from '../geometry/sketch/profileGeometry';

/** A wire of straight edges between the points; each pair names two points by their place. */
export function createWireGeometry(
  points: readonly PlainPoint[],
  pairs: readonly (readonly [number, number])[],
): ProfileGeometry {
  const geometry = new ProfileGeometry();
  for (const [id, { x, y, z }] of points.entries()) {
    const vertex = new ProfileVertex(x, y, z);
    vertex._ID = id;
    geometry.getVertices().push(vertex);
  }
  for (const [id, [a, b]] of pairs.entries()) {
    const edge = new ProfileEdge(a, b);
    edge._ID = id;
    geometry.getEdges().push(edge);
  }
  geometry.drawGeometry();
  geometry.computeVertexRings();
  return geometry;
}
