import { Vector3 } from 'three';
import { copyAtOnce } from '../../base/arrays';
import { THREEkv } from '../../base/namespace';
import type { Geometry } from '../contracts';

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

  clone(owner: Geometry, copyArray = copyAtOnce): PolygonData {
    const copy = new PolygonData(owner);
    copy._polygonFaceStartCount = copyArray(this._polygonFaceStartCount);
    copy._polygonFaceIds = copyArray(this._polygonFaceIds);
    copy._polygonVertexStartCount = copyArray(this._polygonVertexStartCount);
    copy._polygonVertexIds = copyArray(this._polygonVertexIds);
    copy._polygonNormals = copyArray(this._polygonNormals);
    copy._polygonSelectionFlags = copyArray(this._polygonSelectionFlags);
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
