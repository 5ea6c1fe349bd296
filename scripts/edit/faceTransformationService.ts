import type { Ids, Mesh } from '../../kernel/geometry/contracts';
import { compactInPlace, copyWithoutFaces } from '../../kernel/region/subsets';
import { Services } from '../core/services';
import { createFaceExtrusion, type FaceExtrusion } from './extrusion/faceExtrusion';
import type { DuplicateElements } from './polygonTransformationService';
import { deleteFaces } from './regionDeletion';
import { duplicateFaces } from './regionDuplication';

/** Extrudes, deletes and copies the picked faces of a solid. */
interface FaceTransformationService extends FaceExtrusion {
  deleteFaces(faceIds: Ids, skipUndo?: boolean, skipSceneGraphRefresh?: boolean): Promise<void>;
  removeFacesFromGeometry(mesh: Mesh, faceIds: Ids): Promise<void>;
  duplicateFaces: DuplicateElements;
}

declare module '../core/services' {
  interface ServiceMap {
    faceTransformationService: FaceTransformationService;
  }
}

Services.addFactory(
  'faceTransformationService',
  (): FaceTransformationService => ({
    ...createFaceExtrusion('face'),
    deleteFaces,
    duplicateFaces,
    removeFacesFromGeometry: async (mesh, faces) => compactInPlace(mesh, copyWithoutFaces(mesh, faces)),
  }),
);
