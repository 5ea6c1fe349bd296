import type { Geometry, Ids, Mesh } from '../../kernel/geometry/contracts';
import { compactInPlace, copyPolygons, copyWithoutPolygons } from '../../kernel/region/subsets';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { CopyOffsetSettings, CopyRecord } from '../scene/objects/objectCopying';
import { createFaceExtrusion, type FaceExtrusion } from './extrusion/faceExtrusion';
import { deletePolygons } from './regionDeletion';
import { duplicatePolygons } from './regionDuplication';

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

/** A solid made of some polygons of another one, and the slots of its materials. */
interface PolygonCopy {
  geometry: Geometry;
  materialMaps: Uint8Array;
  materialColors: Float32Array;
  materialParameters: Float32Array;
}

/** Extrudes, deletes and copies the picked polygons of a solid. */
interface PolygonTransformationService extends FaceExtrusion {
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

Services.addFactory(
  'polygonTransformationService',
  (): PolygonTransformationService => ({
    ...createFaceExtrusion('polygon'),
    deletePolygons,
    duplicatePolygons,
    copyPolygonsBasedOnIndices: copyPolygons,
    removePolygonsFromGeometry: async (mesh, polygons) => compactInPlace(mesh, copyWithoutPolygons(mesh, polygons)),
  }),
);
