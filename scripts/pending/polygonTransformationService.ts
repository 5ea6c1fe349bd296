/*
 * Registers the polygon service from shared functions: deletion, duplication and copying are
 * passed through as they are, while removal chains two subset helpers.
 */
import { compactInPlace, copyPolygons, copyWithoutPolygons } from '../../kernel/region/subsets';
import { Services } from '../core/services';
import type { PolygonTransformationService } from '../edit/polygonTransformationService';
import { deletePolygons } from '../edit/regionDeletion';
import { duplicatePolygons } from '../edit/regionDuplication';
import { standIn } from './standIn';

/** Deletes and copies; nothing is drawn out yet. */
Services.addFactory('polygonTransformationService', () =>
  standIn<PolygonTransformationService>('polygonTransformationService', {
    deletePolygons,
    duplicatePolygons,
    copyPolygonsBasedOnIndices: copyPolygons,
    // The copy is made from the mesh before `compactInPlace` is given that same mesh; a failure in
    // either step rejects the promise.
    removePolygonsFromGeometry: async (mesh, polygons) => compactInPlace(mesh, copyWithoutPolygons(mesh, polygons)),
  }),
);
