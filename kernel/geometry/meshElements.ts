import type { Geometry } from './contracts';
import { IN_EDGE, NO_ID, NUMBERS_PER_EDGE } from './layout';

/** The ids that a table of starts and counts lists for one owner; a view, not a copy. */
export function rangeOf(startCount: Uint32Array, ids: Uint32Array, owner: number): Uint32Array {
  return ids.subarray(startCount[owner * 2], startCount[owner * 2] + startCount[owner * 2 + 1]);
}

export const edgeIdsOfFace = (geometry: Geometry, face: number): Uint32Array =>
  rangeOf(geometry.getFaceEdgeStartCount(), geometry.getFaceEdgeIds(), face);

export const faceIdsOfPolygon = (geometry: Geometry, polygon: number): Uint32Array =>
  rangeOf(geometry.getPolygonFaceStartCount(), geometry.getPolygonFaceIds(), polygon);

export function endsOfEdge(geometry: Geometry, edge: number): [a: number, b: number] {
  const edges = geometry.getEdges();
  return [edges[edge * NUMBERS_PER_EDGE + IN_EDGE.vertexA], edges[edge * NUMBERS_PER_EDGE + IN_EDGE.vertexB]];
}

/** True for an edge that lacks a face on one side. */
export function isOpenEdge(geometry: Geometry, edge: number): boolean {
  const edges = geometry.getEdges();
  const at = edge * NUMBERS_PER_EDGE;
  return edges[at + IN_EDGE.firstFace] === NO_ID || edges[at + IN_EDGE.secondFace] === NO_ID;
}
