import { Services } from '../core/services';
import type { EdgeTransformationService } from '../edit/edgeTransformationService';
import { standIn } from './standIn';

/** Parts of objects can't be picked yet, so there is nothing to work on. */
Services.addFactory('edgeTransformationService', () =>
  standIn<EdgeTransformationService>('edgeTransformationService', {}),
);
