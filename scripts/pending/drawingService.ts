/*
 * Registers a drawingService that picks no points and offers no planes.
 */
import { Services } from '../core/services';
import type { DrawingService } from '../drawing/drawingService';
import { standIn } from './standIn';

/** Nothing is being drawn. */
Services.addFactory('drawingService', () => {
  // Shared by all calls, so a caller's change to it would show in later answers.
  const tooltips = { label1Tooltip: '', label2Tooltip: '', pointLabeltooltip: '' };
  return standIn<DrawingService>('drawingService', {
    pickPoints: () => {},
    getBasicDrawingVisiblePlanes: () => [],
    getLabelsTooltips: () => tooltips,
  });
});
