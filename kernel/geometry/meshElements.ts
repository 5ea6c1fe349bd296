import { Vector3 } from 'three';
import type { Geometry, ProfileGeometry, SceneObject } from './contracts';
import { cornerCountOf, IN_EDGE, NO_ID, NUMBERS_PER_EDGE, NUMBERS_PER_FACE } from './layout';

/** A copy of where a vertex of a solid or a sketch lies, in the coordinates of its object. */
export function readVertex(geometry: Geometry | ProfileGeometry, vertex: number, out = new Vector3()): Vector3 {
  if (geometry.isMesh()) return out.fromArray(geometry.getVertices(), vertex * 3);
  return out.copy(geometry.getVertices()[vertex]);
}

export const placeInScene = ({ geometry, matrix }: SceneObject, vertex: number, out?: Vector3): Vector3 =>
  readVertex(geometry, vertex, out).applyMatrix4(matrix);

/** The vertices of a face; a view, not a copy. */
export function cornersOfFace(geometry: Geometry, face: number): Int32Array {
  const faces = geometry.getFaces();
  return faces.subarray(face * NUMBERS_PER_FACE, face * NUMBERS_PER_FACE + cornerCountOf(faces, face));
}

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
