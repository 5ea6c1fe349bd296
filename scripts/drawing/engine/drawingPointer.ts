import { isClick } from '../../../kernel/base/clicks';
import type { Drawing } from '../../../kernel/drawing/drawing';
import type { DrawingPlane } from '../../../kernel/drawing/drawingPlane';
import { Services } from '../../core/services';
import type { PointerLike } from '../../scene/pointer/interactionService';
import { explainEdgeOnPlanes } from '../edgeOnPlanes';

/** Hands the pointer to a drawing; where there is nothing to draw on, it turns the view. Answers the way back. */
export function attachDrawingPointer(drawing: Drawing, planes: readonly DrawingPlane[]): () => void {
  const { interactionService, objectSelectionService } = Services;
  let isDrawing = false;
  let latest: PointerLike | undefined;
  let frame = 0;
  let missed: PointerLike | undefined;

  const follow = () => {
    frame = 0;
    const event = latest;
    latest = undefined;
    if (event) drawing.hover(event);
  };
  /** What waits for the next frame comes first: the press goes on from there. */
  const catchUp = () => {
    cancelAnimationFrame(frame);
    follow();
  };

  objectSelectionService.detachPickingEvents();
  const detachFilters = interactionService.attachToolFilters({
    mousedown(event, context) {
      if (objectSelectionService.takeColorAt(event)) {
        context.markEventHandled();
        return;
      }
      catchUp();
      isDrawing = drawing.press(event);
      missed = isDrawing ? undefined : event;
      if (isDrawing) context.markEventHandled();
      else context.invokeLayerFilter('CAMERA', 'mousedown', event);
    },
    mousemove(event, context) {
      if (isDrawing) {
        // Each counts: those of a drag that had to wait come all at once.
        drawing.drag(event);
        context.markEventHandled();
        return;
      }
      latest = event;
      frame ||= requestAnimationFrame(follow);
    },
    mouseout() {
      if (!isDrawing) drawing.leave();
    },
  });
  const stopListening = interactionService.listenToReleases((event) => {
    if (!isDrawing) {
      drawing.releasedBeside(event);
      if (event && missed && isClick(event.clientX - missed.clientX, event.clientY - missed.clientY))
        explainEdgeOnPlanes(planes);
      missed = undefined;
      return;
    }
    isDrawing = false;
    drawing.release();
  });

  return () => {
    stopListening();
    cancelAnimationFrame(frame);
    detachFilters();
    objectSelectionService.attachPickingEvents();
  };
}
