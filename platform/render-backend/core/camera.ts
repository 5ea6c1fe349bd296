import { Vector3 } from 'three';
import type { CameraDescription } from '../texts/sceneDescription';
import { Frame } from './directions';
import type { Sampler } from './sampler';

/** A thin lens. */
export class Camera {
  readonly #description: CameraDescription;
  /** Up, right and forwards. */
  readonly #frame: Frame;
  readonly #window: readonly number[];
  readonly #lens = new Vector3();

  constructor(description: CameraDescription, aspect: number) {
    const { origin, target, up, fieldOfView, screenWindow } = description;
    const forwards = new Vector3(...target).sub(new Vector3(...origin)).normalize();
    if (forwards.lengthSq() === 0) forwards.set(0, 1, 0);
    const [halfWidth, halfHeight] = aspect > 1 ? [aspect, 1] : [1, 1 / aspect];
    const whole = [-halfWidth, halfWidth, -halfHeight, halfHeight];
    this.#description = description;
    this.#frame = new Frame().along(forwards, new Vector3(...up));
    this.#window = (screenWindow ?? whole).map((edge) => edge * Math.tan(fieldOfView / 2));
  }

  /** The ray through a place of the film, given in shares from its bottom left corner. */
  aim(across: number, upwards: number, sampler: Sampler, origin: Vector3, direction: Vector3): void {
    const { lensRadius, focalDistance } = this.#description;
    const edges = this.#window;
    direction.set(edges[2] + (edges[3] - edges[2]) * upwards, edges[0] + (edges[1] - edges[0]) * across, 1);
    origin.fromArray(this.#description.origin);
    if (lensRadius > 0 && focalDistance > 0) {
      const radius = lensRadius * Math.sqrt(sampler.advance().u);
      const angle = 2 * Math.PI * sampler.v;
      const lens = this.#lens.set(radius * Math.cos(angle), radius * Math.sin(angle), 0);
      direction.multiplyScalar(focalDistance).sub(lens);
      origin.add(this.#frame.toWorld(lens, lens));
    }
    this.#frame.toWorld(direction, direction).normalize();
  }
}
