import { Services } from '../core/services';
import type { PolygonTransformationService } from '../edit/polygonTransformationService';
import { standIn } from './standIn';

/** Parts of objects can't be picked yet, so there is nothing to work on. */
Services.addFactory('polygonTransformationService', () =>
  standIn<PolygonTransformationService>('polygonTransformationService', {}),
);
