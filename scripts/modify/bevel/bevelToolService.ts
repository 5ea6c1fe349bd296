import { Services } from '../../core/services';
import { dispatchByKind } from '../../tools/kindDispatcher';
import type { ToolImplementation } from '../../tools/toolImplementation';

declare module '../../core/services' {
  interface ServiceMap {
    /** Chamfer and Fillet. */
    bevelToolService: ToolImplementation;
  }
}

Services.addFactory('bevelToolService', () =>
  dispatchByKind(
    () => Services.bevelMeshToolService,
    () => Services.bevelProfileService,
  ),
);
