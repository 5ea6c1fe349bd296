import { Services } from '../core/services';
import type { VertexSelectionService } from '../selection/vertexSelectionService';
import { standIn } from './standIn';

/** Nothing of that kind is picked. */
Services.addFactory('vertexSelectionService', () =>
  standIn<VertexSelectionService>('vertexSelectionService', {
    deselectVertices() {
      const controller = Services.mainService.getTransformations();
      controller.clearRegionSelection();
      controller.setSelectionMode('object');
    },
    clearHighlight: () => {},
    clearLoopSelection: () => {},
    populateFindVertexPickingMode: () => {},
    getVertexIds: () => [],
    areAllVerticesSelected: () => false,
  }),
);
