import { Services } from '../core/services';
import { standIn } from './standIn';

/** The loop with which objects are selected. */
interface PendingLassoSelectionService {
  setUpcanvas(): void;
  updateDimensions(width: number, height: number): void;
}

declare module '../core/services' {
  interface ServiceMap {
    lassoSelectionService: PendingLassoSelectionService;
  }
}

Services.addFactory('lassoSelectionService', () =>
  standIn<PendingLassoSelectionService>('lassoSelectionService', {
    setUpcanvas: () => {},
    updateDimensions: () => {},
  }),
);
