import { Services } from '../../core/services';
import type { ToolImplementation } from '../../tools/toolImplementation';

declare module '../../core/services' {
  interface ServiceMap {
    /** Chamfer and Fillet. */
    bevelToolService: ToolImplementation;
  }
}

Services.addFactory('bevelToolService', () => Services.bevelMeshToolService);
