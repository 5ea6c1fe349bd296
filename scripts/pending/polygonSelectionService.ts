import { Services } from '../core/services';

/** The polygons picked on one object. */
interface PendingPolygonSelection {
  getPolygonIds(): readonly number[];
}

declare module '../core/services' {
  interface ServiceMap {
    polygonSelectionService: PendingPolygonSelection;
  }
}

Services.addFactory('polygonSelectionService', () => ({
  getPolygonIds: () => [],
}));
