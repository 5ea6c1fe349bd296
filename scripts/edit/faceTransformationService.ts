import type { Ids, Mesh } from '../../kernel/geometry/contracts';
import type { DuplicateElements, FaceExtrusion } from './polygonTransformationService';

/** Extrudes, deletes and copies the picked faces of a solid. */
export interface FaceTransformationService extends FaceExtrusion {
  deleteFaces(faceIds: Ids, skipUndo?: boolean, skipSceneGraphRefresh?: boolean): Promise<void>;
  removeFacesFromGeometry(mesh: Mesh, faceIds: Ids): Promise<void>;
  duplicateFaces: DuplicateElements;
}

declare module '../core/services' {
  interface ServiceMap {
    faceTransformationService: FaceTransformationService;
  }
}
