/*
 * Registers a part selection that stays empty: selecting parts is ignored just as deselecting is,
 * so the id list remains empty and not all parts count as selected.
 */
import { Services } from '../core/services';
import type { PartSelectionService } from '../selection/partSelectionService';
import { standIn } from './standIn';

/** Nothing of that kind is picked. */
Services.addFactory('partSelectionService', () =>
  standIn<PartSelectionService>('partSelectionService', {
    deselectParts: () => {},
    selectParts: () => {},
    deselectPartsByIds: () => {},
    populateFindPartPickingMode: () => {},
    getPartIds: () => [],
    areAllPartsSelected: () => false,
  }),
);
