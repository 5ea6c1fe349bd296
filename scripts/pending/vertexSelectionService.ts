import { Services } from '../core/services';
import type { VertexSelectionService } from '../selection/vertexSelectionService';
import { standIn } from './standIn';

/** Nothing of that kind is picked. */
Services.addFactory('vertexSelectionService', () =>
  standIn<VertexSelectionService>('vertexSelectionService', {
    deselectVertices: () => {},
    clearHighlight: () => {},
    clearLoopSelection: () => {},
    populateFindVertexPickingMode: () => {},
    getVertexIds: () => [],
    areAllVerticesSelected: () => false,
  }),
);
