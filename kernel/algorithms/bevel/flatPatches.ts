import { GrowingNumbers } from '../../base/growingNumbers';
import { PairTable } from '../../base/pairTable';
import { countUp, sortByKey } from '../../base/sorting';
import type { Geometry } from '../../geometry/contracts';
import { groupOfFace } from '../../region/elements';
import { closeSeams } from './closedSeams';

/** Normals whose dot product is above this belong to one plane. */
const FLAT = 1 - 1e-6;
/** Of the mesh's size: how far a face may lie from the plane of its patch. */
const PLANE_TOLERANCE = 1e-5;
/** Of the mesh's size: what is thinner only closes a seam, and its normal is a rounding error. */
const NO_AREA = 1e-7;
/** Sine of the angle below which a border runs straight on. */
const STRAIGHT = 1e-4;
/** Objects are kept to a millionth: so far beside its neighbour's line or plane a short side or a thin face may end. */
const ROUNDING = 3e-6;
/** Rounding tilts what is thinner so far that it can't tell where the other end of its plane lies. */
const BROAD = ROUNDING / PLANE_TOLERANCE;
/** Cosine of the angle by which rounding may tilt a face that still tells how its patch lies. */
const LEVEL = 1 - STRAIGHT ** 2 / 2;

const NONE = -1;

/**
 * A surface as flat patches. A side goes by four times its face plus the corner where it begins; the border of a patch
 * runs along the sides whose other face belongs to another patch, or that have none.
 */
export class FlatPatches {
  readonly faces: Int32Array;
  readonly vertices: Float64Array;
  readonly faceAmount: number;
  /** Per side, or -1 for the fourth of a triangle and for sides without a length. */
  readonly edges: Int32Array;
  /** Per side the one that runs back, or -1. */
  readonly twins: Int32Array;
  readonly edgeTable: PairTable;
  /** Per edge 1 when more than two faces meet there, or two that look to opposite sides. */
  readonly isTangled: Uint8Array;
  /** -1 for a closed seam. */
  readonly patchOfFace: Int32Array;
  /** x, y, z per patch; zeros where it has no area. */
  readonly normals: Float64Array;
  readonly patchAmount: number;
  readonly #faceNormals: Float64Array;
  /** Across the longest side; 0 for a face without area. */
  readonly #breadths: Float64Array;
  readonly #standIns: Uint32Array | undefined;

  constructor(geometry: Geometry) {
    this.vertices = geometry.getVertices();
    const { faces, standIns } = closeSeams(geometry, NO_AREA * sizeOf(this.vertices));
    this.faces = faces;
    this.#standIns = standIns;
    this.faceAmount = geometry.getFaceAmount();
    this.edges = new Int32Array(this.faces.length).fill(NONE);
    this.twins = new Int32Array(this.faces.length).fill(NONE);
    this.edgeTable = new PairTable(this.faces.length / 2);
    this.isTangled = this.#joinSides();
    this.#breadths = new Float64Array(this.faceAmount);
    this.#faceNormals = this.#measureNormals();
    this.patchOfFace = new Int32Array(this.faceAmount).fill(NONE);
    this.normals = this.#flood(geometry);
    this.patchAmount = this.normals.length / 3;
  }

  next(side: number): number {
    const last = (side & ~3) + (this.faces[side | 3] < 0 ? 2 : 3);
    return side === last ? side & ~3 : side + 1;
  }

  previous(side: number): number {
    if (side & 3) return side - 1;
    return side + (this.faces[side | 3] < 0 ? 2 : 3);
  }

  cornersOf = (face: number): number[] =>
    Array.from(this.faces.subarray(face * 4, face * 4 + 4)).filter((vertex) => vertex >= 0);

  /** The vertex that stands for this one, which may lie in a closed seam. */
  standInOf = (vertex: number): number => this.#standIns?.[vertex] ?? vertex;

  start = (side: number): number => this.faces[side];
  end = (side: number): number => this.faces[this.next(side)];
  patchOf = (side: number): number => this.patchOfFace[side >> 2];

  isBorder(side: number): boolean {
    const twin = this.twins[side];
    return twin < 0 || this.patchOf(twin) !== this.patchOf(side);
  }

  /** The border side that ends where this one begins. */
  borderBefore(side: number): number {
    let before = this.previous(side);
    while (!this.isBorder(before)) before = this.previous(this.twins[before]);
    return before;
  }

  borderAfter(side: number): number {
    let after = this.next(side);
    while (!this.isBorder(after)) after = this.next(this.twins[after]);
    return after;
  }

  runsStraightOn(before: number, after: number): boolean {
    const { vertices } = this;
    const [a, b, c] = [this.start(before) * 3, this.start(after) * 3, this.end(after) * 3];
    const [ux, uy, uz] = [
      vertices[b] - vertices[a],
      vertices[b + 1] - vertices[a + 1],
      vertices[b + 2] - vertices[a + 2],
    ];
    const [vx, vy, vz] = [
      vertices[c] - vertices[b],
      vertices[c + 1] - vertices[b + 1],
      vertices[c + 2] - vertices[b + 2],
    ];
    const turn = Math.hypot(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx);
    const [lengthBefore, lengthAfter] = [Math.hypot(ux, uy, uz), Math.hypot(vx, vy, vz)];
    const allowed = Math.max(STRAIGHT * lengthBefore * lengthAfter, ROUNDING * Math.max(lengthBefore, lengthAfter));
    return ux * vx + uy * vy + uz * vz > 0 && turn <= allowed;
  }

  /** The cosine of the angle between the normals of the two patches at a side that has both. */
  bendOf(side: number): number {
    const [a, b] = [this.patchOf(side) * 3, this.patchOf(this.twins[side]) * 3];
    return (
      this.normals[a] * this.normals[b] +
      this.normals[a + 1] * this.normals[b + 1] +
      this.normals[a + 2] * this.normals[b + 2]
    );
  }

  /** Also true beside a face without area, which bends nowhere. */
  isFlat(side: number): boolean {
    const isEmpty = (patch: number) => this.normals.subarray(patch * 3, patch * 3 + 3).every((value) => value === 0);
    const twin = this.twins[side];
    return twin >= 0 && (this.bendOf(side) > FLAT || isEmpty(this.patchOf(side)) || isEmpty(this.patchOf(twin)));
  }

  #joinSides(): Uint8Array {
    const firstSides = new Int32Array(this.faces.length).fill(NONE);
    const isTangled = new Uint8Array(this.faces.length);
    for (let side = 0; side < this.faces.length; side++) {
      if (this.faces[side] < 0 || this.faces[side] === this.end(side)) continue;
      const edge = this.edgeTable.add(this.faces[side], this.end(side));
      this.edges[side] = edge;
      const first = firstSides[edge];
      if (first < 0) {
        firstSides[edge] = side;
      } else if (this.twins[first] >= 0 || isTangled[edge] || this.faces[first] === this.faces[side]) {
        if (this.twins[first] >= 0) this.twins[this.twins[first]] = NONE;
        this.twins[first] = NONE;
        isTangled[edge] = 1;
      } else {
        this.twins[first] = side;
        this.twins[side] = first;
      }
    }
    return isTangled;
  }

  #measureNormals(): Float64Array {
    const { faces, vertices } = this;
    const normals = new Float64Array(this.faceAmount * 3);
    const thinnest = NO_AREA * sizeOf(vertices);
    for (let face = 0; face < this.faceAmount; face++) {
      const corners = faces[face * 4 + 3] < 0 ? 3 : 4;
      let longest = 0;
      for (let corner = 0; corner < corners; corner++) {
        const [a, b] = [faces[face * 4 + corner] * 3, faces[face * 4 + ((corner + 1) % corners)] * 3];
        normals[face * 3] += (vertices[a + 1] - vertices[b + 1]) * (vertices[a + 2] + vertices[b + 2]);
        normals[face * 3 + 1] += (vertices[a + 2] - vertices[b + 2]) * (vertices[a] + vertices[b]);
        normals[face * 3 + 2] += (vertices[a] - vertices[b]) * (vertices[a + 1] + vertices[b + 1]);
        longest = Math.max(longest, this.#lengthOf(face * 4 + corner));
      }
      const length = Math.hypot(normals[face * 3], normals[face * 3 + 1], normals[face * 3 + 2]);
      const hasArea = length > thinnest * longest;
      if (hasArea) this.#breadths[face] = length / longest;
      for (let axis = 0; axis < 3; axis++) normals[face * 3 + axis] = hasArea ? normals[face * 3 + axis] / length : 0;
    }
    return normals;
  }

  #isSeam(face: number): boolean {
    const [a, b, c] = this.faces.subarray(face * 4, face * 4 + 3);
    return a === b && b === c;
  }

  #lengthOf(side: number): number {
    const [a, b] = [this.start(side) * 3, this.end(side) * 3];
    const { vertices } = this;
    return Math.hypot(vertices[a] - vertices[b], vertices[a + 1] - vertices[b + 1], vertices[a + 2] - vertices[b + 2]);
  }

  #isLongest(side: number): boolean {
    const length = this.#lengthOf(side);
    for (let other = this.next(side); other !== side; other = this.next(other))
      if (this.#lengthOf(other) > length) return false;
    return true;
  }

  /** Gathers neighbouring faces of one plane, one slot and one part; answers the normals of the patches. */
  #flood(geometry: Geometry): Float64Array {
    const { vertices, faces, patchOfFace } = this;
    const [normals, breadths] = [this.#faceNormals, this.#breadths];
    const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
    const tolerance = PLANE_TOLERANCE * sizeOf(vertices);
    const pending = new Int32Array(this.faceAmount);
    const isInPlane = (face: number, seed: number, level: number) => {
      const [x, y, z] = [normals[seed * 3], normals[seed * 3 + 1], normals[seed * 3 + 2]];
      const cosine = this.#compareNormals(seed, face);
      // Of a face without area, and of a thin one that rounding has tilted, only the place tells.
      if (cosine < 0 || (cosine <= FLAT && breadths[face] * Math.sqrt(1 - cosine * cosine) > ROUNDING)) return false;
      for (let at = face * 4; at < face * 4 + 4; at++) {
        const vertex = faces[at] * 3;
        if (vertex < 0) continue;
        if (Math.abs(vertices[vertex] * x + vertices[vertex + 1] * y + vertices[vertex + 2] * z - level) > tolerance)
          return false;
      }
      return true;
    };
    // 0 for all broad ones. Faces without area come last: they belong to a neighbour, if to anything.
    const thinness = new Uint8ClampedArray(breadths.map((breadth) => -2 * Math.log2(breadth / BROAD)));
    for (const seed of sortByKey(countUp(this.faceAmount), thinness, 256)) {
      if (patchOfFace[seed] >= 0 || this.#isSeam(seed)) continue;
      const first = faces[seed * 4] * 3;
      let level = 0;
      for (let axis = 0; axis < 3; axis++) level += normals[seed * 3 + axis] * vertices[first + axis];
      const [slot, group] = [slots?.[seed], groupOfFace(geometry, seed)];
      patchOfFace[seed] = seed;
      pending[0] = seed;
      for (let size = 1; size > 0; ) {
        const face = pending[--size];
        for (let side = face * 4; side < face * 4 + 4; side++) {
          if (this.twins[side] < 0) continue;
          const neighbour = this.twins[side] >> 2;
          if (patchOfFace[neighbour] >= 0 || slots?.[neighbour] !== slot || groupOfFace(geometry, neighbour) !== group)
            continue;
          if (!isInPlane(neighbour, seed, level)) continue;
          // Over a short side the patch would get a spike as long as the face.
          if (breadths[neighbour] === 0 && !this.#isLongest(this.twins[side])) continue;
          patchOfFace[neighbour] = seed;
          pending[size++] = neighbour;
        }
      }
    }
    return this.#numberPatches();
  }

  /** The cosine of the angle between the normals of two faces. */
  #compareNormals(one: number, other: number): number {
    const normals = this.#faceNormals;
    const [a, b] = [one * 3, other * 3];
    return normals[a] * normals[b] + normals[a + 1] * normals[b + 1] + normals[a + 2] * normals[b + 2];
  }

  /**
   * In the order of their first faces, and with their normals if these are good: lessons know what a bevel leaves by its
   * number, and what is made again comes out the same to the last digit.
   */
  #numberPatches(): Float64Array {
    const numbers = new Int32Array(this.faceAmount).fill(NONE);
    const normals = new GrowingNumbers(new Float64Array(64));
    for (let face = 0; face < this.faceAmount; face++) {
      const seed = this.patchOfFace[face];
      if (seed < 0) continue;
      if (numbers[seed] < 0) {
        numbers[seed] = normals.length / 3;
        const level = this.#compareNormals(face, seed) > LEVEL ? face : seed;
        for (let axis = 0; axis < 3; axis++) normals.push(this.#faceNormals[level * 3 + axis]);
      }
      this.patchOfFace[face] = numbers[seed];
    }
    return normals.finish();
  }
}

function sizeOf(vertices: Float64Array): number {
  let [least, most] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let at = 0; at < vertices.length; at++) {
    if (vertices[at] < least) least = vertices[at];
    if (vertices[at] > most) most = vertices[at];
  }
  return Math.max(most - least, 0);
}
