import { Services } from '../core/services';
import type { DrawingService } from '../drawing/drawingService';
import { standIn } from './standIn';

/** Nothing is being drawn. */
Services.addFactory('drawingService', () =>
  standIn<DrawingService>('drawingService', {
    pickPoints: () => {},
    getBasicDrawingVisiblePlanes: () => [],
  }),
);
