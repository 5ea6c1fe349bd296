import { type Intersection, type Object3D, Raycaster } from 'three';
import { Services } from '../../core/services';
import type { MainService } from '../mainService';
import type { PointerLike } from '../pointer/interactionService';
import { offsetOf } from '../pointer/pointerOffset';

/** Casts rays from the pointer into the scene. */
export class ObjectPicking {
  readonly #main: MainService;
  readonly #raycaster = new Raycaster();

  constructor(main: MainService) {
    this.#main = main;
  }

  /** Nearest first. */
  cast(event: PointerLike, objects?: Object3D | readonly Object3D[], recursive = true): Intersection[] {
    if (!objects) return [];
    this.#aim(event);
    return this.#raycaster.intersectObjects('length' in objects ? [...objects] : [objects], recursive);
  }

  pick(event: PointerLike, container: Object3D): Intersection | undefined {
    const visible = container.children.filter((child) => child.visible);
    return this.cast(event, visible, false)[0];
  }

  #aim(event: PointerLike): void {
    const { x, y } = offsetOf(Services.uiHelper, event);
    const camera = this.#main.getViewport().getActiveCamera(x, y);
    const pointer = Services.rendererService.scaleMousePosition3D(event, camera, undefined, true);
    const { ray, params } = this.#raycaster;
    this.#raycaster.camera = camera;
    params.Line.threshold = this.#main.getLinePrecision();
    if (camera.inPerspectiveMode) {
      this.#raycaster.near = camera.near;
      this.#raycaster.far = camera.far;
      ray.origin.setFromMatrixPosition(camera.matrixWorld);
      ray.direction.copy(pointer).unproject(camera).sub(ray.origin).normalize();
      return;
    }
    // A parallel view shows what lies behind its camera as well, so the ray starts where the picture does.
    const reach = 10 * camera._workspaceSize + camera.position.length();
    this.#raycaster.near = 0;
    this.#raycaster.far = Number.POSITIVE_INFINITY;
    ray.direction.set(0, 0, -1).transformDirection(camera.matrixWorld);
    ray.origin.copy(pointer).unproject(camera).addScaledVector(ray.direction, -reach);
  }
}
