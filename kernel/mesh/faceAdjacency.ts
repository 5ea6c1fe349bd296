import { Vector3 } from 'three';
import { GEOM_TOLERANCE } from '../base/constants';
import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import type { FaceMap, Geometry, Ids } from '../geometry/contracts';
import { polygonsAndGroupsOf } from '../geometry/layout';
import { writeFaceNormal } from '../geometry/passes/normals';

const DEFAULT_TOLERANCE = 1e-6;
/** Turns degrees into the margin below 1 that the dot product of two normals may have. */
const MARGIN_PER_DEGREE = 0.0175;

const byId = (one: number, other: number) => one - other;

/** A byte per face, kept from one search to the next: whoever rebuilds polygons searches once for each. */
class FaceMarks {
  #marks = new Uint8Array(0);

  /** All zero; whoever sets some clears them again. */
  of(geometry: Geometry): Uint8Array {
    const amount = geometry.getFaceAmount();
    if (this.#marks.length < amount) this.#marks = new Uint8Array(amount);
    return this.#marks;
  }
}

const sharedMarks = new FaceMarks();
const visitedMarks = new FaceMarks();

/** Finds the faces that share an edge, or two corners, with a face. */
class Neighbors {
  readonly #geometry: Geometry;
  /** How many corners a face shares with the one that is asked about. */
  readonly #shared: Uint8Array;
  readonly #met: number[] = [];

  constructor(geometry: Geometry) {
    this.#geometry = geometry;
    this.#shared = sharedMarks.of(geometry);
  }

  /** In rising order, without the face itself. */
  of(face: number): number[] {
    const faces = this.#geometry.getFaces();
    const ranges = this.#geometry.getVertexFaceStartCount();
    const ring = this.#geometry.getVertexFaceIds();
    for (let corner = face * 4; corner < face * 4 + 4; corner++) {
      const vertex = faces[corner];
      if (vertex < 0) continue;
      for (let at = ranges[vertex * 2]; at < ranges[vertex * 2] + ranges[vertex * 2 + 1]; at++) {
        if (this.#shared[ring[at]]++ === 0) this.#met.push(ring[at]);
      }
    }
    const neighbors = this.#met.filter((other) => other !== face && this.#shared[other] > 1).sort(byId);
    for (const other of this.#met) this.#shared[other] = 0;
    this.#met.length = 0;
    return neighbors;
  }
}

/** What a flood may take: faces of the start face's part that the caller's maps let through. */
function makeFilter(geometry: Geometry, start: number, excluded?: FaceMap | null, allowed?: FaceMap | null) {
  const polygonsAndGroups = polygonsAndGroupsOf(geometry);
  const group = polygonsAndGroups[start * 2 + 1];
  return (face: number) =>
    !excluded?.[face] && (!allowed || Boolean(allowed[face])) && polygonsAndGroups[face * 2 + 1] === group;
}

function dotNormals(normals: ArrayLike<number>, one: number, other: number): number {
  const [a, b] = [one * 3, other * 3];
  return normals[a] * normals[b] + normals[a + 1] * normals[b + 1] + normals[a + 2] * normals[b + 2];
}

const scratchNormal = new Float64Array(3);

/** A face that was pressed into an upright line. It looks up for want of a normal, and belongs to no side that does. */
function isUprightLine(geometry: Geometry, face: number): boolean {
  if (geometry.getFaceNormals()[face * 3 + 1] !== 1) return false;
  const [vertices, faces] = [geometry.getVertices(), geometry.getFaces()];
  if (writeFaceNormal(vertices, faces, face, scratchNormal, 0)) return false;
  const corners = faces.subarray(face * 4, face * 4 + 4).filter((vertex) => vertex >= 0);
  const heights = Array.from(corners, (vertex) => vertices[vertex * 3 + 1]);
  return Math.max(...heights) - Math.min(...heights) > GEOM_TOLERANCE;
}

function lookAlike(geometry: Geometry, one: number, other: number, threshold: number): boolean {
  const isParallel = dotNormals(geometry.getFaceNormals(), one, other) > threshold;
  return isParallel && isUprightLine(geometry, one) === isUprightLine(geometry, other);
}

/** Every face that touches one of the given faces, these included, in rising order. */
export function getNeighborFaces(geometry: Geometry, faceIds: Ids): number[] {
  const faces = geometry.getFaces();
  const vertices: number[] = [];
  for (let index = 0; index < faceIds.length; index++) {
    for (let corner = faceIds[index] * 4; corner < faceIds[index] * 4 + 4; corner++) {
      if (faces[corner] >= 0) vertices.push(faces[corner]);
    }
  }
  return geometry.facesFromVertices(vertices).sort(byId);
}

/**
 * The region around a face that bends by less than the angle, in degrees, from each face to the next: gentle curves
 * belong to it whole.
 */
export function findAdjacentFacesBasedOnAngle(
  geometry: Geometry,
  start: number,
  angle: number,
  excluded?: FaceMap | null,
  allowed?: FaceMap | null,
): number[] {
  const threshold = 1 - (angle > 0 ? angle : 0.000001) * MARGIN_PER_DEGREE;
  const neighbors = new Neighbors(geometry);
  const mayTake = makeFilter(geometry, start, excluded, allowed);
  const accepted = visitedMarks.of(geometry);
  const region: number[] = [];
  let frontier: [parent: number, candidates: number[]][] = [[start, [start]]];
  while (frontier.length > 0) {
    const next: typeof frontier = [];
    for (const [parent, candidates] of frontier.sort(([one], [other]) => one - other)) {
      for (const face of candidates) {
        if (accepted[face] === 1 || !mayTake(face)) continue;
        if (face !== start && !lookAlike(geometry, parent, face, threshold)) continue;
        accepted[face] = 1;
        region.push(face);
        next.push([face, neighbors.of(face).filter((other) => accepted[other] === 0)]);
      }
    }
    frontier = next;
  }
  for (const face of region) accepted[face] = 0;
  return region;
}

/** The region around a face whose faces all look the way it does; with `acceptAll` all of its connected part. */
export function findAdjacentFaces(
  geometry: Geometry,
  start: number,
  tolerance = DEFAULT_TOLERANCE,
  excluded?: FaceMap | null,
  allowed?: FaceMap | null,
  acceptAll = false,
  outNormal?: Vector3,
): number[] {
  const threshold = 1 - (tolerance || DEFAULT_TOLERANCE);
  const normals = geometry.getFaceNormals();
  const neighbors = new Neighbors(geometry);
  const mayTake = makeFilter(geometry, start, excluded, allowed);
  const visited = visitedMarks.of(geometry);
  const region: number[] = [];
  const queue = [start];
  const sum = new Vector3();
  for (let at = 0; at < queue.length; at++) {
    const face = queue[at];
    if (visited[face] === 1 || !mayTake(face)) continue;
    visited[face] = 1;
    if (face !== start && !acceptAll && !lookAlike(geometry, start, face, threshold)) continue;
    region.push(face);
    sum.x += normals[face * 3];
    sum.y += normals[face * 3 + 1];
    sum.z += normals[face * 3 + 2];
    for (const other of neighbors.of(face)) if (visited[other] === 0) queue.push(other);
  }
  for (const face of queue) visited[face] = 0;
  outNormal?.copy(sum).normalize();
  return region;
}

const functions = { getNeighborFaces, findAdjacentFacesBasedOnAngle, findAdjacentFaces };

declare module '../base/utilities' {
  interface FaceUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.FaceUtils, functions);
