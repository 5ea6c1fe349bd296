import { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { PairTable } from '../../base/pairTable';
import { cancelOnly, type LongOperation, runInSlices } from '../../base/slices';
import { publish } from '../../base/utilities';
import type { Geometry, Ids } from '../../geometry/contracts';
import { cutFacesAtSides, type SidePoints } from './faceCutting';

const SLICE = 2500;
/** The difference between two directions of length 1 that are the same. */
const SAME_WAY = 1.5e-5;
/** In millimetres. */
const SAME_PLACE = 1e-6;
const NONE: readonly number[] = [];

interface RepairStatistics {
  removedFaces: number;
  modifiedFaces: number;
  nonManifold: number;
}

const from = new Vector3();
const direction = new Vector3();
const ways: Vector3[] = [];

/** Finds the edges on which vertices of their neighbours lie. */
class LongEdges implements SidePoints {
  readonly #pairs = new PairTable();
  /** For each pair, from its lower id to the higher one. */
  readonly #lying: (readonly number[])[] = [];
  readonly #geometry: Geometry;

  constructor(geometry: Geometry) {
    this.#geometry = geometry;
  }

  /** False when it was cancelled. */
  find(operation: LongOperation): Promise<boolean> {
    const findAt = (first: number, end: number) => {
      for (let vertex = first; vertex < end; vertex++) this.#findAt(vertex);
    };
    return runInSlices(this.#geometry.getVertexAmount(), SLICE, findAt, operation);
  }

  between(a: number, b: number): readonly number[] {
    const lying = this.#lying[this.#pairs.find(a, b)] ?? NONE;
    return a < b ? lying : lying.toReversed();
  }

  /** Two edges that leave a vertex the same way lie on one another. */
  #findAt(vertex: number): void {
    const neighbors = this.#neighbors(vertex);
    for (const [at, neighbor] of neighbors.entries()) {
      ways[at] ??= new Vector3();
      this.#writeWay(vertex, neighbor, ways[at]);
      for (let other = 0; other < at; other++) {
        const isKnown = () => [neighbor, neighbors[other]].some((end) => this.#pairs.find(vertex, end) >= 0);
        if (ways[at].distanceTo(ways[other]) < SAME_WAY && !isKnown()) this.#followLine(vertex, ways[at].clone());
      }
    }
  }

  /** Takes all edges of one line together: two of them may overlap without a common end. */
  #followLine(start: number, way: Vector3): void {
    const line = [start];
    const known = new Set(line);
    const edges: [from: number, to: number][] = [];
    const leadsOn = (a: number, b: number) => this.#writeWay(a, b, direction).distanceTo(way) < SAME_WAY;
    for (const vertex of line) {
      for (const neighbor of this.#neighbors(vertex)) {
        if (leadsOn(vertex, neighbor)) edges.push([vertex, neighbor]);
        else if (!leadsOn(neighbor, vertex)) continue;
        if (!known.has(neighbor)) line.push(neighbor);
        known.add(neighbor);
      }
    }
    const placeOf = (vertex: number) => from.fromArray(this.#geometry.getVertices(), vertex * 3).dot(way);
    const stops = line.map((vertex) => ({ vertex, place: placeOf(vertex) })).sort((a, b) => a.place - b.place);
    const rankOf = new Map(stops.map(({ vertex }, rank) => [vertex, rank]));
    for (const [a, b] of edges) {
      const [first, last] = [placeOf(a) + SAME_PLACE, placeOf(b) - SAME_PLACE];
      const lying = stops
        .slice(rankOf.get(a), rankOf.get(b))
        .filter(({ place }) => place > first && place < last)
        .map(({ vertex }) => vertex);
      if (lying.length > 0) this.#lying[this.#pairs.add(a, b)] = a < b ? lying : lying.reverse();
    }
  }

  #neighbors(vertex: number): number[] {
    const { _vrvStartCount: ranges, _vertRingVert: ring } = this.#geometry._vertexData;
    if (Array.isArray(ring)) return ring[vertex];
    return Array.from(ring.subarray(ranges[vertex * 2], ranges[vertex * 2] + ranges[vertex * 2 + 1]));
  }

  /** Of no length between vertices at one place. */
  #writeWay(a: number, b: number, out: Vector3): Vector3 {
    const vertices = this.#geometry.getVertices();
    return out
      .fromArray(vertices, b * 3)
      .sub(from.fromArray(vertices, a * 3))
      .normalize();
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
