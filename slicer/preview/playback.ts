import { Observable } from '../state/observables';
import type { GeometryBuilder } from './geometryBuilder';
import type { Renderer } from './renderer';
import type { Sliced } from './sliced';

export function formatPrintTime(seconds: number): string {
  const whole = Math.floor(seconds);
  const hours = Math.floor(whole / 3600);
  const rest = [Math.floor(whole / 60) % 60, whole % 60].map((part) => String(part).padStart(2, '0'));
  return [...(hours > 0 ? [hours] : []), ...rest].join(':');
}

/** Replays a print. Position, switches and speed live in the builder and the view, and outlast it. */
export class Playback {
  readonly onChange = new Observable();
  isPlaying = false;
  /** The replay waits while the user holds the slider. */
  isDragging = false;
  #previousFrameTime: number | undefined;

  constructor(
    readonly renderer: Renderer,
    readonly sliced: Sliced,
    readonly builder: GeometryBuilder,
  ) {
    renderer.addAnimationFrame(this.#onFrame);
  }

  destructor(): void {
    this.renderer.removeAnimationFrame(this.#onFrame);
  }

  start(): void {
    this.isPlaying = true;
    this.setPosition(this.builder.pos === 1 ? 0 : this.builder.pos);
  }

  stop(): void {
    this.isPlaying = false;
    this.onChange.notify();
  }

  setPosition(share: number): void {
    this.#previousFrameTime = undefined;
    this.builder.setPos(share);
    this.#show();
  }

  setDragging(isDragging: boolean): void {
    this.isDragging = isDragging;
    this.#previousFrameTime = undefined;
  }

  setSpeed(speed: number): void {
    this.sliced.simulationSpeed = speed;
    this.onChange.notify();
  }

  setGrayout(isOn: boolean): void {
    this.builder.setGrayoutCompletedLayers(isOn);
    this.#show();
  }

  setShowTravel(isOn: boolean): void {
    this.builder.setShowTravel(isOn);
    this.#show();
  }

  #show(): void {
    this.renderer.render3D();
    this.onChange.notify();
  }

  readonly #onFrame = (): void => {
    if (!this.isPlaying || this.isDragging) return;
    const now = performance.now();
    const seconds = ((now - (this.#previousFrameTime ?? now)) / 1000) * this.sliced.simulationSpeed;
    this.#previousFrameTime = now;
    this.builder.setPos(Math.min(1, this.builder.pos + seconds / this.builder.timeTotal));
    this.isPlaying = this.builder.pos < 1;
    this.#show();
  };
}
