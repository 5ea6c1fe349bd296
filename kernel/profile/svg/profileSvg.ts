import type { Box3 } from 'three';
import { roundToHundredths } from '../../base/numbers';
import type { ProfileGeometry } from '../../geometry/contracts';
import { findEdgePath, walkEdgePath } from '../edgePaths';

const MARGIN = 5;

/** The tag that opens a drawing of the profiles in that box, which counts in millimetres. */
export function openSvg({ min, max }: Pick<Box3, 'min' | 'max'>): string {
  // Without a profile the box is empty.
  const [width, height] = [max.x - min.x, max.z - min.z].map((side) =>
    roundToHundredths(Math.max(0, side) + 2 * MARGIN),
  );
  const size = `width="${width}mm" height="${height}mm" viewBox="0 0 ${width} ${height}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size} fill="none">`;
}

/** The lines of a profile as SVG paths, seen from above. */
export function convertProfileToSvg(profile: ProfileGeometry, box: Pick<Box3, 'min'>): string {
  const visited = new Set<number>();
  const elements: string[] = [];
  for (const edge of profile.getEdges().keys()) {
    if (visited.has(edge)) continue;
    const edgePath = findEdgePath(profile, edge);
    for (const id of edgePath) visited.add(id);
    const points = walkEdgePath(profile, edgePath).map((vertex) => {
      const { x, z } = profile.getVertices()[vertex];
      return `${roundToHundredths(x) - box.min.x + MARGIN} ${roundToHundredths(z) - box.min.z + MARGIN} `;
    });
    // A closed chain has as many vertices as edges; without the command its last line would be lost.
    const closing = points.length === edgePath.length ? 'Z ' : '';
    elements.push(`<path d="M ${points.join('L ')}${closing}" stroke="black" />`);
  }
  return elements.join('');
}
