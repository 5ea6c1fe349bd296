import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import type { ToolImplementation } from '../../tools/toolImplementation';

declare module '../../core/services' {
  interface ServiceMap {
    /** Hands Magic Fix and Magic Blocks to the service for meshes, or to that for sketches. */
    magicFixService: ToolImplementation;
  }
}

Services.addFactory('magicFixService', (): ToolImplementation => {
  let variant: ToolImplementation | undefined;
  return {
    activate(tool, wasPaused) {
      const [object] = Services.threejsService.getSelectedObjects();
      variant = isMesh(object) ? Services.magicFixMeshService : Services.magicFixProfileService;
      return variant.activate?.(tool, wasPaused);
    },
    createUIModel: (tool) => variant?.createUIModel?.(tool) ?? {},
    parametersUpdated: (tool) => variant?.parametersUpdated?.(tool),
    saveChanges: (tool, callback) => variant?.saveChanges?.(tool, callback),
    cancelChanges: (tool) => variant?.cancelChanges?.(tool),
  };
});
