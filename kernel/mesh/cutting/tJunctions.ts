import { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { PairTable } from '../../base/pairTable';
import { cancelOnly, type LongOperation, runInSlices } from '../../base/slices';
import { publish } from '../../base/utilities';
import { PointTable } from '../../base/weld';
import type { Geometry, Ids } from '../../geometry/contracts';
import { cutFacesAtSides, type SidePoints } from './faceCutting';

const SLICE = 2500;
const DIRECTIONS_PER_UNIT = 100_000;
const NONE: readonly number[] = [];

interface RepairStatistics {
  removedFaces: number;
  modifiedFaces: number;
  nonManifold: number;
}

const from = new Vector3();
const to = new Vector3();
const direction = new Vector3();

/** An edge with vertices that lie on it, in their order from its origin. */
interface LongEdge {
  origin: number;
  lying: number[];
}

/** Finds the edges on which vertices of their neighbours lie. */
class LongEdges implements SidePoints {
  readonly #pairs = new PairTable();
  readonly #edges: LongEdge[] = [];
  readonly #directions = new PointTable();
  readonly #geometry: Geometry;

  constructor(geometry: Geometry) {
    this.#geometry = geometry;
  }

  /** False when it was cancelled. */
  async find(operation: LongOperation): Promise<boolean> {
    const findAt = (first: number, end: number) => {
      for (let vertex = first; vertex < end; vertex++) this.#findAt(vertex);
    };
    const collect = (first: number, end: number) => {
      for (let edge = first; edge < end; edge++) this.#collect(edge);
    };
    if (!(await runInSlices(this.#geometry.getVertexAmount(), SLICE, findAt, operation))) return false;
    return runInSlices(this.#edges.length, SLICE, collect, operation);
  }

  between(a: number, b: number): readonly number[] {
    const edge = this.#edges[this.#pairs.find(a, b)];
    if (!edge) return NONE;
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

/**
 * Closes the gaps where a vertex lies on a neighbour's side: that face is cut so that it uses the vertex too. Answers
 * what became of the tracked faces. The rings of the vertices must be current. A cancelled run changes nothing.
 */
export async function fixNonManifoldFaces(
  geometry: Geometry,
  trackedFaces: Ids,
  statistics?: RepairStatistics | null,
  operation?: LongOperation | null,
): Promise<number[]> {
  operation?.updateFiniteProgress?.(0, 3);
  const longEdges = new LongEdges(geometry);
  if (!(await longEdges.find(cancelOnly(operation)))) return Array.from(trackedFaces);
  operation?.updateFiniteProgress?.(2, 3);
  const { cutFaces, tracked } = await cutFacesAtSides(geometry, longEdges, trackedFaces, cancelOnly(operation));
  if (statistics) statistics.nonManifold += cutFaces;
  operation?.updateFiniteProgress?.(3, 3);
  return tracked;
}

const functions = { fixNonManifoldFaces };

declare module '../../base/utilities' {
  interface FaceUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.FaceUtils, functions);
