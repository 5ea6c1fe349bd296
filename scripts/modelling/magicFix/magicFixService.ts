import { Services } from '../../core/services';
import { dispatchByKind } from '../../tools/kindDispatcher';
import type { ToolImplementation } from '../../tools/toolImplementation';

declare module '../../core/services' {
  interface ServiceMap {
    /** Hands Magic Fix and Magic Blocks to the service for meshes, or to that for sketches. */
    magicFixService: ToolImplementation;
  }
}

Services.addFactory('magicFixService', () =>
  dispatchByKind(
    () => Services.magicFixMeshService,
    () => Services.magicFixProfileService,
  ),
);
