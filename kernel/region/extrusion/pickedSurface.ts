import { Vector3 } from 'three';
import { PairTable } from '../../base/pairTable';
import { countUp } from '../../base/sorting';
import type { Geometry, Ids } from '../../geometry/contracts';
import { cornerCountOf, NO_ID } from '../../geometry/layout';
import { polygonOfFace } from '../elements';

/** Which options make a difference for some faces. */
export interface OfferedOptions {
  vertexNormals: boolean;
  sideExtrusion: boolean;
  individual: boolean;
  joined: boolean;
  duplicated: boolean;
}

/** Faces that move as one. Each fan, the corners of a group around a vertex, gets a vertex of its own. */
export interface Grouping {
  /** Per picked face the first one of its group. */
  groupOf: Uint32Array;
  /** Per corner the first one of its fan. */
  fanOf: Uint32Array;
  /** The corners whose side leads along the border of their group. */
  border: number[];
}

const SAME_DIRECTION = 1 - 1e-6;
/** A normal that differs less from those before it belongs to a curved surface, not to a crease. */
export const CREASE = 0.3;
const LEAST_SMOOTH = Math.sqrt(1 - CREASE ** 2);
const CANCELLED_OUT = 1e-6;

const [a, b, c, d] = [new Vector3(), new Vector3(), new Vector3(), new Vector3()];

/** As long as twice the area. */
export function measureNormal(geometry: Geometry, face: number, out: Vector3): Vector3 {
  const [vertices, faces] = [geometry.getVertices(), geometry.getFaces()];
  a.fromArray(vertices, faces[face * 4] * 3);
  b.fromArray(vertices, faces[face * 4 + 1] * 3);
  c.fromArray(vertices, faces[face * 4 + 2] * 3);
  d.fromArray(vertices, faces[face * 4 + cornerCountOf(faces, face) - 1] * 3);
  return out.crossVectors(c.sub(a), d.sub(b));
}

function findRoot(parents: Uint32Array, start: number): number {
  let at = start;
  while (parents[at] !== at) {
    parents[at] = parents[parents[at]];
    at = parents[at];
  }
  return at;
}

function unite(parents: Uint32Array, one: number, other: number): void {
  const [first, second] = [findRoot(parents, one), findRoot(parents, other)];
  parents[Math.max(first, second)] = Math.min(first, second);
}

/**
 * How picked faces hang together. They are named by their places in the list; a corner is four times such a place plus
 * its place in the face, and stands for the side that leads from it to the next as well.
 */
export class PickedSurface {
  readonly corners: number[] = [];
  readonly normals: Vector3[] = [];
  /** The mean direction; none where the faces cancel out. */
  readonly commonNormal = new Vector3();
  /** The side of another picked face that runs the other way; none where more than two faces meet. */
  readonly twinOf: Int32Array;
  readonly #edges: PairTable;
  readonly #faceCounts: Uint8Array;
  readonly #faces: Int32Array;

  constructor(
    readonly source: Geometry,
    readonly faceIds: Ids,
  ) {
    this.#faces = source.getFaces();
    this.#edges = new PairTable(faceIds.length * 2);
    this.twinOf = new Int32Array(faceIds.length * 4).fill(NO_ID);
    this.#faceCounts = new Uint8Array(faceIds.length * 4);
    this.#readFaces();
    this.#countFacesOfEdges();
    this.#pairSides();
  }

  faceOf = (corner: number): number => this.faceIds[corner >> 2];
  vertexOf = (corner: number): number => this.#faces[this.faceOf(corner) * 4 + (corner & 3)];
  next = (corner: number): number => (corner & ~3) + (((corner & 3) + 1) % this.countCorners(corner >> 2));
  countCorners = (place: number): number => cornerCountOf(this.#faces, this.faceIds[place]);
  isOpen = (corner: number): boolean => this.#faceCounts[this.#edgeOf(corner)] === 1;
  pointOf = (corner: number): Vector3 => new Vector3().fromArray(this.source.getVertices(), this.vertexOf(corner) * 3);

  /** A face without area goes with any neighbour. */
  areLevel = (one: number, other: number): boolean => {
    const [first, second] = [this.normals[one], this.normals[other]];
    return first.dot(second) >= SAME_DIRECTION * first.lengthSq() * second.lengthSq();
  };

  areSmooth = (one: number, other: number): boolean => {
    const [first, second] = [this.normals[one], this.normals[other]];
    return first.dot(second) >= LEAST_SMOOTH * first.lengthSq() * second.lengthSq();
  };

  areOnePolygon = (one: number, other: number): boolean =>
    polygonOfFace(this.source, this.faceIds[one]) === polygonOfFace(this.source, this.faceIds[other]);

  isFlat = (): boolean =>
    this.normals.every((normal) => normal.lengthSq() === 0 || normal.dot(this.commonNormal) > SAME_DIRECTION);

  group(belongTogether: (one: number, other: number) => boolean): Grouping {
    const [groups, fans] = [countUp(this.faceIds.length), countUp(this.twinOf.length)];
    for (const corner of this.corners) {
      const twin = this.twinOf[corner];
      if (twin !== NO_ID && belongTogether(corner >> 2, twin >> 2)) unite(groups, corner >> 2, twin >> 2);
    }
    const groupOf = groups.map((_, place) => findRoot(groups, place));
    const border: number[] = [];
    for (const corner of this.corners) {
      const twin = this.twinOf[corner];
      if (twin !== NO_ID && groupOf[corner >> 2] === groupOf[twin >> 2]) unite(fans, corner, this.next(twin));
      else border.push(corner);
    }
    return { groupOf, fanOf: fans.map((_, corner) => findRoot(fans, corner)), border };
  }

  findOfferedOptions(byPolygons: boolean): OfferedOptions {
    const hasNeighbours = (differ: (one: number, other: number) => boolean) =>
      this.corners.some((corner) => this.twinOf[corner] !== NO_ID && differ(corner >> 2, this.twinOf[corner] >> 2));
    const hasSeveralDirections = !this.isFlat();
    return {
      vertexNormals: hasSeveralDirections,
      individual: hasSeveralDirections,
      joined: hasNeighbours((one, other) => !this.areLevel(one, other)),
      duplicated: hasNeighbours((one, other) => !byPolygons || !this.areOnePolygon(one, other)),
      sideExtrusion: this.corners.some((corner) => this.twinOf[corner] === NO_ID),
    };
  }

  #edgeOf = (corner: number): number => this.#edges.add(this.vertexOf(corner), this.vertexOf(this.next(corner)));

  #readFaces(): void {
    let area = 0;
    for (let place = 0; place < this.faceIds.length; place++) {
      const normal = measureNormal(this.source, this.faceIds[place], new Vector3());
      area += normal.length();
      this.commonNormal.add(normal);
      this.normals.push(normal.normalize());
      for (let corner = place * 4; corner < place * 4 + this.countCorners(place); corner++) {
        this.corners.push(corner);
        this.#edgeOf(corner);
      }
    }
    if (this.commonNormal.length() <= area * CANCELLED_OUT) this.commonNormal.set(0, 0, 0);
    this.commonNormal.normalize();
  }

  #countFacesOfEdges(): void {
    const faces = this.#faces;
    for (let face = 0; face < this.source.getFaceAmount(); face++) {
      const count = cornerCountOf(faces, face);
      for (let at = 0; at < count; at++) {
        const edge = this.#edges.find(faces[face * 4 + at], faces[face * 4 + ((at + 1) % count)]);
        if (edge !== NO_ID) this.#faceCounts[edge]++;
      }
    }
  }

  #pairSides(): void {
    const firstSides = new Int32Array(this.#edges.size).fill(NO_ID);
    for (const corner of this.corners) {
      const edge = this.#edgeOf(corner);
      const first = firstSides[edge];
      if (first === NO_ID) firstSides[edge] = corner;
      else if (this.#faceCounts[edge] === 2 && this.vertexOf(first) !== this.vertexOf(corner)) {
        this.twinOf[first] = corner;
        this.twinOf[corner] = first;
      }
    }
  }
}
