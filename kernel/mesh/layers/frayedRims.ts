import { Vector3 } from 'three';
import type { Geometry } from '../../geometry/contracts';
import { neighboursOf } from './vertexNeighbours';

/** In thicknesses: so far may the small faces of a frayed rim stand out or back. */
const UNEVEN = 0.05;
/** Of a vertex's bend: two neighbours on its rim have more, and those of a tip less. */
const RIM_BEND = 0.25;
/** Of a distance: rounding errors stay below. */
export const MISS = 1e-3;

const origin = new Vector3();
const corner = new Vector3();
const normal = new Vector3();
const sum = new Vector3();

/** The rims of a mesh that a grid has broken into small faces, each of which looks elsewhere. */
export class FrayedRims {
  readonly #source: Geometry;
  readonly #thickness: number;
  readonly #vertices: Float64Array;
  readonly #normals: Float64Array;
  readonly #ranges: Uint32Array;
  readonly #faceIds: Uint32Array;

  constructor(source: Geometry, thickness: number) {
    this.#source = source;
    this.#thickness = thickness;
    this.#vertices = source.getVertices();
    this.#normals = source.getFaceNormals();
    this.#ranges = source.getVertexFaceStartCount();
    this.#faceIds = source.getVertexFaceIds();
  }

  /** Whether the vertex, which would go that way, lies on one. Between large faces the first question settles it. */
  has(vertex: number, way: Vector3): boolean {
    origin.fromArray(this.#vertices, vertex * 3);
    for (const neighbour of neighboursOf(this.#source, vertex))
      if (corner.fromArray(this.#vertices, neighbour * 3).distanceTo(origin) >= this.#thickness) return false;
    if (!this.#runsOn(vertex)) return false;
    for (const neighbour of neighboursOf(this.#source, vertex))
      if (this.#hasFaceLeftBehind(neighbour, way)) return true;
    return false;
  }

  /** Whether two neighbours lie on the rim, too. */
  #runsOn(vertex: number): boolean {
    const bend = this.#measureBend(vertex) * RIM_BEND;
    let first = -1;
    for (const neighbour of neighboursOf(this.#source, vertex)) {
      if (neighbour === first || this.#measureBend(neighbour) <= bend) continue;
      if (first >= 0) return true;
      first = neighbour;
    }
    return false;
  }

  /** Whether the way leads further than the thickness from a face of the neighbour that hardly stands out or back. */
  #hasFaceLeftBehind(neighbour: number, way: Vector3): boolean {
    corner.fromArray(this.#vertices, neighbour * 3).sub(origin);
    const end = this.#endOf(neighbour);
    for (let at = this.#ranges[neighbour * 2]; at < end; at++) {
      normal.fromArray(this.#normals, this.#faceIds[at] * 3);
      const depth = normal.dot(corner);
      const distance = (this.#thickness + Math.max(0, depth)) * (1 + MISS);
      if (depth > -UNEVEN * this.#thickness && normal.dot(way) > distance) return true;
    }
    return false;
  }

  /** 0 where the faces around a vertex lie in a plane, and 1 at most. */
  #measureBend(vertex: number): number {
    const end = this.#endOf(vertex);
    sum.set(0, 0, 0);
    for (let at = this.#ranges[vertex * 2]; at < end; at++)
      sum.add(normal.fromArray(this.#normals, this.#faceIds[at] * 3));
    return 1 - sum.length() / this.#ranges[vertex * 2 + 1];
  }

  #endOf(vertex: number): number {
    return this.#ranges[vertex * 2] + this.#ranges[vertex * 2 + 1];
  }
}
