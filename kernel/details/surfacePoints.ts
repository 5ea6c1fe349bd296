import { Vector3 } from 'three';
import type { Geometry, Mesh } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { endsOfEdge, isOpenEdge } from '../geometry/meshElements';
import type { DetailHit } from './contracts';
import { edgesOfVertex } from './edgeWalks';
import { edgeOfHit, facesAround, toLocal, vertexOfHit } from './elements';
import { type FaceRewriter, facesBetween } from './faceRewriter';
import { isNearMiddle, LEAST_DISTANCE } from './offsets';

/** A vertex of a solid, or a place on one of its edges. */
export interface SurfacePoint {
  /** -1 for a place within the edge. */
  vertex: number;
  /** Near the vertex, one of the hit face's edges. */
  edge: number;
  /** In the object's own space. */
  place: Vector3;
  /** On a vertex or in the middle of the edge. */
  isExact: boolean;
}

/** In millimetres. */
const VERTEX_REACH = 2;

const start = new Vector3();
const end = new Vector3();

export const readVertex = (geometry: Geometry, vertex: number): Vector3 =>
  new Vector3().fromArray(geometry.getVertices(), vertex * 3);

const pointAtVertex = (geometry: Geometry, vertex: number, edge: number): SurfacePoint => ({
  vertex,
  edge,
  place: readVertex(geometry, vertex),
  isExact: true,
});

/** The place on the edge that is nearest, drawn to the middle and to the ends. */
export function pointOnEdge(geometry: Geometry, edge: number, place: Vector3): SurfacePoint {
  const [a, b] = endsOfEdge(geometry, edge);
  start.fromArray(geometry.getVertices(), a * 3);
  end.fromArray(geometry.getVertices(), b * 3);
  const length = start.distanceTo(end);
  const along = end.clone().sub(start).normalize().dot(place.clone().sub(start));
  if (along < LEAST_DISTANCE) return pointAtVertex(geometry, a, edge);
  if (along > length - LEAST_DISTANCE) return pointAtVertex(geometry, b, edge);
  const isExact = isNearMiddle(along / length);
  return { vertex: NO_ID, edge, place: start.clone().lerp(end, isExact ? 0.5 : along / length), isExact };
}

/** The near corner of the hit face, else the place on its nearest edge. */
export function pointOfHit(mesh: Mesh, hit: DetailHit): SurfacePoint {
  const edge = edgeOfHit(mesh, hit);
  const vertex = vertexOfHit(mesh, hit, VERTEX_REACH);
  if (vertex !== NO_ID) return pointAtVertex(mesh.geometry, vertex, edge);
  return pointOnEdge(mesh.geometry, edge, toLocal(mesh, hit.point));
}

export function facesOfPoint(geometry: Geometry, { vertex, edge }: SurfacePoint): number[] {
  return vertex === NO_ID ? facesBetween(geometry, ...endsOfEdge(geometry, edge)) : [...facesAround(geometry, vertex)];
}

/** The vertex there; a new one becomes a corner of all faces at the edge. */
export function vertexAtPoint(
  rewriter: FaceRewriter,
  geometry: Geometry,
  { vertex, edge, place }: SurfacePoint,
): number {
  if (vertex !== NO_ID) return vertex;
  const [a, b] = endsOfEdge(geometry, edge);
  const added = rewriter.addVertex(place, a);
  rewriter.splitSide(a, b, added);
  return added;
}

export const openEdgesAt = (geometry: Geometry, vertex: number): number[] =>
  [...edgesOfVertex(geometry, vertex)].filter((edge) => isOpenEdge(geometry, edge));
