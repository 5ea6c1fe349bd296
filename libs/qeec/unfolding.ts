import { healForeign } from '../../kernel/base/solids/healing';
import { nextCorner, previousCorner } from '../../kernel/base/solids/triangles';
import { PointTable } from '../../kernel/base/weld';

/** The share of the way into its own triangle that a parted vertex moves. */
const PARTING = 0.01;

/**
 * Collapsing edges folds thin places flat and pinches narrow ones. Takes the folds away and parts the pinches, so that
 * the surface is closed also for whoever knows its vertices by their places only.
 */
export function unfold(simplified: { positions: Float32Array; index: Uint32Array }) {
  const { positions, triangles } = healForeign(simplified.positions, simplified.index);
  const places = new PointTable(positions.length / 3);
  const isSeen = new Uint8Array(positions.length / 3);
  for (const [corner, vertex] of triangles.entries()) {
    if (isSeen[vertex]) continue;
    isSeen[vertex] = 1;
    const known = places.size;
    if (places.add(positions[vertex * 3], positions[vertex * 3 + 1], positions[vertex * 3 + 2]) === known) continue;
    for (let axis = 0; axis < 3; axis++) {
      const across =
        (positions[triangles[nextCorner(corner)] * 3 + axis] +
          positions[triangles[previousCorner(corner)] * 3 + axis]) /
        2;
      positions[vertex * 3 + axis] += (across - positions[vertex * 3 + axis]) * PARTING;
    }
  }
  return { positions: new Float32Array(positions), index: triangles };
}
