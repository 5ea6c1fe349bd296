import { Services } from '../../core/services';
import { dispatchByKind } from '../../tools/kindDispatcher';
import type { ToolImplementation } from '../../tools/toolImplementation';

declare module '../../core/services' {
  interface ServiceMap {
    /** Simplify. */
    simplifyService: ToolImplementation;
  }
}

Services.addFactory('simplifyService', () =>
  dispatchByKind(
    () => Services.simplifyMeshService,
    () => Services.simplifyProfileService,
  ),
);
