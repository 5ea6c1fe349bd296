import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { standIn } from './standIn';

/** Writes objects in the formats of other programs. */
interface PendingExport {
  export(objects: readonly SceneObject[], format: string, name: string): Promise<Record<string, BlobPart>>;
}

declare module '../core/services' {
  interface ServiceMap {
    assimpService: PendingExport;
  }
}

Services.addFactory('assimpService', () => standIn<PendingExport>('assimpService', {}));
