import type { Vector3 } from 'three';
import { placeCamera } from '../../../../kernel/scene/cameraSteps';
import { LAYOUT_ROOM } from '../../../../kernel/uv/outlines';
import { Services } from '../../../core/services';

/** New views take this long to be laid out. */
const TIME_TO_LAY_OUT = 500;

interface Standpoint {
  position: Vector3;
  lookAt: Vector3;
  zoom: number;
  isInPerspective: boolean;
}

function showViews(amount: number, isBorrowed = false): void {
  Services.mainService.setViewportAmount(amount, isBorrowed);
  Services.eventManagerService.viewAmountChanged();
}

/** Shows the layout beside the model, and afterwards the views as they were. */
export class LayoutView {
  readonly #standpoints: Standpoint[];
  readonly #timer: ReturnType<typeof setTimeout>;

  constructor() {
    const { cameraService, mainService, viewportService } = Services;
    this.#standpoints = mainService.getViewport().views.map(({ camera }) => ({
      position: camera.position.clone(),
      lookAt: camera._lookAt.clone(),
      zoom: camera.zoom,
      isInPerspective: camera.inPerspectiveMode,
    }));
    showViews(2, true);
    const { camera } = mainService.getViewport().views[0];
    camera._workspaceSize = Math.max(LAYOUT_ROOM, camera._workspaceSize);
    this.#timer = setTimeout(() => {
      cameraService.resetCamera(true, 0);
      cameraService.focusOnSide('top', 0, true);
      cameraService.focusOnSide('topFrontRight', 1);
    }, TIME_TO_LAY_OUT);
    viewportService.setUVUnwrappingMode(true);
    mainService.getSurroundingBox().visible = false;
  }

  leave(): void {
    const { cameraService, mainService, viewportService } = Services;
    clearTimeout(this.#timer);
    viewportService.setUVUnwrappingMode(false);
    mainService.getScene().visible = true;
    mainService.getSurroundingBox().visible = true;
    showViews(this.#standpoints.length);
    for (const [index, { position, lookAt, zoom, isInPerspective }] of this.#standpoints.entries()) {
      const { camera } = mainService.getViewport().views[index];
      if (camera.inPerspectiveMode !== isInPerspective)
        cameraService.setCameraMode(isInPerspective ? 'perspective' : 'orthographic', true, index);
      camera.zoom = zoom;
      placeCamera(camera, position, lookAt);
    }
  }
}
