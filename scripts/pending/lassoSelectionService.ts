/*
 * Adds the lasso selection to the service map and registers one that is neither usable nor active.
 * Its methods share no state: toggling it, in whatever mode, or resizing it leaves both answers
 * false.
 */
import { Services } from '../core/services';
import { standIn } from './standIn';

/** The loop with which objects are selected. */
interface PendingLassoSelectionService {
  setUpcanvas(): void;
  updateDimensions(width: number, height: number): void;
  canUseLassoSelection(): boolean;
  isLassoSeleSelectionActive(): boolean;
  toggleLassoSelection(mode?: boolean | 'full' | 'partial' | 'path'): void;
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
    // False here lets code that asks first take its path without a lasso.
    canUseLassoSelection: () => false,
    isLassoSeleSelectionActive: () => false,
    toggleLassoSelection: () => {},
  }),
);
