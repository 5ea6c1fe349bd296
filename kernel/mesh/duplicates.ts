import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { type LongOperation, runInSlices } from '../base/slices';
import { publish } from '../base/utilities';
import { PointTable } from '../base/weld';
import type { Geometry, Mesh } from '../geometry/contracts';
import { copySlots, Renumbering } from './faceSubsets';
import { optimizeQuadTriangulation } from './quads';

const SLICE = 2500;
/** Two vertex ids go into one number. */
const ID_ROOM = 2 ** 26;

const corners = Array.from({ length: 4 }, () => new Vector3());

export interface CleanUpResult {
  polygonAmount: number;
  /** Quads that had to become two triangles. */
  nonConvexQuadAmount: number;
}

/** The corners that are left of a quad some of whose vertices have become one; none when it has no area left. */
function cornersLeft(a: number, b: number, c: number, d: number): number[] {
  if (a === c || b === d || (a === b && c === d) || (b === c && a === d)) return [];
  if (a === b) return [0, 2, 3];
  if (b === c) return [0, 1, 3];
  return a === d || c === d ? [0, 1, 2] : [0, 1, 2, 3];
}

/** Welds the vertices: where each goes, and the first of those that go to one place. */
async function weldVertices(geometry: Geometry, upscale: number) {
  const vertices = geometry.getVertices();
  const count = geometry.getVertexAmount();
  const points = new PointTable(count);
  const newIds = new Uint32Array(count);
  const firstOfPoint: number[] = [];
  await runInSlices(count, SLICE, (from, to) => {
    for (let vertex = from; vertex < to; vertex++) {
      const known = points.size;
      const at = vertex * 3;
      newIds[vertex] = points.add(
        Math.round(vertices[at] * upscale),
        Math.round(vertices[at + 1] * upscale),
        Math.round(vertices[at + 2] * upscale),
      );
      if (newIds[vertex] === known) firstOfPoint.push(vertex);
    }
  });
  return { newIds, firstOfPoint };
}

const pick = (values: ArrayLike<number>, vertices: number[]) =>
  vertices.flatMap((vertex) => [values[vertex * 3], values[vertex * 3 + 1], values[vertex * 3 + 2]]);

/** The faces that are left, with everything numbered anew. */
class CleanFaces {
  readonly faces: number[] = [];
  readonly uvs: number[] = [];
  readonly slots: number[] = [];
  readonly polygonsAndGroups: number[] = [];
  readonly polygons = new Renumbering();
  readonly groups = new Renumbering();
  readonly usedSlots = new Renumbering();
  nonConvexQuads = 0;
  readonly #known = new PointTable();
  readonly #geometry: Geometry;
  readonly #newIds: Uint32Array;

  constructor(geometry: Geometry, newIds: Uint32Array) {
    this.#geometry = geometry;
    this.#newIds = newIds;
  }

  add(face: number): void {
    const old = this.#geometry.getFaces().subarray(face * 4, face * 4 + 4);
    const [a, b, c, d] = Array.from(old, (vertex) => (vertex < 0 ? -1 : this.#newIds[vertex]));
    if (d < 0) {
      if (a !== b && b !== c && c !== a) this.#keep(face, [0, 1, 2]);
      return;
    }
    const left = cornersLeft(a, b, c, d);
    if (left.length < 4) {
      if (left.length > 0) this.#keep(face, left);
      return;
    }
    for (const corner of left) corners[corner].fromArray(this.#geometry.getVertices(), old[corner] * 3);
    const split = optimizeQuadTriangulation(corners[0], corners[1], corners[2], corners[3]);
    if (split.isQuadConvex) {
      this.#keep(face, split.quadIds);
      return;
    }
    this.nonConvexQuads++;
    for (const triangle of split.triangleIds) this.#keep(face, triangle);
  }

  /** Keeps a face of the given corners unless there is one with the same vertices; texture coordinates go along. */
  #keep(face: number, places: readonly number[]): void {
    const ids = places.map((place) => this.#newIds[this.#geometry.getFaces()[face * 4 + place]]);
    if (ids.length === 3) ids.push(-1);
    const [first, second, third, fourth] = [...ids].sort((one, other) => one - other);
    const known = this.#known.size;
    if (this.#known.add(first, second, third * ID_ROOM + fourth) < known) return;
    this.faces.push(...ids);
    const polygonsAndGroups = this.#geometry.getFacePolygonsAndGroups();
    this.polygonsAndGroups.push(this.polygons.of(polygonsAndGroups[face * 2]));
    this.polygonsAndGroups.push(this.groups.of(polygonsAndGroups[face * 2 + 1]));
    const uvs = this.#geometry.getFaceUVs();
    for (let corner = 0; uvs && corner < 4; corner++) {
      const from = face * 8 + (places[corner] ?? 3) * 2;
      this.uvs.push(uvs[from], uvs[from + 1]);
    }
    this.slots.push(this.usedSlots.of(this.#geometry.getFaceTextures()?.[face] ?? 0));
  }
}

function writeResult(mesh: Mesh, firstOfPoint: number[], clean: CleanFaces): void {
  const { geometry } = mesh;
  const usesSlots = geometry.areFaceTexturesUsed();
  const colors = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
  const slots = copySlots(mesh, usesSlots ? [...clean.usedSlots.map.keys()] : [0]);
  mesh.setMaterialMaps(slots.materialMaps);
  mesh.setMaterialColors(slots.materialColors);
  mesh.setMaterialParameters(slots.materialParameters);
  geometry.setVertices(Float64Array.from(pick(geometry.getVertices(), firstOfPoint)));
  if (colors) geometry.setVertexColors(Float32Array.from(pick(colors, firstOfPoint)));
  geometry.setFaces(Int32Array.from(clean.faces));
  if (geometry.areFaceUVsUsed()) geometry.setFaceUVs(Float32Array.from(clean.uvs));
  if (usesSlots) geometry.setFaceTextures(Uint8Array.from(clean.slots));
  geometry.setFacePolygonsAndGroups(Uint32Array.from(clean.polygonsAndGroups));
  geometry._hasOnlyTriangles = clean.faces.every((id, at) => at % 4 !== 3 || id < 0);
  geometry._groupObject.reindexFromMap(clean.groups.map);
  geometry._groupObject.cleanUpTree();
  geometry._groupIndex = clean.groups.map.size - 1;
}

/**
 * Welds vertices that lie on one another, or with `usePrecision` as close as the precision, and drops the faces that
 * collapse or repeat. What is drawn is the caller's to renew.
 */
export async function removeDuplicates(
  mesh: Mesh,
  operation?: LongOperation | null,
  usePrecision = false,
  precision = 0,
): Promise<CleanUpResult> {
  const { geometry } = mesh;
  const upscale = usePrecision && precision > 0 ? 1 / precision : geometry.upscale;
  operation?.updateFiniteProgress?.(0, 3);
  const { newIds, firstOfPoint } = await weldVertices(geometry, upscale);
  operation?.updateFiniteProgress?.(1, 3);
  const clean = new CleanFaces(geometry, newIds);
  await runInSlices(geometry.getFaceAmount(), SLICE, (from, to) => {
    for (let face = from; face < to; face++) clean.add(face);
  });
  operation?.updateFiniteProgress?.(2, 3);
  if (clean.faces.length > 0) writeResult(mesh, firstOfPoint, clean);
  operation?.updateFiniteProgress?.(3, 3);
  return { polygonAmount: clean.polygons.map.size, nonConvexQuadAmount: clean.nonConvexQuads };
}

const functions = { removeDuplicates };

declare module '../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
