import { THREEkv } from '../../base/namespace';
import type { Geometry, Ids } from '../contracts';

/** Prepares a mesh for the brushes and keeps what they need in step with their strokes. */
export class SculptingExtension {
  /** The next update leaves out what is drawn, once. */
  _skipBufferUpdate = false;
  /** Set by drawing on an object, which prepares it once. */
  _sculptingDataInitiated = false;
  readonly _geometry: Geometry;

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  activateSculptState(): void {
    const { _vertexData: vertexData, _faceData: faceData } = this._geometry;
    vertexData._vertexCount = vertexData.getVertexAmount();
    faceData._faceCount = faceData.getFaceAmount();
    this._geometry._sculptActive = true;
  }

  deactivateSculptState(): void {
    this._geometry._sculptActive = false;
  }

  init(skipBufferUpdate = false): void {
    this._geometry._vertexData.initColorsAndMaterials();
    this.allocateArrays();
    this.initTopology();
    this._skipBufferUpdate = skipBufferUpdate;
    this.updateGeometry();
    this._geometry._transformData.updateCenter();
  }

  initTopology(): void {
    const geometry = this._geometry;
    if (geometry.isDynamic()) {
      geometry._dynamicData.initTopology();
      return;
    }
    geometry.initFaceRings();
    geometry.initEdgeTypes();
    geometry._vertexData.initVertexRings();
  }

  /** Brings everything that follows from the vertices up to date, for the given faces and vertices or for all. */
  updateGeometry(faceIds?: Ids | null, vertexIds?: Ids | null): void {
    const geometry = this._geometry;
    geometry.updateFacesAabbAndNormal(faceIds);
    geometry._vertexData.updateVertexNormals(vertexIds);
    if (this._skipBufferUpdate) this._skipBufferUpdate = false;
    else geometry.updateRenderingBuffers(faceIds);
    geometry._octree.updateOctree(faceIds);
  }

  allocateArrays(): void {
    const geometry = this._geometry;
    geometry._faceData.allocateArrays();
    geometry._vertexData.allocateArrays();
    geometry._octree.allocateArrays();
    if (geometry.isDynamic()) geometry._dynamicData.allocateArrays();
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    SculptingExtension: typeof SculptingExtension;
  }
}

THREEkv.SculptingExtension = SculptingExtension;
