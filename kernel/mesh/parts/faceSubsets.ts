import { THREEkv } from '../../base/namespace';
import { type LongOperation, nextTurn, runInSlices } from '../../base/slices';
import { publish } from '../../base/utilities';
import type { Geometry as GeometryContract, Ids, Mesh } from '../../geometry/contracts';
import { Geometry } from '../../geometry/geometry';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import { COLORS_PER_SLOT, MAPS_PER_SLOT, PARAMETERS_PER_SLOT } from '../../materials/slotNumbers';

const SLICE = 1000;

/** Numbers things from 0 in the order in which they are first asked for. */
export class Renumbering {
  size = 0;
  /** Nothing as long as all have kept their numbers, as the million polygons of a figure do. */
  #oldToNew: Map<number, number> | undefined;
  /** Neighbouring faces mostly ask for the same. */
  #lastOld = -1;
  #lastNumber = -1;

  get map(): ReadonlyMap<number, number> {
    return this.#listAll();
  }

  of(old: number): number {
    if (old !== this.#lastOld) {
      this.#lastNumber = this.#find(old);
      this.#lastOld = old;
    }
    return this.#lastNumber;
  }

  #find(old: number): number {
    const keepsNumber = !this.#oldToNew && old >= 0 && old <= this.size;
    const known = keepsNumber ? old : this.#listAll().get(old);
    if (known !== undefined && known < this.size) return known;
    this.#oldToNew?.set(old, this.size);
    return this.size++;
  }

  #listAll(): Map<number, number> {
    this.#oldToNew ??= new Map(Array.from({ length: this.size }, (_, number) => [number, number]));
    return this.#oldToNew;
  }
}

/** The old places of vertices under their new ones, numbered at their first use. */
export class VertexSubset {
  readonly #newIds: Int32Array;
  readonly #oldIds: Uint32Array;
  #amount = 0;

  constructor(vertexAmount: number) {
    this.#newIds = new Int32Array(vertexAmount).fill(-1);
    this.#oldIds = new Uint32Array(vertexAmount);
  }

  /** The new id of a vertex; -1, the missing corner of a triangle, stays. */
  of(vertex: number): number {
    if (vertex < 0) return -1;
    if (this.#newIds[vertex] < 0) {
      this.#newIds[vertex] = this.#amount;
      this.#oldIds[this.#amount++] = vertex;
    }
    return this.#newIds[vertex];
  }

  /** Three values per vertex that is used. */
  pick<Numbers extends Float64Array | Float32Array>(values: Numbers): Numbers {
    const picked = new (values.constructor as new (length: number) => Numbers)(this.#amount * 3);
    for (let vertex = 0; vertex < this.#amount; vertex++) {
      const from = this.#oldIds[vertex] * 3;
      picked[vertex * 3] = values[from];
      picked[vertex * 3 + 1] = values[from + 1];
      picked[vertex * 3 + 2] = values[from + 2];
    }
    return picked;
  }

  clear(): void {
    for (let vertex = 0; vertex < this.#amount; vertex++) this.#newIds[this.#oldIds[vertex]] = -1;
    this.#amount = 0;
  }

  copyInto(target: GeometryContract, source: GeometryContract): void {
    target.setVertices(this.pick(source.getVertices()));
    const colors = source.areVertexColorsUsed() ? source.getVertexColors() : null;
    target.setVertexColorsUsed(colors !== null);
    target.setVertexColors(colors && this.pick(colors));
  }
}

/** The material slots that some faces use, as the three arrays of a mesh. */
export interface SlotArrays {
  materialMaps: Uint8Array;
  materialColors: Float32Array;
  materialParameters: Float32Array;
}

const pickSlots = <Numbers extends Uint8Array | Float32Array>(values: Numbers, size: number, slots: number[]) =>
  slots.flatMap((slot) => Array.from(values.subarray(slot * size, (slot + 1) * size)));

export function copySlots(mesh: Mesh, slots: number[]): SlotArrays {
  return {
    materialMaps: Uint8Array.from(pickSlots(mesh.getMaterialMaps(), MAPS_PER_SLOT, slots)),
    materialColors: Float32Array.from(pickSlots(mesh.getMaterialColors(), COLORS_PER_SLOT, slots)),
    materialParameters: Float32Array.from(pickSlots(mesh.getMaterialParameters(), PARAMETERS_PER_SLOT, slots)),
  };
}

/** Collects faces of a geometry, face by face, into one of their own with everything numbered anew. */
export class FaceCopy {
  readonly groups = new Renumbering();
  readonly slots = new Renumbering();
  readonly #polygons = new Renumbering();
  readonly #source: GeometryContract;
  readonly #vertices: VertexSubset;
  readonly #faces: Int32Array;
  readonly #polygonsAndGroups: Uint32Array;
  readonly #uvs: Float32Array | null;
  readonly #faceSlots: Uint8Array | null;
  #amount = 0;

  /** `vertices` may serve one copy after the other. */
  constructor(source: GeometryContract, faceAmount: number, vertices = new VertexSubset(source.getVertexAmount())) {
    this.#source = source;
    this.#vertices = vertices;
    this.#faces = new Int32Array(faceAmount * 4);
    this.#polygonsAndGroups = new Uint32Array(faceAmount * 2);
    this.#uvs = source.areFaceUVsUsed() && source.getFaceUVs() ? new Float32Array(faceAmount * 8) : null;
    this.#faceSlots = source.areFaceTexturesUsed() && source.getFaceTextures() ? new Uint8Array(faceAmount) : null;
  }

  add(face: number): void {
    const to = this.#amount++;
    const faces = this.#source.getFaces();
    const polygonsAndGroups = polygonsAndGroupsOf(this.#source);
    for (let corner = 0; corner < 4; corner++) {
      this.#faces[to * 4 + corner] = this.#vertices.of(faces[face * 4 + corner]);
    }
    this.#polygonsAndGroups[to * 2] = this.#polygons.of(polygonsAndGroups[face * 2]);
    this.#polygonsAndGroups[to * 2 + 1] = this.groups.of(polygonsAndGroups[face * 2 + 1]);
    const uvs = this.#source.getFaceUVs();
    if (this.#uvs && uvs) for (let at = 0; at < 8; at++) this.#uvs[to * 8 + at] = uvs[face * 8 + at];
    if (this.#faceSlots) this.#faceSlots[to] = this.slots.of(this.#source.getFaceTextures()?.[face] ?? 0);
  }

  finish(): Geometry {
    const geometry = new Geometry();
    this.#vertices.copyInto(geometry, this.#source);
    this.#vertices.clear();
    geometry.setFaces(this.#faces);
    geometry.setFacePolygonsAndGroups(this.#polygonsAndGroups);
    geometry.setFaceUVsUsed(this.#uvs !== null);
    geometry.setFaceUVs(this.#uvs);
    geometry.setFaceTexturesUsed(this.#faceSlots !== null);
    geometry.setFaceTextures(this.#faceSlots);
    geometry._hasOnlyTriangles = this.#source._hasOnlyTriangles;
    geometry._smoothRendering = this.#source._smoothRendering;
    geometry._groupIndex = this.groups.size - 1;
    return geometry;
  }
}

/** Copies faces of a mesh into a geometry of their own, with the materials that they use. */
export function copyFacesBasedOnIndices(mesh: Mesh, faceIds: Ids): SlotArrays & { geometry: Geometry } {
  const copy = new FaceCopy(mesh.geometry, faceIds.length);
  for (let index = 0; index < faceIds.length; index++) copy.add(faceIds[index]);
  const geometry = copy.finish();
  geometry._groupObject = mesh.geometry._groupObject.clone();
  geometry._groupObject.reindexFromMap(copy.groups.map);
  geometry._groupObject.cleanUpTree();
  return { geometry, ...copySlots(mesh, geometry.areFaceTexturesUsed() ? [...copy.slots.map.keys()] : [0]) };
}

/** Drops the vertices that no face uses. A cancelled run changes nothing. */
export async function populateGeometryFromFaces(
  geometry: GeometryContract,
  operation?: LongOperation | null,
): Promise<void> {
  const faces = geometry.getFaces();
  const newFaces = new Int32Array(faces.length);
  const vertices = new VertexSubset(geometry.getVertexAmount());
  const renumber = (from: number, to: number) => {
    for (let at = from * 4; at < to * 4; at++) newFaces[at] = vertices.of(faces[at]);
  };
  if (!(await runInSlices(geometry.getFaceAmount(), SLICE, renumber, operation))) return;
  await nextTurn();
  if (operation?.aborting) return;
  vertices.copyInto(geometry, geometry);
  geometry.setVertexNormals(new Float64Array(geometry.getVertices().length));
  geometry.setFaces(newFaces);
}

const functions = { copyFacesBasedOnIndices, populateGeometryFromFaces };

declare module '../../base/utilities' {
  interface FaceUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.FaceUtils, functions);
