import { Services } from '../core/services';
import type { RegionTransformationService } from '../edit/regionTransformationService';
import { standIn } from './standIn';

/** Parts of objects can't be picked yet, so there is nothing to draw out or to delete. */
Services.addFactory('regionTransformationService', () =>
  standIn<RegionTransformationService>('regionTransformationService', {
    tryCalculateDeltaBasedOnIntersection: () => 0,
    updateInteractiveExtrusion: () => 0,
  }),
);
