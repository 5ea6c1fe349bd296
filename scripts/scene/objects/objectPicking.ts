import { type Intersection, type Object3D, type Ray, Raycaster } from 'three';
import { THREEkv } from '../../../kernel/base/namespace';
import { Services } from '../../core/services';
import type { MainService } from '../mainService';
import type { PointerLike } from '../pointer/interactionService';
import { offsetOf } from '../pointer/pointerOffset';

/** As much farther from the pointer as this part of the precision is as good as equal. */
const EQUAL_PART = 0.25;

/** A line is met from some way off. Of sketches in front of all else, the one that the pointer is on comes first. */
function putPointedLineFirst(hits: Intersection[], ray: Ray, precision: number): Intersection[] {
  const firstOther = hits.findIndex(({ object }) => !(object instanceof THREEkv.Profile));
  const lines = firstOther < 0 ? hits : hits.slice(0, firstOther);
  if (lines.length < 2) return hits;
  const missOf = ({ point }: Intersection) => Math.round(ray.distanceToPoint(point) / (EQUAL_PART * precision));
  return [...lines.toSorted((one, other) => missOf(one) - missOf(other)), ...hits.slice(lines.length)];
}

/** Casts rays from the pointer into the scene. */
export class ObjectPicking {
  readonly #main: MainService;
  readonly #raycaster = new Raycaster();

  constructor(main: MainService) {
    this.#main = main;
  }

  /** Nearest first, but for lines beside the pointer. */
  cast(event: PointerLike, objects?: Object3D | readonly Object3D[], recursive = true): Intersection[] {
    if (!objects) return [];
    this.#aim(event);
    const hits = this.#raycaster.intersectObjects('length' in objects ? [...objects] : [objects], recursive);
    return putPointedLineFirst(hits, this.#raycaster.ray, this.#main.getLinePrecision());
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
