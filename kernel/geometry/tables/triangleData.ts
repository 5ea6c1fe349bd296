/*
 * Derives a flat triangle list from the face table on request and keeps it until the next
 * computation; a copy takes the list along but reads the faces of its new owner.
 */
import { copyAtOnce } from '../../base/arrays';
import { THREEkv } from '../../base/namespace';
import type { Geometry } from '../contracts';

/** The faces as plain triangles, made on demand; entries are places in the vertex array. */
export class TriangleData {
  _triangles: Uint32Array = new Uint32Array(0);
  readonly _geometry: Geometry;

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  clone(owner: Geometry, copyArray = copyAtOnce): TriangleData {
    const copy = new TriangleData(owner);
    copy._triangles = copyArray(this._triangles);
    return copy;
  }

  computeTriangleData(): void {
    // Vertex 5 becomes 15, the place of its x. Later changes to the faces show only after another
    // call.
    this._triangles = this._geometry._faceData.computeTrianglesFromFaces().map((vertex) => vertex * 3);
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    TriangleData: typeof TriangleData;
  }
}

THREEkv.TriangleData = TriangleData;
