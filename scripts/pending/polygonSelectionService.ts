/*
 * Registers a polygon selection that stays empty: clearing and populating do nothing, each request
 * for ids gets a new empty array, and not all faces count as selected.
 */
import { Services } from '../core/services';
import type { PolygonSelectionService } from '../selection/polygonSelectionService';
import { standIn } from './standIn';

/** Nothing of that kind is picked. */
Services.addFactory('polygonSelectionService', () =>
  standIn<PolygonSelectionService>('polygonSelectionService', {
    deselectPolygons: () => {},
    clearHighlight: () => {},
    populateFindPolygonPickingMode: () => {},
    getPolygonIds: () => [],
    areAllFacesSelected: () => false,
  }),
);
