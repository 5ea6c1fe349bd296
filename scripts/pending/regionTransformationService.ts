/*
 * Registers the region service with the shared deletion of selected regions, and with extrusion
 * methods that report no distance.
 */
import { Services } from '../core/services';
import { deleteSelectedRegions } from '../edit/regionDeletion';
import type { RegionTransformationService } from '../edit/regionTransformationService';
import { standIn } from './standIn';

/** Deletes and copies; nothing is drawn out yet. */
Services.addFactory('regionTransformationService', () =>
  standIn<RegionTransformationService>('regionTransformationService', {
    deleteSelectedRegions,
    // Zero keeps the result a number, so arithmetic on the delta works without a check for
    // undefined.
    tryCalculateDeltaBasedOnIntersection: () => 0,
    updateInteractiveExtrusion: () => 0,
  }),
);
