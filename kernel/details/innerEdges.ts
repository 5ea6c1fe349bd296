import type { Geometry } from '../geometry/contracts';

/** In the edge states of what is drawn. */
const [OUTER, INNER] = [1, 2];

/**
 * Draws the edges within polygons like all others, since they can be edited as well. Answers what makes them inner edges
 * again.
 */
export function drawInnerEdges(geometry: Geometry): () => void {
  const inner = geometry.getEdgeInnerFlags();
  const [edges, states] = [geometry.getEdges(), geometry.getEdgeStates()];
  const draw = (from: number, to: number) => {
    for (let edge = 0; edge < inner.length; edge++) {
      if (inner[edge] === 0) continue;
      for (const place of [edges[edge * 6 + 2], edges[edge * 6 + 3]]) {
        if (states[place] === from) states[place] = states[place + 3] = states[place + 6] = to;
      }
    }
    geometry.attributes['edgestates'].needsUpdate = true;
  };
  draw(INNER, OUTER);
  geometry.setEdgeInnerFlags(new Uint8Array(inner.length));
  return () => {
    geometry.setEdgeInnerFlags(inner);
    draw(OUTER, INNER);
  };
}
