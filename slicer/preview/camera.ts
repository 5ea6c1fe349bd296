import CameraControls from 'camera-controls';
import {
  Box3,
  Matrix4,
  type PerspectiveCamera,
  Quaternion,
  Raycaster,
  Sphere,
  Spherical,
  Vector2,
  Vector3,
  Vector4,
} from 'three';
import { Observable } from '../state/observables';
import type { CanvasEvents } from './canvasEvents';

CameraControls.install({
  THREE: { Box3, Matrix4, Quaternion, Raycaster, Sphere, Spherical, Vector2, Vector3, Vector4 },
});

type EventType = keyof HTMLElementEventMap;

interface CameraHost {
  camera: PerspectiveCamera;
  domElement: HTMLElement;
  events: CanvasEvents;
  render3D(): void;
  addAnimationFrame(callback: () => void): void;
  removeAnimationFrame(callback: () => void): void;
}

const CAMERA_PRIORITY = 0;

/** The canvas as the controls see it: their handlers take their turn among the others, and consume what they get. */
function createEventSource({ domElement, events }: CameraHost): HTMLElement {
  const wrappers = new Map<EventListener, (event: Event) => boolean>();
  const source: Partial<HTMLElement> = {
    ownerDocument: domElement.ownerDocument,
    style: domElement.style,
    getBoundingClientRect: () => domElement.getBoundingClientRect(),
    setAttribute: () => {},
    removeAttribute: () => {},
    addEventListener(type: EventType, listener: EventListener) {
      const wrapper = (event: Event) => {
        listener(event);
        return true;
      };
      wrappers.set(listener, wrapper);
      events.add(type, wrapper, CAMERA_PRIORITY);
    },
    removeEventListener(type: EventType, listener: EventListener) {
      const wrapper = wrappers.get(listener);
      if (wrapper) events.remove(type, wrapper);
    },
  };
  return source as HTMLElement;
}

/** Moves the preview's camera; its places are in the scene's coordinates, with Y up. */
export class Camera {
  readonly camera: PerspectiveCamera;
  readonly cameraControls: CameraControls;
  readonly onChange = new Observable();
  readonly #host: CameraHost;
  readonly #homePosition = new Vector3();
  readonly #homeTarget = new Vector3();
  #lastFrame = performance.now();

  constructor(host: CameraHost) {
    this.#host = host;
    this.camera = host.camera;
    this.cameraControls = new CameraControls(host.camera, createEventSource(host));
    this.cameraControls.dollyToCursor = true;
    host.addAnimationFrame(this.#onFrame);
  }

  setPosition(x: number, y: number, z: number): void {
    this.#homePosition.set(x, y, z);
    void this.cameraControls.setPosition(x, y, z, false);
  }

  setTarget(x: number, y: number, z: number): void {
    this.#homeTarget.set(x, y, z);
    void this.cameraControls.setTarget(x, y, z, false);
  }

  resetCamera(): void {
    void this.cameraControls
      .normalizeRotations()
      .setLookAt(...this.#homePosition.toArray(), ...this.#homeTarget.toArray(), true);
  }

  destructor(): void {
    this.cameraControls.dispose();
    this.#host.removeAnimationFrame(this.#onFrame);
  }

  readonly #onFrame = (): void => {
    const now = performance.now();
    const hasMoved = this.cameraControls.update((now - this.#lastFrame) / 1000);
    this.#lastFrame = now;
    if (!hasMoved) return;
    this.onChange.notify();
    this.#host.render3D();
  };
}
