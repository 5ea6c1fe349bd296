/*
 * Holds the polygon tables of one geometry as flat typed arrays, empty until other code assigns
 * them, and can copy the whole set for another geometry. Nothing here checks that the arrays fit
 * each other, so whoever replaces one has to keep the rest in step.
 */
import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import type { Geometry } from './contracts';

/** The polygons of a mesh: sets of faces that the user picks and edits as one flat region. */
export class PolygonData {
  _polygonFaceStartCount: Uint32Array = new Uint32Array(0);
  _polygonFaceIds: Uint32Array = new Uint32Array(0);
  _polygonVertexStartCount: Uint32Array = new Uint32Array(0);
  _polygonVertexIds: Uint32Array = new Uint32Array(0);
  _polygonNormals: Float32Array = new Float32Array(0);
  _polygonSelectionFlags: Uint8Array = new Uint8Array(0);
  _averagePolygonNormal = new Vector3();
  readonly _geometry: Geometry;

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  /**
   * Every array is sliced, so later writes into the copy leave this one as it was. The copy
   * belongs to the geometry passed in, not to the one held here.
   */
  clone(owner: Geometry): PolygonData {
    const copy = new PolygonData(owner);
    copy._polygonFaceStartCount = this._polygonFaceStartCount.slice();
    copy._polygonFaceIds = this._polygonFaceIds.slice();
    copy._polygonVertexStartCount = this._polygonVertexStartCount.slice();
    copy._polygonVertexIds = this._polygonVertexIds.slice();
    copy._polygonNormals = this._polygonNormals.slice();
    copy._polygonSelectionFlags = this._polygonSelectionFlags.slice();
    copy._averagePolygonNormal.copy(this._averagePolygonNormal);
    return copy;
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    PolygonData: typeof PolygonData;
  }
}

THREEkv.PolygonData = PolygonData;
