import { Services } from '../../core/services';

/** In pixels; a press that moves less is a click. */
const LEAST_DRAG = 3;
/** Radians for a drag across the whole area, as on the canvas. */
const FULL_TURN = 6;
const FINE_SHARE = 0.1;

/** Turns the active view's camera while the pressed cube is dragged. The cube takes the pointer, so no cell is clicked. */
export function dragCamera(cube: HTMLElement, press: PointerEvent): void {
  const { cameraService, mainService, uiHelper, hotKeysService } = Services;
  const listeners = new AbortController();
  let last = press;
  const turn = (event: PointerEvent) => {
    const [x, y] = [event.clientX - last.clientX, event.clientY - last.clientY];
    if (last === press) {
      if (Math.max(Math.abs(x), Math.abs(y)) <= LEAST_DRAG) return;
      cube.setPointerCapture(event.pointerId);
      uiHelper.toggleCameraHelpersEvents(false);
    }
    last = event;
    const { width, height } = mainService.getViewport();
    const speed =
      cameraService.getCameraTransformationSpeed() * (hotKeysService.isPlatformModifierDown() ? FINE_SHARE : 1);
    cameraService.cameraRotate({ x: (x / width) * FULL_TURN * speed, y: (-y / height) * FULL_TURN * speed });
  };
  const end = () => {
    listeners.abort();
    uiHelper.toggleCameraHelpersEvents(true);
  };
  cameraService.setTmpRotationCenter();
  const { signal } = listeners;
  window.addEventListener('pointermove', turn, { signal });
  for (const name of ['pointerup', 'pointercancel', 'blur']) window.addEventListener(name, end, { signal });
}
