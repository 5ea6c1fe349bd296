import { type Camera, MathUtils, Raycaster } from 'three';

/** From how many pixels away a line or a dot is met, whatever the precision in millimetres comes to there. */
const LEAST_REACH = 4;
export const MOST_REACH = 16;

/** A ray from the pointer into a picture of that camera. */
export class PointerRay extends Raycaster {
  /** In millimetres: everywhere in a parallel picture, a millimetre before the eye in any other. */
  #pixel = 0;
  #isParallel = false;

  /** The height is that of the picture, in pixels. */
  setPicture(camera: Camera, height: number, isParallel: boolean): void {
    this.camera = camera;
    this.#pixel = 2 / (camera.projectionMatrix.elements[5] * height);
    this.#isParallel = isParallel;
  }

  /** How long a pixel is at that distance from the ray's origin. */
  pixelAt(distance: number): number {
    return this.#isParallel ? this.#pixel : this.#pixel * distance;
  }

  /** How far beside the ray a thing without width may lie there, for that precision in millimetres. */
  reachAt(distance: number, precision: number): number {
    const pixel = this.pixelAt(distance);
    return MathUtils.clamp(precision, LEAST_REACH * pixel, MOST_REACH * pixel);
  }

  lineReachAt(distance: number): number {
    return this.reachAt(distance, this.params.Line.threshold);
  }
}
