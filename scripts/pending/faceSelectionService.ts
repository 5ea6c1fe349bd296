/*
 * Registers a face selection that stays empty: the clearing calls do nothing, each request for ids
 * gets a new empty array, and the question whether all faces are selected is answered with false.
 */
import { Services } from '../core/services';
import type { FaceSelectionService } from '../selection/faceSelectionService';
import { standIn } from './standIn';

/** Nothing of that kind is picked. */
Services.addFactory('faceSelectionService', () =>
  standIn<FaceSelectionService>('faceSelectionService', {
    deselectFaces: () => {},
    clearHighlight: () => {},
    clearLoopSelection: () => {},
    populateFindFacePickingMode: () => {},
    getFaceIds: () => [],
    areAllFacesSelected: () => false,
  }),
);
