import type { ProfileGeometry } from '../geometry/contracts';
import { findNonManifoldEdgePaths } from './borders/meshBorders';
import { findBridges } from './fill/bridges';
import { renumber } from './profileBuilder';

/** The edges of a sketch that lie on outlines, and those on none. */
function sortEdges(sketch: ProfileGeometry): [onOutlines: number[], loose: number[]] {
  const edges = sketch.getEdges();
  const ends = edges.flatMap(({ a, b }) => [a, b]);
  const isLoose = findBridges(ends, sketch.getVertexAmount());
  const ids = [...edges.keys()];
  return [ids.filter((id) => !isLoose[id]), ids.filter((id) => isLoose[id])];
}

/**
 * A sketch of plain edges; where lines stick out of its outlines, the outlines and the lines apart, as a path would end
 * where they meet. Vertices keep their ids.
 */
export function partLooseLines(sketch: ProfileGeometry): ProfileGeometry[] {
  const edges = sketch.getEdges();
  const [onOutlines, loose] = sortEdges(sketch);
  const corners = new Set(onOutlines.flatMap((id) => [edges[id].a, edges[id].b]));
  if (!loose.some((id) => corners.has(edges[id].a) || corners.has(edges[id].b))) return [sketch];
  return [onOutlines, loose].map((ids) => {
    const part = sketch.topologyClone();
    const copies = part.getEdges();
    part.setEdges(renumber(ids.map((id) => copies[id])));
    part.computeVertexRings();
    return part;
  });
}

/** Whether lines run across an outline, so that no path goes round it. */
export function hasDividedOutlines(sketch: ProfileGeometry): boolean {
  const [onOutlines] = sortEdges(sketch);
  return onOutlines.length > 0 && findNonManifoldEdgePaths(sketch, onOutlines).some((path) => path[0] !== path.at(-1));
}
