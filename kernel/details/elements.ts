import type { Vector3 } from 'three';
import type { Geometry, Mesh, SceneObject } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { cornersOfFace, rangeOf } from '../geometry/meshElements';
import { findNearestEdge, findNearestVertex, listLines, onlyLine, verticesOfLine } from '../region/elements';
import type { DetailHit } from './contracts';
import { distanceBetween } from './offsets';

/** The object is only moved while its details are edited: lengths are the same in the scene and in its own space. */
export const toLocal = ({ matrixWorld }: SceneObject, point: Vector3): Vector3 =>
  point.clone().applyMatrix4(matrixWorld.clone().invert());

/** A place of the object as lessons store it. */
export const plainPlace = (object: SceneObject, point: Vector3) => {
  const { x, y, z } = toLocal(object, point);
  return { x, y, z };
};

/** The side of the hit face that is nearest to the hit; -1 beyond the limit. */
export const edgeOfHit = (
  mesh: Mesh,
  { edgeId, faceIndex = NO_ID, point }: DetailHit,
  limit = Number.POSITIVE_INFINITY,
): number => edgeId ?? findNearestEdge(mesh, faceIndex, point, limit);

/** The corner of the hit face, or the vertex of the hit line, that is nearest; -1 beyond the limit. */
export function vertexOfHit(object: SceneObject, hit: DetailHit, limit = Number.POSITIVE_INFINITY): number {
  const { geometry } = object;
  if (hit.vertexId !== undefined) return hit.vertexId;
  if (geometry.isMesh()) {
    return findNearestVertex(object, cornersOfFace(geometry, hit.faceIndex ?? NO_ID), hit.point, limit);
  }
  const { type, edgeId = NO_ID, splineId = NO_ID, arcId = NO_ID } = hit;
  if (type === undefined || type === 'buffer') return NO_ID;
  const [line] = listLines(geometry, onlyLine(type, { edge: edgeId, spline: splineId, arc: arcId }[type]));
  return line ? findNearestVertex(object, verticesOfLine(line), hit.point, limit) : NO_ID;
}

/** So near to a corner, the pointer means the corner: a tenth of the face's shortest side, at most 5 mm. */
export function computeVertexTolerance({ geometry }: Mesh, face: number): number {
  const corners = cornersOfFace(geometry, face);
  const sides = Array.from(corners, (corner, at) =>
    distanceBetween(geometry, corner, corners[(at + 1) % corners.length]),
  );
  return Math.min(Math.min(...sides) / 10, 5);
}

export const facesAround = (geometry: Geometry, vertex: number): Uint32Array =>
  rangeOf(geometry.getVertexFaceStartCount(), geometry.getVertexFaceIds(), vertex);
