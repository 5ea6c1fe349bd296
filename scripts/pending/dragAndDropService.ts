/*
 * Registers a dragAndDropService that ignores shapes, limits and mouse events, and answers that
 * the mouse has not moved.
 */
import { Services } from '../core/services';
import type { DragAndDropService } from '../selection/dragAndDropService';
import { standIn } from './standIn';

const nothing = () => undefined;

Services.addFactory('dragAndDropService', () =>
  standIn<DragAndDropService>('dragAndDropService', {
    setShape: nothing,
    setShapeParam: nothing,
    setLimits: nothing,
    onMouseHover: nothing,
    onMouseUp: nothing,
    cancel: nothing,
    getMouseMoved: () => false,
  }),
);
