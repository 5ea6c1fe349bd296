import { Services } from '../../core/services';
import type { ToolImplementation } from '../../tools/toolImplementation';

declare module '../../core/services' {
  interface ServiceMap {
    /** Simplify. */
    simplifyService: ToolImplementation;
  }
}

Services.addFactory('simplifyService', () => Services.simplifyMeshService);
