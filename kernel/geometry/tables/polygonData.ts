/*
 * Keeps which faces and vertices belong to each polygon, either as finished tables or, when each
 * face is its own polygon, as just the face array they can be built from. `makeOnePerFace` and
 * `setTables` switch between these forms. Reading `tables` builds and caches what is absent, and
 * `prepareTables` does the same in slices beforehand; the face array stays as the mark of the
 * one-per-face form.
 */
import { Vector3 } from 'three';
import { copyAtOnce } from '../../base/arrays';
import { THREEkv } from '../../base/namespace';
import { runPass } from '../../base/slices';
import type { Geometry } from '../contracts';
import { type PolygonTables, startPolygonPerFace, type VertexOrder } from '../passes/drawFaces';

const SLICE = 20_000;

const makeEmptyTables = (): PolygonTables => ({
  faceStartCount: new Uint32Array(0),
  faceIds: new Uint32Array(0),
  vertexStartCount: new Uint32Array(0),
  vertexIds: new Uint32Array(0),
});

/** The polygons of a mesh: sets of faces that the user picks and edits as one flat region. */
export class PolygonData {
  _polygonNormals: Float32Array = new Float32Array(0);
  _polygonSelectionFlags: Uint8Array = new Uint8Array(0);
  _averagePolygonNormal = new Vector3();
  readonly _geometry: Geometry;
  /** Of a mesh whose every face is a polygon: tables that say so are large, and made once somebody asks for them. */
  #lonelyFaces: Int32Array | undefined;
  /**
   * Has to be kept beside the faces, because the tables are built later than `makeOnePerFace` is
   * called.
   */
  #vertexOrder: VertexOrder = 'corners';
  #tables: PolygonTables | undefined = makeEmptyTables();

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  get tables(): PolygonTables {
    if (!this.#tables) {
      const faces = this.#lonelyFaces ?? new Int32Array(0);
      const { tables, write } = startPolygonPerFace(faces, this.#vertexOrder);
      write(0, faces.length / 4);
      this.#tables = tables;
    }
    return this.#tables;
  }

  /** Makes them ahead of their use while the page stays responsive. */
  async prepareTables(): Promise<void> {
    const faces = this.#lonelyFaces;
    if (this.#tables || !faces) return;
    const { tables, write } = startPolygonPerFace(faces, this.#vertexOrder);
    await runPass(faces.length / 4, SLICE, write);
    // During the wait a read of `tables` may have built them, or other polygons may have been set.
    // The result is kept only if neither happened, so a late pass can't replace newer state.
    if (!this.#tables && this.#lonelyFaces === faces) this.#tables = tables;
  }

  setTables(tables: PolygonTables): void {
    this.#tables = tables;
    this.#lonelyFaces = undefined;
  }

  makeOnePerFace(faces: Int32Array, order: VertexOrder): void {
    this.#tables = undefined;
    this.#lonelyFaces = faces;
    this.#vertexOrder = order;
  }

  isOnePerFace(): boolean {
    return this.#lonelyFaces !== undefined;
  }

  getPolygonAmount(): number {
    // Counting doesn't build the tables. Six polygons are 12 numbers of start and count, or 24
    // corners at four per face.
    return this.#tables ? this.#tables.faceStartCount.length / 2 : (this.#lonelyFaces?.length ?? 0) / 4;
  }

  clone(owner: Geometry, copyArray = copyAtOnce): PolygonData {
    const copy = new PolygonData(owner);
    const faces = this.#lonelyFaces;
    if (faces) {
      const [own, copied] = [this._geometry.getFaces(), owner.getFaces()];
      // Faces that are a view of the geometry's own buffer are not copied again: the clone refers
      // to its owner's faces, so the owner must have them before this call.
      const areShared = faces.buffer === own.buffer && faces.length === copied.length;
      copy.makeOnePerFace(areShared ? copied : copyArray(faces), this.#vertexOrder);
    } else {
      const { faceStartCount, faceIds, vertexStartCount, vertexIds } = this.tables;
      copy.setTables({
        faceStartCount: copyArray(faceStartCount),
        faceIds: copyArray(faceIds),
        vertexStartCount: copyArray(vertexStartCount),
        vertexIds: copyArray(vertexIds),
      });
    }
    copy._polygonNormals = copyArray(this._polygonNormals);
    copy._polygonSelectionFlags = copyArray(this._polygonSelectionFlags);
    // Copied by value, so the two objects don't share one vector.
    copy._averagePolygonNormal.copy(this._averagePolygonNormal);
    return copy;
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    PolygonData: typeof PolygonData;
  }
}

THREEkv.PolygonData = PolygonData;
