import { Vector3 } from 'three';
import { GrowingNumbers } from '../base/growingNumbers';
import { THREEkv } from '../base/namespace';
import { cancelOnly, type LongOperation, runInSlices, yieldWhenDue } from '../base/slices';
import { enclosedVolume } from '../base/solids/enclosed';
import { publish } from '../base/utilities';
import { PointTable } from '../base/weld';
import type { Geometry, Mesh } from '../geometry/contracts';
import { splitFaces } from '../geometry/tables/faceData';
import { copySlots, Renumbering } from './parts/faceSubsets';
import { optimizeQuadTriangulation } from './quads';

const SLICE = 2500;
/** Two vertex ids go into one number. */
const ID_ROOM = 2 ** 26;
const WHOLE_TRIANGLE = [0, 1, 2];

const corners = Array.from({ length: 4 }, () => new Vector3());

export interface CleanUpResult {
  polygonAmount: number;
  /** Quads that had to become two triangles. */
  nonConvexQuadAmount: number;
}

/** The corners that are left of a quad some of whose vertices have become one; none when it has no area left. */
export function cornersLeft(a: number, b: number, c: number, d: number): number[] {
  if (a === c || b === d || (a === b && c === d) || (b === c && a === d)) return [];
  if (a === b) return [0, 2, 3];
  if (b === c) return [0, 1, 3];
  return a === d || c === d ? [0, 1, 2] : [0, 1, 2, 3];
}

/** Welds the vertices: where each goes, and the first of those that go to one place. Nothing when it was cancelled. */
async function weldVertices(geometry: Geometry, upscale: number, operation: LongOperation) {
  const vertices = geometry.getVertices();
  const count = geometry.getVertexAmount();
  const points = new PointTable(count);
  const newIds = new Uint32Array(count);
  const firstOfPoint = new GrowingNumbers(new Uint32Array(count));
  const weld = (from: number, to: number) => {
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
  };
  if (!(await runInSlices(count, SLICE, weld, operation))) return null;
  return { newIds, firstOfPoint: firstOfPoint.finish() };
}

/** Three values for each of the vertices. */
function pick<Values extends Float64Array | Float32Array>(values: Values, vertices: Uint32Array): Values {
  const picked = new (values.constructor as new (length: number) => Values)(vertices.length * 3);
  for (let at = 0; at < picked.length; at++) picked[at] = values[vertices[Math.floor(at / 3)] * 3 + (at % 3)];
  return picked;
}

/** The faces that are left, with everything numbered anew. */
class CleanFaces {
  readonly faces: GrowingNumbers<Int32Array>;
  readonly uvs: GrowingNumbers<Float32Array>;
  readonly slots: GrowingNumbers<Uint8Array>;
  readonly polygonsAndGroups: GrowingNumbers<Uint32Array>;
  readonly polygons = new Renumbering();
  readonly groups = new Renumbering();
  readonly usedSlots = new Renumbering();
  hasOnlyTriangles = true;
  hasBackToBack = false;
  nonConvexQuads = 0;
  readonly #known: PointTable;
  /** For each set of corners, the sides from which a face of it is seen: 1, 2 or both. */
  readonly #knownSides: Uint8Array;
  readonly #newIds: Uint32Array;
  readonly #oldFaces: Int32Array;
  readonly #oldPolygonsAndGroups: Uint32Array;
  readonly #oldUvs: Float32Array | null;
  readonly #oldSlots: Uint8Array | null;
  readonly #vertices: Float64Array;
  /** The vertices of the face at hand, the fourth of a triangle -1. */
  readonly #ids = [0, 0, 0, 0];
  readonly #sorted = new Int32Array(4);
  readonly #keepsBackToBack: boolean;

  constructor(geometry: Geometry, newIds: Uint32Array, keepsBackToBack: boolean) {
    const count = geometry.getFaceAmount();
    this.#newIds = newIds;
    this.#keepsBackToBack = keepsBackToBack;
    this.#vertices = geometry.getVertices();
    this.#oldFaces = geometry.getFaces();
    this.#oldPolygonsAndGroups = geometry._faceData.polygonsAndGroups();
    this.#oldUvs = geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null;
    this.#oldSlots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
    this.#known = new PointTable(count);
    this.#knownSides = new Uint8Array(count * 2);
    this.faces = new GrowingNumbers(new Int32Array(count * 4));
    this.uvs = new GrowingNumbers(new Float32Array(this.#oldUvs ? count * 8 : 0));
    this.slots = new GrowingNumbers(new Uint8Array(this.#oldSlots ? count : 0));
    this.polygonsAndGroups = new GrowingNumbers(new Uint32Array(count * 2));
  }

  add(face: number): void {
    const [a, b, c, d] = this.#readIds(face);
    if (d < 0) {
      if (a !== b && b !== c && c !== a) this.#keep(face, WHOLE_TRIANGLE);
      return;
    }
    const left = cornersLeft(a, b, c, d);
    if (left.length < 4) {
      if (left.length > 0) this.#keep(face, left);
      return;
    }
    for (const corner of left) corners[corner].fromArray(this.#vertices, this.#oldFaces[face * 4 + corner] * 3);
    const split = optimizeQuadTriangulation(corners[0], corners[1], corners[2], corners[3]);
    if (split.isQuadConvex) {
      this.#keep(face, split.quadIds);
      return;
    }
    this.nonConvexQuads++;
    for (const triangle of split.triangleIds) this.#keep(face, triangle);
  }

  #readIds(face: number): readonly number[] {
    for (let corner = 0; corner < 4; corner++) {
      const vertex = this.#oldFaces[face * 4 + corner];
      this.#ids[corner] = vertex < 0 ? -1 : this.#newIds[vertex];
    }
    return this.#ids;
  }

  /** Whether a face of the given corners is there already; with `keepsBackToBack`, one that looks the same way. */
  #isRepeated(places: readonly number[]): boolean {
    for (let corner = 0; corner < 4; corner++) this.#sorted[corner] = this.#idAt(places, corner);
    const [first, second, third, fourth] = this.#sorted.sort();
    const set = this.#known.add(first, second, third * ID_ROOM + fourth);
    const lowest = places.findIndex((place) => this.#ids[place] === (first < 0 ? second : first));
    const next = this.#ids[places[(lowest + 1) % places.length]];
    const last = this.#ids[places[(lowest + places.length - 1) % places.length]];
    const side = next < last ? 1 : 2;
    const known = this.#knownSides[set];
    this.#knownSides[set] |= side;
    this.hasBackToBack ||= known > 0 && (known & side) === 0;
    return this.#keepsBackToBack ? (known & side) > 0 : known > 0;
  }

  /** Keeps a face of the given corners unless there is one with the same vertices; texture coordinates go along. */
  #keep(face: number, places: readonly number[]): void {
    if (this.#isRepeated(places)) return;
    for (let corner = 0; corner < 4; corner++) this.faces.push(this.#idAt(places, corner));
    this.hasOnlyTriangles &&= places.length === 3;
    this.polygonsAndGroups.push(this.polygons.of(this.#oldPolygonsAndGroups[face * 2]));
    this.polygonsAndGroups.push(this.groups.of(this.#oldPolygonsAndGroups[face * 2 + 1]));
    for (let corner = 0; this.#oldUvs && corner < 4; corner++) {
      const from = face * 8 + (places[corner] ?? 3) * 2;
      this.uvs.push(this.#oldUvs[from]);
      this.uvs.push(this.#oldUvs[from + 1]);
    }
    if (this.#oldSlots) this.slots.push(this.usedSlots.of(this.#oldSlots[face]));
  }

  #idAt(places: readonly number[], corner: number): number {
    return corner < places.length ? this.#ids[places[corner]] : -1;
  }
}

/** Nothing when it was cancelled. */
async function cleanFaces(
  geometry: Geometry,
  newIds: Uint32Array,
  keepsBackToBack: boolean,
  operation?: LongOperation | null,
): Promise<CleanFaces | null> {
  const clean = new CleanFaces(geometry, newIds, keepsBackToBack);
  const addFaces = (from: number, to: number) => {
    for (let face = from; face < to; face++) clean.add(face);
  };
  return (await runInSlices(geometry.getFaceAmount(), SLICE, addFaces, cancelOnly(operation))) ? clean : null;
}

const isSolid = (positions: Float64Array, { faces }: CleanFaces) =>
  enclosedVolume({ positions, triangles: splitFaces(faces.view()) }) !== 0;

function writeResult(mesh: Mesh, firstOfPoint: Uint32Array, clean: CleanFaces): void {
  const { geometry } = mesh;
  const usesSlots = geometry.areFaceTexturesUsed();
  const colors = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
  const slots = copySlots(mesh, usesSlots ? [...clean.usedSlots.map.keys()] : [0]);
  mesh.setMaterialMaps(slots.materialMaps);
  mesh.setMaterialColors(slots.materialColors);
  mesh.setMaterialParameters(slots.materialParameters);
  geometry.setVertices(pick(geometry.getVertices(), firstOfPoint));
  if (colors) geometry.setVertexColors(pick(colors, firstOfPoint));
  geometry.setFaces(clean.faces.finish());
  if (geometry.areFaceUVsUsed()) geometry.setFaceUVs(clean.uvs.finish());
  if (usesSlots) geometry.setFaceTextures(clean.slots.finish());
  geometry.setFacePolygonsAndGroups(clean.polygonsAndGroups.finish());
  geometry._hasOnlyTriangles = clean.hasOnlyTriangles;
  geometry._groupObject.reindexFromMap(clean.groups.map);
  geometry._groupObject.cleanUpTree();
  geometry._groupIndex = clean.groups.size - 1;
}

/**
 * Welds vertices that lie on one another, or with `usePrecision` as close as the precision, and drops the faces that
 * collapse or repeat. What is drawn is the caller's to renew. A cancelled run changes nothing.
 */
export async function removeDuplicates(
  mesh: Mesh,
  operation?: LongOperation | null,
  usePrecision = false,
  precision = 0,
): Promise<CleanUpResult> {
  const { geometry } = mesh;
  const upscale = usePrecision && precision > 0 ? 1 / precision : geometry.upscale;
  const canceled = { polygonAmount: geometry.getPolygonAmount(), nonConvexQuadAmount: 0 };
  operation?.updateFiniteProgress?.(0, 3);
  const welded = await weldVertices(geometry, upscale, cancelOnly(operation));
  if (!welded) return canceled;
  operation?.updateFiniteProgress?.(1, 3);
  let clean = await cleanFaces(geometry, welded.newIds, true, operation);
  // Of a doubled sheet one side is enough; a solid would come open where its walls touch.
  if (clean?.hasBackToBack && !isSolid(pick(geometry.getVertices(), welded.firstOfPoint), clean))
    clean = await cleanFaces(geometry, welded.newIds, false, operation);
  if (!clean) return canceled;
  operation?.updateFiniteProgress?.(2, 3);
  await yieldWhenDue();
  if (operation?.aborting) return canceled;
  if (clean.faces.length > 0) writeResult(mesh, welded.firstOfPoint, clean);
  operation?.updateFiniteProgress?.(3, 3);
  return { polygonAmount: clean.polygons.size, nonConvexQuadAmount: clean.nonConvexQuads };
}

const functions = { removeDuplicates };

declare module '../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
