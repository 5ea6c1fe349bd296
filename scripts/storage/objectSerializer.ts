import type { LoadedObjectPackage } from '../../kernel/geometry/packages/objectPackage';
import { objectSerializer } from '../../kernel/geometry/packages/objectSerializer';
import { Services } from '../core/services';

export type { LoadedObjectPackage };

/** Objects as files, and back; also reads the older forms, a text and plain records. */
export type ObjectSerializer = typeof objectSerializer;

declare module '../core/services' {
  interface ServiceMap {
    objectSerializer: ObjectSerializer;
  }
}

Services.addConstant('objectSerializer', objectSerializer);
