import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { PairTable } from '../base/pairTable';
import { type LongOperation, runInSlices } from '../base/slices';
import { publish } from '../base/utilities';
import { PointTable } from '../base/weld';
import type { Geometry, Ids } from '../geometry/contracts';
import { constrainedDelaunayTriangulation } from '../profile/triangulate';
import { IntersectionPlane } from './intersectionPlane';
import { checkIfQuadIsConvex, findQuad } from './quads';
import { calculateBufferNormal } from './triangleNormals';

const SLICE = 2500;
const DIRECTIONS_PER_UNIT = 100_000;

export interface RepairStatistics {
  removedFaces: number;
  modifiedFaces: number;
  nonManifold: number;
}

const plane = new IntersectionPlane(false);
const from = new Vector3();
const to = new Vector3();
const direction = new Vector3();

/** An edge with vertices that lie on it, in their order from its origin. */
interface LongEdge {
  origin: number;
  lying: number[];
}

/** Finds the edges on which vertices of their neighbours lie. */
class LongEdges {
  readonly #pairs = new PairTable();
  readonly #edges: LongEdge[] = [];
  readonly #directions = new PointTable();
  readonly #geometry: Geometry;

  constructor(geometry: Geometry) {
    this.#geometry = geometry;
  }

  async find(): Promise<void> {
    await runInSlices(this.#geometry.getVertexAmount(), SLICE, (first, end) => {
      for (let vertex = first; vertex < end; vertex++) this.#findAt(vertex);
    });
    await runInSlices(this.#edges.length, SLICE, (first, end) => {
      for (let edge = first; edge < end; edge++) this.#collect(edge);
    });
  }

  /** The vertices on the way from a to b. */
  between(a: number, b: number): number[] {
    const edge = this.#edges[this.#pairs.find(a, b)];
    if (!edge) return [];
    return edge.origin === a ? edge.lying : [...edge.lying].reverse();
  }

  /** Two edges that leave a vertex the same way lie on one another: the longer one is long. */
  #findAt(vertex: number): void {
    const latest = new Map<number, number>();
    for (const neighbor of this.#neighbors(vertex)) {
      const way = this.#directionOf(vertex, neighbor);
      const other = latest.get(way);
      if (other !== undefined) {
        const far = this.#distance(vertex, other) < this.#distance(vertex, neighbor) ? neighbor : other;
        this.#edges[this.#pairs.add(vertex, far)] = { origin: vertex, lying: [] };
      }
      latest.set(way, neighbor);
    }
  }

  #collect(edge: number): void {
    const { origin, lying } = this.#edges[edge];
    const end = this.#pairs.low(edge) === origin ? this.#pairs.high(edge) : this.#pairs.low(edge);
    const length = this.#distance(origin, end);
    const way = this.#directionOf(origin, end);
    const isNext = (vertex: number, current: number) =>
      vertex !== end && this.#distance(origin, vertex) <= length && this.#directionOf(current, vertex) === way;
    for (let current: number | undefined = origin; current !== undefined; ) {
      const at: number = current;
      current = this.#neighbors(at).find((vertex) => isNext(vertex, at));
      if (current !== undefined) lying.push(current);
    }
  }

  #neighbors(vertex: number): number[] {
    const { _vrvStartCount: ranges, _vertRingVert: ring } = this.#geometry._vertexData;
    if (Array.isArray(ring)) return ring[vertex];
    return Array.from(ring.subarray(ranges[vertex * 2], ranges[vertex * 2] + ranges[vertex * 2 + 1]));
  }

  #distance(a: number, b: number): number {
    const vertices = this.#geometry.getVertices();
    return from.fromArray(vertices, a * 3).distanceTo(to.fromArray(vertices, b * 3));
  }

  /** A number for the direction; vertices at one place have one that no edge has. */
  #directionOf(a: number, b: number): number {
    const vertices = this.#geometry.getVertices();
    direction.subVectors(to.fromArray(vertices, b * 3), from.fromArray(vertices, a * 3)).normalize();
    const round = (part: number) => Math.round(part * DIRECTIONS_PER_UNIT);
    if (direction.lengthSq() === 0) return -1 - b;
    return this.#directions.add(round(direction.x), round(direction.y), round(direction.z));
  }
}

/** A corner of an outline: its vertex, and its place on the outline of the old face. */
interface OutlineCorner {
  vertex: number;
  uv: [u: number, v: number];
}

/** Writes the faces anew; those with vertices on their sides are cut into pieces. */
class RepairedFaces {
  readonly faces: number[] = [];
  readonly uvs: number[] = [];
  readonly slots: number[] = [];
  readonly polygonsAndGroups: number[] = [];
  readonly tracked: number[] = [];
  repaired = 0;
  readonly #geometry: Geometry;
  readonly #longEdges: LongEdges;
  readonly #isTracked: Uint8Array;

  constructor(geometry: Geometry, longEdges: LongEdges, trackedFaces: Ids) {
    this.#geometry = geometry;
    this.#longEdges = longEdges;
    this.#isTracked = new Uint8Array(geometry.getFaceAmount());
    for (let index = 0; index < trackedFaces.length; index++) this.#isTracked[trackedFaces[index]] = 1;
  }

  add(face: number): void {
    const corners = this.#corners(face);
    const outline = corners.flatMap((corner, place) => this.#walkSide(corner, corners[(place + 1) % corners.length]));
    const pieces = outline.length > corners.length ? this.#cut(corners, outline) : [];
    if (pieces.length === 0) {
      this.#write(face, corners);
      return;
    }
    this.repaired++;
    for (const piece of pieces) this.#write(face, piece);
  }

  #corners(face: number): OutlineCorner[] {
    const uvs = this.#geometry.getFaceUVs();
    const vertices = Array.from(this.#geometry.getFaces().subarray(face * 4, face * 4 + 4)).filter((id) => id >= 0);
    return vertices.map((vertex, corner) => {
      const at = face * 8 + corner * 2;
      return { vertex, uv: uvs ? [uvs[at], uvs[at + 1]] : [0, 0] };
    });
  }

  /** A corner and the vertices that lie on the side to the next. */
  #walkSide(corner: OutlineCorner, next: OutlineCorner): OutlineCorner[] {
    const start = this.#positionOf(corner.vertex);
    const length = start.distanceTo(this.#positionOf(next.vertex)) || 1;
    const lying = this.#longEdges.between(corner.vertex, next.vertex).map((vertex): OutlineCorner => {
      const share = start.distanceTo(this.#positionOf(vertex)) / length;
      const [u, v] = corner.uv;
      return { vertex, uv: [u + (next.uv[0] - u) * share, v + (next.uv[1] - v) * share] };
    });
    return [corner, ...lying];
  }

  #positionOf(vertex: number): Vector3 {
    return new Vector3().fromArray(this.#geometry.getVertices(), vertex * 3);
  }

  /** The triangulator's pieces run the other way round than the faces: the plane's axes are left-handed. */
  #cut(corners: OutlineCorner[], outline: OutlineCorner[]): OutlineCorner[][] {
    const [a, b, c] = corners.map(({ vertex }) => this.#positionOf(vertex));
    const normal = calculateBufferNormal(a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z);
    plane.setFromPointAndNormal(a, direction.fromArray(normal));
    const positions = outline.map(({ vertex }) => this.#positionOf(vertex));
    const points = positions.map((position): [number, number] => {
      const { x, y } = plane.projectPoint(position.clone());
      return [x, y];
    });
    const edges = points.map((_, index): [number, number] => [index, (index + 1) % points.length]);
    const triangles = constrainedDelaunayTriangulation(points, edges);
    if (triangles.length === 2) {
      const [q0, q1, q2, q3] = findQuad(...triangles[0], ...triangles[1]);
      if (checkIfQuadIsConvex(positions[q3], positions[q2], positions[q1], positions[q0])) {
        return [[q3, q2, q1, q0].map((place) => outline[place])];
      }
    }
    return triangles.map(([a, b, c]) => [outline[c], outline[b], outline[a]]);
  }

  #write(face: number, corners: OutlineCorner[]): void {
    if (this.#isTracked[face] === 1) this.tracked.push(this.faces.length / 4);
    const polygonsAndGroups = this.#geometry.getFacePolygonsAndGroups();
    for (let corner = 0; corner < 4; corner++) {
      this.faces.push(corners[corner]?.vertex ?? -1);
      this.uvs.push(...(corners[corner]?.uv ?? [0, 0]));
    }
    this.slots.push(this.#geometry.getFaceTextures()?.[face] ?? 0);
    this.polygonsAndGroups.push(polygonsAndGroups[face * 2], polygonsAndGroups[face * 2 + 1]);
  }
}

/**
 * Closes the gaps where a vertex lies on a neighbour's side: that face is cut so that it uses the vertex too. Answers
 * what became of the tracked faces. The rings of the vertices must be current.
 */
export async function fixNonManifoldFaces(
  geometry: Geometry,
  trackedFaces: Ids,
  statistics?: RepairStatistics | null,
  operation?: LongOperation | null,
): Promise<number[]> {
  operation?.updateFiniteProgress?.(0, 3);
  const longEdges = new LongEdges(geometry);
  await longEdges.find();
  operation?.updateFiniteProgress?.(2, 3);
  const result = new RepairedFaces(geometry, longEdges, trackedFaces);
  await runInSlices(geometry.getFaceAmount(), SLICE, (first, end) => {
    for (let face = first; face < end; face++) result.add(face);
  });
  geometry.setFaces(Int32Array.from(result.faces));
  geometry._hasOnlyTriangles = result.faces.every((id, at) => at % 4 !== 3 || id < 0);
  if (geometry.areFaceUVsUsed()) geometry.setFaceUVs(Float32Array.from(result.uvs));
  if (geometry.areFaceTexturesUsed()) geometry.setFaceTextures(Uint8Array.from(result.slots));
  geometry.setFacePolygonsAndGroups(Uint32Array.from(result.polygonsAndGroups));
  if (statistics) statistics.nonManifold += result.repaired;
  operation?.updateFiniteProgress?.(3, 3);
  return result.tracked;
}

const functions = { fixNonManifoldFaces };

declare module '../base/utilities' {
  interface FaceUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.FaceUtils, functions);
