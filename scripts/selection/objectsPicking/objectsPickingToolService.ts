import { Services } from '../../core/services';
import type { ToolImplementation } from '../../tools/toolImplementation';

declare module '../../core/services' {
  interface ServiceMap {
    /** Selects objects; what the editor returns to from every other tool. */
    objectsPickingToolService: ToolImplementation;
  }
}

Services.addFactory('objectsPickingToolService', [
  'panelsManager',
  'objectTransformationsService',
  'toolsAPI',
  (panelsManager, transformations, toolsAPI) => ({
    async activate() {
      transformations.setMode('transformation');
      await transformations.setCurrentTransformationMode('none');
      const pending = toolsAPI.complexTransform.tryGetTool();
      if (!pending || pending.showUIAtSidebar()) panelsManager.hideTopToolUI(true);
      if (!pending?.showUIAtSidebar()) toolsAPI.hideSidebarTab();
    },
  }),
]);
