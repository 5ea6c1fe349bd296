/*
 * Registers a material selection that stays empty: clearing and populating do nothing, and each
 * request for ids gets a new empty array.
 */
import { Services } from '../core/services';
import type { MaterialSelectionService } from '../selection/materialSelectionService';
import { standIn } from './standIn';

/** Nothing of that kind is picked. */
Services.addFactory('materialSelectionService', () =>
  standIn<MaterialSelectionService>('materialSelectionService', {
    deselectMaterials: () => {},
    clearHighlight: () => {},
    populateMaterialPickingMode: () => {},
    getMaterialIds: () => [],
  }),
);
