/*
 * Shows a light's pose as a pivot whose local X axis points at the target, and lets transform
 * controls move or turn it. `show` puts a pose in, and `readPose` derives one from the pivot when
 * a drag ends. In between, pointer moves keep the controls on the view under the pointer, and
 * filters hold back the camera's own drag.
 */
import { BufferGeometry, Line, LineBasicMaterial, Object3D, Vector3, Vector4 } from 'three';
import { TransformControls } from 'three/addons/controls/TransformControls.js';
import { Services } from '../core/services';
import type { Point } from './contracts';

const X_AXIS = new Vector3(1, 0, 0);
const LINE_COLOR = 0x333333;

export interface LightPose {
  position: Point;
  target: Point;
}

/**
 * `toFixed` returns text, which the plus sign turns back into a number: 1.239 becomes 1.24.
 */
export const roundPoint = ({ x, y, z }: Point): Point => ({ x: +x.toFixed(2), y: +y.toFixed(2), z: +z.toFixed(2) });

/** Handles in the view that move a light, or turn it towards its target. */
export class LightGizmo {
  readonly #pivot = new Object3D();
  readonly #line: Line<BufferGeometry, LineBasicMaterial>;
  readonly #controls: TransformControls;
  readonly #listeners = new AbortController();
  /**
   * A rotation holds only a direction, so the target's distance is kept here for `readPose`.
   */
  #distance = 1;
  #endDrag: (() => void) | undefined;

  constructor(onChange: (pose: LightPose) => void) {
    const { mainService, cameraService, rendererService } = Services;
    const { canvas } = rendererService;
    const ends = [new Vector3(), X_AXIS.clone().multiplyScalar(mainService.getGridSize())];
    this.#line = new Line(new BufferGeometry().setFromPoints(ends), new LineBasicMaterial({ color: LINE_COLOR }));
    this.#line.name = 'rotation';
    this.#pivot.add(this.#line);
    // Capturing lets this run before the controls' own pointer handling, which then already has
    // the right camera.
    canvas.addEventListener('pointermove', (event) => this.#followView(event), {
      capture: true,
      signal: this.#listeners.signal,
    });
    this.#controls = new TransformControls(cameraService.getCamera(), canvas).attach(this.#pivot);
    this.#controls.addEventListener('mouseDown', () => this.#keepCameraStill());
    this.#controls.addEventListener('mouseUp', () => {
      this.#endDrag?.();
      onChange(this.readPose());
    });
    mainService.getSceneHelpers().add(this.#pivot, this.#controls.getHelper());
  }

  show({ position, target }: LightPose, mode: 'translate' | 'rotate', hasTarget: boolean): void {
    // During a drag the pivot belongs to the pointer; an update from outside would pull it away.
    if (this.#controls.dragging) return;
    const aim = new Vector3().copy(target).sub(position);
    this.#distance = aim.length();
    this.#pivot.position.copy(position);
    // A target at the light's own position gives no direction, so the pivot then stays unrotated.
    this.#pivot.quaternion.setFromUnitVectors(X_AXIS, this.#distance > 0 ? aim.normalize() : X_AXIS);
    this.#line.visible = hasTarget;
    this.#controls.setMode(mode);
  }

  dispose(): void {
    // The gizmo can be disposed of in the middle of a drag, before `mouseUp` has called this.
    this.#endDrag?.();
    this.#listeners.abort();
    this.#pivot.removeFromParent();
    this.#controls.getHelper().removeFromParent();
    this.#controls.dispose();
    this.#line.geometry.dispose();
    this.#line.material.dispose();
  }

  readPose(): LightPose {
    const { position, quaternion } = this.#pivot;
    // With a distance of 5 and no rotation, a light at (2, 0, 1) gets the target (7, 0, 1).
    const target = X_AXIS.clone().applyQuaternion(quaternion).multiplyScalar(this.#distance).add(position);
    return { position: roundPoint(position), target: roundPoint(target) };
  }

  /** The view under the pointer: the controls take a press before that makes its view the active one. */
  #followView(event: PointerEvent): void {
    const viewport = Services.mainService.getViewport();
    const { x, y } = Services.uiHelper.getOffset(event);
    const view = viewport.views[viewport.getVieportIndexFromMouseClick(x, y)] ?? viewport.activeView;
    const { width, height } = viewport;
    this.#controls.camera = view.camera;
    // Views are measured from the top, the controls' viewport from the bottom. A view with top 0
    // and height 0.5 has its bottom at 0.5, which is 400 in a viewport 800 high.
    const bottom = 1 - view.top - view.height;
    this.#controls.viewport = new Vector4(view.left * width, bottom * height, view.width * width, view.height * height);
  }

  /** The handle's pointer event comes before the mouse event that would start the camera's drag, or a selection. */
  #keepCameraStill(): void {
    this.#endDrag = Services.interactionService.attachGizmoFilters({
      mousedown: (event, context) => {
        context.startInteractionWithPreparedHandlerUsingEvent(event, 'lightGizmo', {
          mouseup: (_event, handler) => {
            handler.completeInteractionAndDetachHandler();
            // While another button is still down, the pointer itself counts as pressed.
            this.#controls.pointerUp(null);
          },
          mouseout: (_event, handler) => handler.completeInteractionAndDetachHandler(),
        });
      },
      // The finger that rests on the handle is one of two that turn the view.
      touchstart: () => {
        // Restores the pose from the drag's start. This has to precede `pointerUp`, because
        // `reset` works only while dragging; the `mouseUp` that follows then reports the restored
        // pose.
        this.#controls.reset();
        this.#controls.pointerUp(null);
      },
    });
  }
}
