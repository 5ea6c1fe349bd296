/*
 * Groups neighbouring faces into polygons, either as flat number tables stored on a geometry or as
 * a list of records. Both ways visit the faces in ascending order, skip those already taken, and
 * let a neighbour search gather the rest of the group from each seed. The marks of taken faces are
 * handed to that search, so a group has to be marked before the next seed is tried. The tables
 * reach the geometry only after the last slice.
 */
import { GrowingNumbers } from '../../base/growingNumbers';
import { THREEkv } from '../../base/namespace';
import { runInSlices } from '../../base/slices';
import { sortRange } from '../../base/sorting';
import { publish } from '../../base/utilities';
import type { FaceMap, Geometry } from '../../geometry/contracts';
import { findAdjacentFacesInstanced } from '../../geometry/instanced/instancedAdjacency';
import { Polygon } from '../../geometry/instanced/instancedElements';
import type { InstancedGeometry } from '../../geometry/instanced/instancedGeometry';
import { NO_ID, NUMBERS_PER_FACE } from '../../geometry/layout';
import { findAdjacentFaces } from '../../mesh/faceAdjacency';
import '../utilities';

const SLICE = 2500;
const FLATNESS = 1e-5;
const INSTANCED_FLATNESS = 0.001;

/** The four tables that tell the faces and vertices of each polygon. */
class PolygonTables {
  readonly isAssigned: Uint8Array;
  amount = 0;
  readonly #faceRanges = new GrowingNumbers(new Uint32Array(64));
  readonly #faceIds = new GrowingNumbers(new Uint32Array(64));
  readonly #vertexRanges = new GrowingNumbers(new Uint32Array(64));
  /**
   * Sized as if no two faces shared a vertex, which is the most that can be needed; `write` cuts
   * off the unused end.
   */
  readonly #vertexIds: Uint32Array;
  readonly #lastPolygonOfVertex: Int32Array;
  #vertexCount = 0;

  constructor(private readonly geometry: Geometry) {
    this.isAssigned = new Uint8Array(geometry.getFaceAmount());
    this.#vertexIds = new Uint32Array(geometry.getFaceAmount() * NUMBERS_PER_FACE);
    // Polygon numbers start at 0, so a table of zeros would make every vertex look already taken
    // by the first polygon.
    this.#lastPolygonOfVertex = new Int32Array(geometry.getVertexAmount()).fill(-1);
  }

  add(faceIds: readonly number[]): void {
    const faces = this.geometry.getFaces();
    const firstVertex = this.#vertexCount;
    // The start is pushed before the faces are, while the length still tells where they will
    // begin. Polygons of two and three faces give 0, 2, 2, 3.
    this.#faceRanges.push(this.#faceIds.length);
    this.#faceRanges.push(faceIds.length);
    for (const face of faceIds) {
      this.#faceIds.push(face);
      this.isAssigned[face] = 1;
      for (let at = face * NUMBERS_PER_FACE; at < (face + 1) * NUMBERS_PER_FACE; at++) {
        // Empty corner slots are skipped, and a vertex enters a polygon once, though other
        // polygons may list it again. Comparing polygon numbers saves clearing the marks between
        // polygons.
        if (faces[at] === NO_ID || this.#lastPolygonOfVertex[faces[at]] === this.amount) continue;
        this.#lastPolygonOfVertex[faces[at]] = this.amount;
        this.#vertexIds[this.#vertexCount++] = faces[at];
      }
    }
    sortRange(this.#vertexIds, firstVertex, this.#vertexCount);
    this.#vertexRanges.push(firstVertex);
    this.#vertexRanges.push(this.#vertexCount - firstVertex);
    this.amount++;
  }

  write(): void {
    this.geometry._polygonData.setTables({
      faceStartCount: this.#faceRanges.finish(),
      faceIds: this.#faceIds.finish(),
      vertexStartCount: this.#vertexRanges.finish(),
      vertexIds: this.#vertexIds.slice(0, this.#vertexCount),
    });
  }
}

/**
 * Rebuilds the tables of polygons from neighbouring faces that look the same way; face rings and normals must be
 * current. With `allowedFaces` every other face stays alone, and `selectedPolygons` receives those of allowed ones.
 */
export async function createPolygonArray(
  geometry: Geometry,
  allowedFaces?: FaceMap | null,
  selectedPolygons?: Set<number> | null,
): Promise<void> {
  const tables = new PolygonTables(geometry);
  await runInSlices(geometry.getFaceAmount(), SLICE, (from, to) => {
    for (let face = from; face < to; face++) {
      if (tables.isAssigned[face] === 1) continue;
      const mayGrow = !allowedFaces || Boolean(allowedFaces[face]);
      // Must come before `add`, which raises the amount: until then it is the number of the
      // polygon about to be made.
      if (allowedFaces && mayGrow) selectedPolygons?.add(tables.amount);
      tables.add(mayGrow ? findAdjacentFaces(geometry, face, FLATNESS, tables.isAssigned, allowedFaces) : [face]);
    }
  });
  tables.write();
}

/** The same as records, for a mesh whose faces are objects; each face learns its polygon. */
export async function createPolygonArrayInstanced(
  geometry: InstancedGeometry,
  given?: Polygon[] | null,
): Promise<Polygon[]> {
  // A given list is extended in place, and numbering goes on from its length, so a polygon's
  // number equals its index.
  const polygons = given ?? [];
  const faces = geometry._faces;
  const isAssigned = new Uint8Array(faces.length);
  await runInSlices(faces.length, SLICE, (from, to) => {
    for (let seed = from; seed < to; seed++) {
      if (isAssigned[seed] === 1) continue;
      const polygon = Object.assign(new Polygon(), { _ID: polygons.length, _textureId: faces[seed]._textureId });
      polygon._normal.copy(faces[seed]._normal);
      polygon._faceIds = findAdjacentFacesInstanced(geometry, seed, INSTANCED_FLATNESS, isAssigned);
      // Without the comparison, numbers would be sorted as text, with 10 before 9.
      polygon._vertexIds = [...new Set(polygon._faceIds.flatMap((id) => faces[id].vertexIds))].sort((a, b) => a - b);
      for (const id of polygon._faceIds) {
        isAssigned[id] = 1;
        faces[id]._polygonId = polygon._ID;
      }
      polygons.push(polygon);
    }
  });
  return polygons;
}

const functions = { createPolygonArray, createPolygonArrayInstanced };

declare module '../utilities' {
  interface PolygonUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.PolygonUtils, functions);
