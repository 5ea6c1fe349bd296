import { type Intersection, Matrix3, type Object3D, Plane, Sphere } from 'three';
import { THREEkv } from '../../../kernel/base/namespace';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { MOST_REACH, PointerRay } from '../../../kernel/geometry/pointerRay';
import { Services } from '../../core/services';
import type { MainService } from '../mainService';
import type { PointerLike } from '../pointer/interactionService';
import { offsetOf } from '../pointer/pointerOffset';

/** As much farther from the pointer as this part of the reach is as good as equal. */
const EQUAL_PART = 0.25;

/** A line this part of the reach below a face still lies in it. */
const SUNK_PART = 0.01;

const normalMatrix = new Matrix3();
const facePlane = new Plane();
const bounds = new Sphere();

/** Sketches in front of all else. The ray meets a face before or behind the lines in it, as it happens to lean. */
function findFreeLines(hits: Intersection[], pointer: PointerRay): Intersection[] {
  const isLine = ({ object }: Intersection) => object instanceof THREEkv.Profile;
  const firstOther = hits.findIndex((hit) => !isLine(hit));
  if (firstOther < 0) return hits;
  const { face, object, point } = hits[firstOther];
  if (!face) return hits.slice(0, firstOther);
  facePlane.normal.copy(face.normal).applyNormalMatrix(normalMatrix.getNormalMatrix(object.matrixWorld));
  if (facePlane.normal.dot(pointer.ray.direction) > 0) facePlane.normal.negate();
  facePlane.setFromNormalAndCoplanarPoint(facePlane.normal, point);
  const isFree = ({ point, distance }: Intersection) =>
    facePlane.distanceToPoint(point) > -SUNK_PART * pointer.lineReachAt(distance);
  return hits.filter((hit, at) => isLine(hit) && (at < firstOther || isFree(hit)));
}

/** A line is met from some way off. Of sketches in front of all else, the one that the pointer is on comes first. */
function putPointedLineFirst(hits: Intersection[], pointer: PointerRay): Intersection[] {
  const lines = findFreeLines(hits, pointer);
  if (lines.length === 0) return hits;
  const missOf = ({ point, distance }: Intersection) =>
    Math.round(pointer.ray.distanceToPoint(point) / (EQUAL_PART * pointer.lineReachAt(distance)));
  const others = hits.filter((hit) => !lines.includes(hit));
  return [...lines.toSorted((one, other) => missOf(one) - missOf(other)), ...others];
}

/** Casts rays from the pointer into the scene. */
export class ObjectPicking {
  readonly #main: MainService;
  readonly #raycaster = new PointerRay();

  constructor(main: MainService) {
    this.#main = main;
  }

  /** Nearest first, but for lines beside the pointer. */
  cast(event: PointerLike, objects?: Object3D | readonly Object3D[], recursive = true): Intersection[] {
    if (!objects) return [];
    this.#aim(event);
    const hits = this.#raycaster.intersectObjects('length' in objects ? [...objects] : [objects], recursive);
    return putPointedLineFirst(hits, this.#raycaster);
  }

  /** Without those that the pointer misses by far, as their bounds tell. */
  listNearby<Target extends SceneObject>(event: PointerLike, objects: readonly Target[]): Target[] {
    this.#aim(event);
    const { ray } = this.#raycaster;
    return objects.filter(({ geometry, matrixWorld }) => {
      if (!geometry.boundingSphere) return true;
      bounds.copy(geometry.boundingSphere).applyMatrix4(matrixWorld);
      const reach = MOST_REACH * this.#raycaster.pixelAt(ray.origin.distanceTo(bounds.center));
      return ray.distanceToPoint(bounds.center) < bounds.radius + reach;
    });
  }

  pick(event: PointerLike, container: Object3D): Intersection | undefined {
    const visible = container.children.filter((child) => child.visible);
    return this.cast(event, visible, false)[0];
  }

  #aim(event: PointerLike): void {
    const { x, y } = offsetOf(Services.uiHelper, event);
    const viewport = this.#main.getViewport();
    const camera = viewport.getActiveCamera(x, y);
    const { canvas, scaleMousePosition3D } = Services.rendererService;
    const pointer = scaleMousePosition3D(event, camera, undefined, true);
    const { ray, params } = this.#raycaster;
    const share = viewport.views.find((view) => view.camera === camera)?.height ?? 1;
    this.#raycaster.setPicture(camera, share * canvas.offsetHeight, !camera.inPerspectiveMode);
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
