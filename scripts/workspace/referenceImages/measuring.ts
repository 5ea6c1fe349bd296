import type { Vector3 } from 'three';
import type { PlaneName } from '../../../kernel/scene/planes';
import { Services } from '../../core/services';
import { type PointPicking, pickPoints } from '../../selection/pointPicking/pickPoints';
import { keepPlace } from './handleDrags';
import type { PlacedImage } from './placement';

const SUBSCRIBER = 'referenceImageMeasuring';

/** Two points on a plane of the grid say how long something in a picture is, and a typed length how long it is to be. */
export class Measuring {
  readonly image: PlacedImage;
  readonly #place: (image: PlacedImage) => void;
  #picking: PointPicking | undefined;
  #fixed: Vector3 | undefined;
  #length = 0;

  constructor(
    image: PlacedImage,
    place: (image: PlacedImage) => void,
    measured: (length: number) => void,
    left: () => void,
  ) {
    this.image = image;
    this.#place = place;
    this.#pick(measured);
    Services.eventManagerService.ApplicationTools.StateChanged.subscribe(SUBSCRIBER, left);
  }

  /** The picture grows about the first point. */
  setLength(length: number): void {
    if (!this.#fixed || !(length > 0)) return;
    const { _data: data } = this.image;
    const factor = length / this.#length;
    this.#length = length;
    for (const axis of ['x', 'y', 'z'] as const)
      data[axis] = this.#fixed[axis] - (this.#fixed[axis] - data[axis]) * factor;
    data.scale *= factor;
    this.#place(this.image);
    keepPlace(this.image);
    Services.sceneUpdatesQueue.gridSettingsUpdated();
  }

  end(): void {
    this.#picking?.stop();
    Services.eventManagerService.ApplicationTools.StateChanged.unsubscribe(SUBSCRIBER);
  }

  #pick(measured: (length: number) => void): void {
    let plane: PlaneName | undefined;
    this.#picking = pickPoints({
      amount: 2,
      findTargets: () => ({ objects: [], gridPlane: plane }),
      onClick(point) {
        plane ??= point.plane;
      },
      onDone: ([first, second]) => {
        const length = Math.round(first.point.distanceTo(second.point) * 100) / 100;
        if (length === 0) {
          this.#pick(measured);
          return;
        }
        this.#fixed = first.point;
        this.#length = length;
        measured(length);
      },
    });
  }
}
