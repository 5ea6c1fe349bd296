import { Services } from '../../core/services';
import { dispatchByKind } from '../../tools/kindDispatcher';
import type { ToolImplementation } from '../../tools/toolImplementation';

declare module '../../core/services' {
  interface ServiceMap {
    /** Round Corners. */
    subdivisionService: ToolImplementation;
  }
}

Services.addFactory('subdivisionService', () =>
  dispatchByKind(
    () => Services.subdivisionMeshService,
    () => Services.subdivisionProfileService,
  ),
);
