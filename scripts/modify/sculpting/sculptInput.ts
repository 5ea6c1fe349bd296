import type { SculptApp, SculptPointer } from '../../../kernel/sculpt/sculptApp';
import { Services } from '../../core/services';

const SUBSCRIBER = 'sculpting/sculptInput';

function pointerOf({ clientX, clientY }: { clientX: number; clientY: number }): SculptPointer {
  const { left, top } = Services.rendererService.canvas.getBoundingClientRect();
  return { x: clientX - left, y: clientY - top };
}

/** Hands the pointer to the brushes while `isReady`; what they don't want turns the view. Answers the way back. */
export function attachSculptInput(app: SculptApp, isReady: () => boolean): () => void {
  const { interactionService, objectSelectionService, eventManagerService } = Services;
  const { CameraTransformed } = eventManagerService.Transformation;
  const listening = new AbortController();
  const isPressed = () => app._action !== 'NOTHING';
  let isOverView = false;

  objectSelectionService.detachPickingEvents();
  const detachFilters = interactionService.attachToolFilters({
    mousedown(event, context) {
      if (isReady() && app.onDeviceDown(pointerOf(event))) context.markEventHandled();
      else context.invokeLayerFilter('CAMERA', 'mousedown', event, true);
    },
    mousemove(event, context) {
      isOverView = true;
      if (isReady()) app.onDeviceMove(pointerOf(event));
      if (isPressed()) context.markEventHandled();
    },
    mouseout() {
      isOverView = false;
      if (!isPressed()) app._visuals.visible = false;
    },
  });
  // The button may be released anywhere, or never within this window.
  const { signal } = listening;
  const release = (event: MouseEvent) => event.button === 0 && app.onDeviceUp(pointerOf(event));
  window.addEventListener('mouseup', release, { capture: true, signal });
  window.addEventListener('touchend', () => app.onDeviceUp(), { capture: true, signal });
  window.addEventListener('blur', () => app.onDeviceUp(), { signal });
  CameraTransformed.subscribe(SUBSCRIBER, () => isOverView && isReady() && app.updateSelectionVisuals());

  return () => {
    listening.abort();
    CameraTransformed.unsubscribe(SUBSCRIBER);
    detachFilters();
    objectSelectionService.attachPickingEvents();
  };
}
