/*
 * Registers an edgeSelectionService with an empty selection: clearing calls have nothing to do,
 * and id queries give a new empty array each time.
 */
import { Services } from '../core/services';
import type { EdgeSelectionService } from '../selection/edgeSelectionService';
import { standIn } from './standIn';

/** Nothing of that kind is picked. */
Services.addFactory('edgeSelectionService', () =>
  standIn<EdgeSelectionService>('edgeSelectionService', {
    deselectEdges: () => {},
    clearHighlight: () => {},
    clearLoopSelection: () => {},
    populateFindEdgePickingMode: () => {},
    getEdgeIds: () => [],
    getSplineIds: () => [],
    getArcIds: () => [],
    // False even though no edge is left unselected.
    areAllEdgesSelected: () => false,
  }),
);
