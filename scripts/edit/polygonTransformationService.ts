import type { Geometry, Ids, Mesh, SceneObject } from '../../kernel/geometry/contracts';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { CopyOffsetSettings, CopyRecord } from '../scene/objectCopying';
import type { WorkProgress } from '../tools/longWork';
import type { ExtrusionFlags } from './regionTransformationService';

/** Makes the picked elements an object of their own; without settings, those of the copy offset hold. */
export type DuplicateElements = (
  settings?: CopyOffsetSettings | null,
  quiet?: boolean,
  copyIndex?: number,
  showMessage?: boolean,
  undoAction?: UndoRedoOperation,
  ignored?: unknown,
  onlyMirrorAndPivot?: boolean,
) => Promise<CopyRecord[]>;

/** An extrusion of faces or polygons, from its preview to the changed solid. */
export interface FaceExtrusion {
  enableInteractiveExtrusion(mesh: Mesh, ids: Ids, path?: SceneObject): Promise<void>;
  /** Answers the distance so far. */
  updateInteractiveExtrusion(step: number): number;
  finalizeInteractiveExtrusion(
    mesh: Mesh,
    keepSelection?: boolean,
    progress?: WorkProgress,
    skipCut?: boolean,
    skipReselect?: boolean,
  ): Promise<boolean>;
  updateExtrusionFlags(...flags: [...ExtrusionFlags, useFaceNormals: boolean]): void;
  getVertexNormalCheck(): boolean;
  getSideExtrusionCheck(): boolean;
  getIndividualCheck(): boolean;
  getJoinedCheck(): boolean;
  getDuplicatedCheck(): boolean;
  cleanGeometryHolder(): void;
}

/** A solid made of some polygons of another one, and the slots of its materials. */
export interface PolygonCopy {
  geometry: Geometry;
  materialMaps: Uint8Array;
  materialColors: Float32Array;
  materialParameters: Float32Array;
}

/** Extrudes, deletes and copies the picked polygons of a solid. */
export interface PolygonTransformationService extends FaceExtrusion {
  deletePolygons(polygonIds: Ids, skipUndo?: boolean, skipSceneGraphRefresh?: boolean): Promise<void>;
  removePolygonsFromGeometry(mesh: Mesh, polygonIds: Ids): Promise<void>;
  duplicatePolygons: DuplicateElements;
  copyPolygonsBasedOnIndices(mesh: Mesh, polygonIds: Ids): PolygonCopy;
}

declare module '../core/services' {
  interface ServiceMap {
    polygonTransformationService: PolygonTransformationService;
  }
}
