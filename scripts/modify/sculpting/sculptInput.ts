import type { SculptApp, SculptPointer } from '../../../kernel/sculpt/sculptApp';
import { Services } from '../../core/services';
import type { PointerLike } from '../../scene/pointer/interactionService';
import { placesBeside } from '../../scene/pointer/placesBeside';

const SUBSCRIBER = 'sculpting/sculptInput';

/** Hands the pointer to the brushes while `isReady`; what they don't want turns the view. Answers the way back. */
export function attachSculptInput(app: SculptApp, isReady: () => boolean): () => void {
  const { interactionService, objectSelectionService, eventManagerService } = Services;
  const { CameraTransformed } = eventManagerService.Transformation;
  const isPressed = () => app._action !== 'NOTHING';
  let isOverView = false;
  /** From the pointer to what it is meant for, in pixels. */
  let miss = { x: 0, y: 0 };
  const pointerOf = ({ clientX, clientY }: { clientX: number; clientY: number }): SculptPointer => {
    const { left, top } = Services.rendererService.canvas.getBoundingClientRect();
    return { x: clientX - left + miss.x, y: clientY - top + miss.y };
  };
  /** Half of all presses on the outline fall beside it, where they would turn the view or clear the mask. */
  const aim = (event: PointerLike) => {
    miss = { x: 0, y: 0 };
    const meant = [event, ...placesBeside(event)].find((place) => app.isOnMesh(pointerOf(place))) ?? event;
    miss = { x: meant.clientX - event.clientX, y: meant.clientY - event.clientY };
    return pointerOf(event);
  };

  objectSelectionService.detachPickingEvents();
  const detachFilters = interactionService.attachToolFilters({
    mousedown(event, context) {
      if (isReady() && app.onDeviceDown(aim(event))) context.markEventHandled();
      else context.invokeLayerFilter('CAMERA', 'mousedown', event, true);
    },
    mousemove(event, context) {
      isOverView = true;
      if (isReady()) app.onDeviceMove(isPressed() ? pointerOf(event) : aim(event));
      if (isPressed()) context.markEventHandled();
    },
    mouseout() {
      isOverView = false;
      if (!isPressed()) app._visuals.visible = false;
    },
  });
  const stopListening = interactionService.listenToReleases((event) => app.onDeviceUp(event && pointerOf(event)));
  CameraTransformed.subscribe(SUBSCRIBER, () => isOverView && isReady() && app.updateSelectionVisuals());

  return () => {
    stopListening();
    CameraTransformed.unsubscribe(SUBSCRIBER);
    detachFilters();
    objectSelectionService.attachPickingEvents();
  };
}
