import { Services } from '../core/services';
import type { FaceTransformationService } from '../edit/faceTransformationService';
import { standIn } from './standIn';

/** Parts of objects can't be picked yet, so there is nothing to work on. */
Services.addFactory('faceTransformationService', () =>
  standIn<FaceTransformationService>('faceTransformationService', {}),
);
