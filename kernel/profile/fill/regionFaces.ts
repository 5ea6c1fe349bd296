import type { Vector3 } from 'three';
import { extendArray, type Numbers } from '../../base/arrays';
import type { Geometry } from '../../geometry/contracts';
import { NO_ID, NUMBERS_PER_FACE } from '../../geometry/layout';
import { checkIfQuadIsConvex, findQuad } from '../../mesh/quads';
import type { IndexTriple } from './triangulate';

const DEFAULT_UVS = [0, 0, 1, 0, 1, 1, 0, 1];

/**
 * The corners of the faces for the triangles of one region, which run counter-clockwise in a plane's coordinates: the
 * faces look along its normal. Two triangles that form a convex quad become that quad.
 */
export function facesOfRegion(triangles: readonly IndexTriple[], positionOf: (id: number) => Vector3): number[][] {
  if (triangles.length === 2) {
    const quad = [...findQuad(...triangles[0], ...triangles[1])].reverse();
    const [a, b, c, d] = quad.map(positionOf);
    if (new Set(triangles.flat()).size === 4 && checkIfQuadIsConvex(a, b, c, d)) return [quad];
  }
  return triangles.map(([a, b, c]) => [c, b, a]);
}

/** Triangles that number the points of some loops, with the ids that the loops have there. */
export function nameCorners(triangles: readonly IndexTriple[], loops: readonly (readonly number[])[]): IndexTriple[] {
  const ids = loops.flat();
  return triangles.map(([a, b, c]) => [ids[a], ids[b], ids[c]]);
}

const NUMBERS_PER_UV_FACE = DEFAULT_UVS.length;

/** The numbers of the first `length` places; the array itself where it has no others. */
const trim = <Kind extends Numbers>(array: Kind, length: number): Kind =>
  array.length === length ? array : (array.slice(0, length) as Kind);

/** The faces of a new mesh; with material slots and texture coordinates when the mesh it stems from has them. */
export class FaceList {
  length = 0;
  #room = 0;
  #hasOnlyTriangles = true;
  // Written one by one: a list of numbers for each would take several times as long for half a million faces.
  #corners = new Int32Array(0);
  #polygonsAndGroups = new Uint32Array(0);
  #slots = new Uint8Array(0);
  #uvs = new Float32Array(0);
  readonly #sourceSlots: Uint8Array | null;
  readonly sourceUVs: Float32Array | null;

  constructor(private readonly source?: Geometry) {
    this.#sourceSlots = source?.areFaceTexturesUsed() ? source.getFaceTextures() : null;
    this.sourceUVs = source?.areFaceUVsUsed() ? source.getFaceUVs() : null;
  }

  slotOf(sourceFace: number): number {
    return this.#sourceSlots?.[sourceFace] ?? 0;
  }

  /** Makes room for so many further faces: growing step by step copies each several times. */
  reserve(faces: number): void {
    const added = this.length + faces - this.#room;
    if (added <= 0) return;
    this.#room += added;
    this.#corners = extendArray(this.#corners, added * NUMBERS_PER_FACE);
    this.#polygonsAndGroups = extendArray(this.#polygonsAndGroups, added * 2);
    this.#slots = extendArray(this.#slots, added);
    if (this.sourceUVs) this.#uvs = extendArray(this.#uvs, added * NUMBERS_PER_UV_FACE);
  }

  add(corners: ArrayLike<number>, polygon: number, group = 0, slot = 0, uvs: ArrayLike<number> = DEFAULT_UVS): void {
    if (this.length === this.#room) this.reserve(Math.max(16, this.length));
    const face = this.length++;
    for (let corner = 0; corner < NUMBERS_PER_FACE; corner++) {
      this.#corners[face * NUMBERS_PER_FACE + corner] = corners[corner] ?? NO_ID;
    }
    if ((corners[3] ?? NO_ID) !== NO_ID) this.#hasOnlyTriangles = false;
    this.#polygonsAndGroups[face * 2] = polygon;
    this.#polygonsAndGroups[face * 2 + 1] = group;
    this.#slots[face] = slot;
    if (!this.sourceUVs) return;
    for (let at = 0; at < NUMBERS_PER_UV_FACE; at++) this.#uvs[face * NUMBERS_PER_UV_FACE + at] = uvs[at] ?? 0;
  }

  /** Takes over a face of the source. */
  keep(face: number, polygon: number, group: number): void {
    const corners = this.source?.getFaces().subarray(face * NUMBERS_PER_FACE, (face + 1) * NUMBERS_PER_FACE) ?? [];
    this.add(corners, polygon, group, this.slotOf(face), this.sourceUVs?.subarray(face * 8, face * 8 + 8));
  }

  /**
   * Also hands on the source's parts and way of shading; the vertices are the caller's to set. Nothing is added
   * afterwards.
   */
  writeInto(geometry: Geometry): void {
    geometry.setFaces(trim(this.#corners, this.length * NUMBERS_PER_FACE));
    geometry.setFacePolygonsAndGroups(trim(this.#polygonsAndGroups, this.length * 2));
    geometry._hasOnlyTriangles = this.#hasOnlyTriangles;
    geometry.setFaceTextures(this.#sourceSlots && trim(this.#slots, this.length));
    geometry.setFaceTexturesUsed(this.#sourceSlots !== null);
    geometry.setFaceUVs(this.sourceUVs && trim(this.#uvs, this.length * NUMBERS_PER_UV_FACE));
    geometry.setFaceUVsUsed(this.sourceUVs !== null);
    if (!this.source) return;
    geometry._smoothRendering = this.source._smoothRendering;
    geometry._groupIndex = this.source._groupIndex;
    geometry._groupObject = this.source._groupObject.clone();
  }
}
