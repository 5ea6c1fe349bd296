import type { Geometry, Ids } from '../geometry/contracts';
import { IN_EDGE, NUMBERS_PER_EDGE } from '../geometry/layout';

/** Parts the faces into those that hang together without crossing a seam, in the order in which they are reached. */
export function growIslands(geometry: Geometry, faceIds: Ids, isSeam: (edge: number) => boolean): number[][] {
  const WAITING = 1;
  const states = new Uint8Array(geometry.getFaceAmount());
  for (let at = 0; at < faceIds.length; at++) states[faceIds[at]] = WAITING;
  const [ranges, faceEdges, edges] = [geometry.getFaceEdgeStartCount(), geometry.getFaceEdgeIds(), geometry.getEdges()];
  const islands: number[][] = [];
  for (let first = 0; first < faceIds.length; first++) {
    if (states[faceIds[first]] !== WAITING) continue;
    const island = [faceIds[first]];
    states[faceIds[first]] = 0;
    for (let at = 0; at < island.length; at++) {
      const start = ranges[island[at] * 2];
      for (let place = start; place < start + ranges[island[at] * 2 + 1]; place++) {
        const edge = faceEdges[place];
        if (isSeam(edge)) continue;
        for (const slot of [IN_EDGE.firstFace, IN_EDGE.secondFace]) {
          const face = edges[edge * NUMBERS_PER_EDGE + slot];
          if (face < 0 || states[face] !== WAITING) continue;
          states[face] = 0;
          island.push(face);
        }
      }
    }
    islands.push(island);
  }
  return islands;
}
