import type { View } from '../../kernel/scene/viewport';
import { Services } from '../core/services';
import { SimpleEvent } from '../core/simpleEvent';

/** How long the picture counts as changing after an input, a signal or a camera's move, in milliseconds. */
const AFTERGLOW = 2000;
const INPUTS = [
  'pointerdown',
  'pointermove',
  'pointerup',
  'wheel',
  'keydown',
  'keyup',
  'input',
  'click',
  'dragover',
  'drop',
  'resize',
];

/** One number that changes with the pose or the zoom of any of the views' cameras. */
function sumUpCameras(views: readonly View[]): number {
  let sum = 0;
  for (const { camera } of views) {
    const { position: p, quaternion: q } = camera;
    sum = sum * 1.1 + p.x + 1.3 * p.y + 1.7 * p.z + 2.3 * q.x + 2.9 * q.y + 3.1 * q.z + 3.7 * camera.zoom;
  }
  return sum;
}

/** Knows whether the picture is likely to be changing, so that an editor nobody touches lets the computer rest. */
export class ViewActivity {
  #stirredAt = performance.now();
  #cameras = 0;
  #filmPlays = false;
  #tutorialPlays = false;
  readonly #wake: () => void;

  /** `wake` hears of everything that may change the picture. */
  constructor(wake: () => void) {
    this.#wake = wake;
    SimpleEvent.onBroadcast = this.stir;
    for (const type of INPUTS) window.addEventListener(type, this.stir, { capture: true, passive: true });
    const { ApplicationTools, Tutorial } = Services.eventManagerService;
    ApplicationTools.StateChanged.subscribe('scene/viewActivity', (_typeId, toolId) => {
      this.#filmPlays = toolId === 'playAnimation';
    });
    Tutorial.TutorialPlayingStatusChanged.subscribe('scene/viewActivity', () => {
      this.#tutorialPlays = Services.tutorialModeService.isTutorialMode();
    });
  }

  readonly stir = (): void => {
    this.#stirredAt = performance.now();
    this.#wake();
  };

  isLively(now: number, views: readonly View[]): boolean {
    const cameras = sumUpCameras(views);
    if (!Object.is(cameras, this.#cameras)) this.#stirredAt = now;
    this.#cameras = cameras;
    if (this.#filmPlays || this.#tutorialPlays) return true;
    return now - this.#stirredAt < AFTERGLOW;
  }
}
