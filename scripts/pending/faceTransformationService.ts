/*
 * Registers the face service on top of the shared deletion and duplication functions, and builds
 * removal from two subset helpers.
 */
import { compactInPlace, copyWithoutFaces } from '../../kernel/region/subsets';
import { Services } from '../core/services';
import type { FaceTransformationService } from '../edit/faceTransformationService';
import { deleteFaces } from '../edit/regionDeletion';
import { duplicateFaces } from '../edit/regionDuplication';
import { standIn } from './standIn';

/** Deletes and copies; nothing is drawn out yet. */
Services.addFactory('faceTransformationService', () =>
  standIn<FaceTransformationService>('faceTransformationService', {
    deleteFaces,
    duplicateFaces,
    // The copy without the faces is finished before `compactInPlace` receives the mesh. Being
    // async, the method turns a throw from either helper into a rejection.
    removeFacesFromGeometry: async (mesh, faces) => compactInPlace(mesh, copyWithoutFaces(mesh, faces)),
  }),
);
