import type { Vector3 } from 'three';
import type { KernelHit, SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { cornersOfFace, placeInScene } from '../../../kernel/geometry/meshElements';
import { Services } from '../../core/services';
import type { PointerLike } from '../../scene/pointer/interactionService';
import { moved, placesBeside } from '../../scene/pointer/placesBeside';

interface Corner {
  object: SceneObject;
  vertexId: number;
  point: Vector3;
  hit: KernelHit;
}

/** How far a hand may miss a corner, in pixels. */
const REACH = 6;
/** What lies further behind a corner than so many pixels would reach is no side of it. */
const DEPTH = 4 * REACH;
/** In pixels. */
const MISSES = [3, REACH];

/** Measures how far places of the scene show from the pointer, and how deep they lie. */
function createView(event: PointerLike) {
  const { uiHelper, mainService, rendererService } = Services;
  const { x, y } = uiHelper.getOffset(event as MouseEvent);
  const camera = mainService.getViewport().getActiveCamera(x, y);
  const place = (at: PointerLike) => rendererService.scaleMousePosition3D(at, camera, undefined, true);
  const pointer = place(event);
  const pixel = place(moved(event, { x: 1, y: 1 })).sub(pointer);
  return {
    distanceTo(point: Vector3): number {
      const shown = point.clone().project(camera).sub(pointer);
      return Math.hypot(shown.x / pixel.x, shown.y / pixel.y);
    },
    depthOf: (point: Vector3): number => -point.clone().applyMatrix4(camera.matrixWorldInverse).z,
    /** How long so many pixels are in the scene, as far away as the point. */
    lengthAt(point: Vector3, pixels: number): number {
      const shown = point.clone().project(camera);
      shown.x += pixel.x * pixels;
      return shown.unproject(camera).distanceTo(point);
    },
  };
}

/** A hand that means this point would be where the pointer is. */
export const isShownAt = (event: PointerLike, point: Vector3): boolean => createView(event).distanceTo(point) < REACH;

/**
 * The corner of a solid that the pointer just misses: it lies in front of whatever the pointer is on. Beside an outline
 * that would be something far behind, or the floor.
 */
export function findCornerBeside(
  event: PointerLike,
  cast: (event: PointerLike) => KernelHit | undefined,
): Corner | undefined {
  const hits = placesBeside(event, MISSES).flatMap((place) => cast(place) ?? []);
  if (hits.length === 0) return undefined;
  const view = createView(event);
  const behind = cast(event);
  const depthBehind = behind ? view.depthOf(behind.point) : Number.POSITIVE_INFINITY;
  let nearest: Corner | undefined;
  let least = REACH;
  for (const hit of hits) {
    const { object, faceIndex } = hit;
    if (!isMesh(object) || faceIndex === undefined) continue;
    for (const vertexId of cornersOfFace(object.geometry, faceIndex)) {
      const point = placeInScene(object, vertexId);
      const distance = view.distanceTo(point);
      if (distance >= least || depthBehind - view.depthOf(point) < view.lengthAt(point, DEPTH)) continue;
      least = distance;
      nearest = { object, vertexId, point, hit };
    }
  }
  return nearest;
}
