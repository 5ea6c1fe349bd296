/*
 * Registers a sharing service that answers undefined for whatever data it is given, without
 * reading it, so callers must handle a missing object.
 */
import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';

/** Objects that users hand to each other. */
interface PendingObjectSharing {
  deserialize(data: unknown): SceneObject | undefined;
}

declare module '../core/services' {
  interface ServiceMap {
    objectSharingService: PendingObjectSharing;
  }
}

Services.addFactory('objectSharingService', () => ({ deserialize: () => undefined }));
