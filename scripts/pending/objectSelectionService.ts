/*
 * Adds object picking to the service map and registers a version whose attach call binds no
 * events, so startup code may call it repeatedly without effect.
 */
import { Services } from '../core/services';
import { standIn } from './standIn';

/** Picks objects under the pointer. */
interface PendingObjectSelectionService {
  attachPickingEvents(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    objectSelectionService: PendingObjectSelectionService;
  }
}

Services.addFactory('objectSelectionService', () =>
  standIn<PendingObjectSelectionService>('objectSelectionService', {
    attachPickingEvents: () => {},
  }),
);
