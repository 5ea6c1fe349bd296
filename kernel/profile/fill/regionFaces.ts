import type { Vector3 } from 'three';
import { GrowingNumbers } from '../../base/growingNumbers';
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

/** The faces of a new mesh; with material slots and texture coordinates when the mesh it stems from has them. */
export class FaceList {
  readonly corners = new GrowingNumbers(new Int32Array(64));
  readonly #polygonsAndGroups = new GrowingNumbers(new Uint32Array(32));
  readonly #slots = new GrowingNumbers(new Uint8Array(16));
  readonly #uvs = new GrowingNumbers(new Float32Array(0));
  readonly #sourceSlots: Uint8Array | null;
  readonly sourceUVs: Float32Array | null;

  constructor(private readonly source?: Geometry) {
    this.#sourceSlots = source?.areFaceTexturesUsed() ? source.getFaceTextures() : null;
    this.sourceUVs = source?.areFaceUVsUsed() ? source.getFaceUVs() : null;
  }

  slotOf(sourceFace: number): number {
    return this.#sourceSlots?.[sourceFace] ?? 0;
  }

  add(corners: ArrayLike<number>, polygon: number, group = 0, slot = 0, uvs: ArrayLike<number> = DEFAULT_UVS): void {
    for (let corner = 0; corner < NUMBERS_PER_FACE; corner++) this.corners.push(corners[corner] ?? NO_ID);
    this.#polygonsAndGroups.push(polygon);
    this.#polygonsAndGroups.push(group);
    this.#slots.push(slot);
    if (this.sourceUVs) for (let at = 0; at < DEFAULT_UVS.length; at++) this.#uvs.push(uvs[at] ?? 0);
  }

  /** Takes over a face of the source. */
  keep(face: number, polygon: number, group: number): void {
    const corners = this.source?.getFaces().subarray(face * NUMBERS_PER_FACE, (face + 1) * NUMBERS_PER_FACE) ?? [];
    this.add(corners, polygon, group, this.slotOf(face), this.sourceUVs?.subarray(face * 8, face * 8 + 8));
  }

  /** Also hands on the source's parts and way of shading; the vertices are the caller's to set. */
  writeInto(geometry: Geometry): void {
    const faces = this.corners.finish();
    geometry.setFaces(faces);
    geometry.setFacePolygonsAndGroups(this.#polygonsAndGroups.finish());
    geometry._hasOnlyTriangles = faces.every((corner, at) => at % NUMBERS_PER_FACE !== 3 || corner === NO_ID);
    geometry.setFaceTextures(this.#sourceSlots && this.#slots.finish());
    geometry.setFaceTexturesUsed(this.#sourceSlots !== null);
    geometry.setFaceUVs(this.sourceUVs && this.#uvs.finish());
    geometry.setFaceUVsUsed(this.sourceUVs !== null);
    if (!this.source) return;
    geometry._smoothRendering = this.source._smoothRendering;
    geometry._groupIndex = this.source._groupIndex;
    geometry._groupObject = this.source._groupObject.clone();
  }
}
