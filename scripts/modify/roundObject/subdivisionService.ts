import { Services } from '../../core/services';
import type { ToolImplementation } from '../../tools/toolImplementation';

declare module '../../core/services' {
  interface ServiceMap {
    /** Round Corners. */
    subdivisionService: ToolImplementation;
  }
}

Services.addFactory('subdivisionService', () => Services.subdivisionMeshService);
