/*
 * Adds the selection rectangle to the service map and registers one that is neither usable, active
 * nor being drawn. The methods share no state, so toggling or resizing it does not alter those
 * answers.
 */
import { Services } from '../core/services';
import { standIn } from './standIn';

/** The rectangle with which objects are selected. */
interface PendingSelectionCanvasService {
  setUpcanvas(): void;
  updateDimensions(width: number, height: number): void;
  /** A rectangle is being drawn. */
  isSelectingRegion(): boolean;
  /**
   * Tells whether the rectangle may be used at all, apart from whether it is switched on.
   */
  canUseMarqueeSelection(): boolean;
  isMarqueeSeleSelectionActive(): boolean;
  toggleMarqueeSelection(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    selectionCanvasService: PendingSelectionCanvasService;
  }
}

Services.addFactory('selectionCanvasService', () =>
  standIn<PendingSelectionCanvasService>('selectionCanvasService', {
    setUpcanvas: () => {},
    updateDimensions: () => {},
    isSelectingRegion: () => false,
    // False lets code that asks first skip the rectangle.
    canUseMarqueeSelection: () => false,
    isMarqueeSeleSelectionActive: () => false,
    toggleMarqueeSelection: () => {},
  }),
);
