import type { Box3 } from 'three';
import type { ProfileGeometry } from '../geometry/contracts';
import { findEdgePath } from './edgePaths';

const MARGIN = 5;

const twoDecimals = (value: number) => Math.round(value * 100) / 100;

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
    current = edges[id].a === current ? edges[id].b : edges[id].a;
    if (current === start) break;
    vertices.push(current);
  }
  return vertices;
}

/** The lines of a profile as SVG paths, seen from above; single straight lines are left out. */
export function convertProfileToSvg(profile: ProfileGeometry, box: Pick<Box3, 'min'>): string {
  const visited = new Set<number>();
  const elements: string[] = [];
  for (const edge of profile.getEdges().keys()) {
    if (visited.has(edge)) continue;
    const edgePath = findEdgePath(profile, edge);
    for (const id of edgePath) visited.add(id);
    const points = walkEdgePath(profile, edgePath).map((vertex) => {
      const { x, z } = profile.getVertices()[vertex];
      return `${twoDecimals(x) - box.min.x + MARGIN} ${twoDecimals(z) - box.min.z + MARGIN} `;
    });
    // A closed chain has as many vertices as edges; without the command its last line would be lost.
    const closing = points.length === edgePath.length ? 'Z ' : '';
    if (points.length >= 3) elements.push(`<path d="M ${points.join('L ')}${closing}" stroke="black" />`);
  }
  return elements.join('');
}
