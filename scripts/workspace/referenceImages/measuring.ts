import type { Vector3 } from 'three';
import type { PlaneName } from '../../../kernel/scene/planes';
import { Services } from '../../core/services';
import { type PointPicking, pickPoints } from '../../selection/pointPicking/pickPoints';
import { drawLine, showMarker } from '../../selection/pointPicking/pointMarkers';
import { keepPlace } from './handleDrags';
import type { PlacedImage } from './placement';

const SUBSCRIBER = 'referenceImageMeasuring';

/** Two points on a plane of the grid say how long something in a picture is, and a typed length how long it is to be. */
export class Measuring {
  readonly image: PlacedImage;
  readonly #place: (image: PlacedImage) => void;
  #picking: PointPicking | undefined;
  #fixed: Vector3 | undefined;
  #tip: Vector3 | undefined;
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
    if (!this.#fixed || !this.#tip || !(length > 0)) return;
    const { _data: data } = this.image;
    const factor = length / this.#length;
    this.#length = length;
    for (const axis of ['x', 'y', 'z'] as const)
      data[axis] = this.#fixed[axis] - (this.#fixed[axis] - data[axis]) * factor;
    data.scale *= factor;
    this.#tip.sub(this.#fixed).setLength(length).add(this.#fixed);
    this.#showMeasure(this.#fixed, this.#tip);
    this.#place(this.image);
    keepPlace(this.image);
    Services.sceneUpdatesQueue.gridSettingsUpdated();
  }

  end(): void {
    // Hides what shows the measure, too.
    this.#picking?.stop();
    Services.eventManagerService.ApplicationTools.StateChanged.unsubscribe(SUBSCRIBER);
  }

  #showMeasure(from: Vector3, to: Vector3): void {
    const { _previewLine, _previewCube, _previewCube2 } = Services.mainService.getPreviewHelper();
    drawLine(_previewLine, from, to);
    showMarker(_previewCube2, from);
    showMarker(_previewCube, to);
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
        this.#tip = second.point.clone();
        this.#length = length;
        this.#showMeasure(first.point, second.point);
        measured(length);
      },
    });
  }
}
