/*
 * Adds reshaping to the service map and registers a version that binds no events and keeps no
 * measurements, so enabling and clearing may come in whatever order.
 */
import { Services } from '../core/services';
import { standIn } from './standIn';

/** Reshapes objects by the points of their edges. */
interface PendingReshapeService {
  enableEvents(): void;
  clearEventsAndMeasurements(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    reshapeService: PendingReshapeService;
  }
}

Services.addFactory('reshapeService', () =>
  standIn<PendingReshapeService>('reshapeService', {
    enableEvents() {},
    clearEventsAndMeasurements() {},
  }),
);
