import type { Vector3, WebGLRenderer } from 'three';
import type { ViewCamera } from '../../kernel/scene/viewCamera';
import type { PointerLike } from './interactionService';

export const CANVAS_ID = 'corvane-canvas';

/** The canvas, the renderer that draws on it, and the way from a pointer to the picture. */
export interface RendererService {
  readonly canvas: HTMLCanvasElement;
  readonly renderer: WebGLRenderer;
  /** The same element as `canvas`. */
  readonly rendererContainer: HTMLCanvasElement;
  readonly detector: boolean;
  readonly snap: { selected: number; readonly list: readonly (number | 'off')[] };
  /** The pointer in the camera's normalised space; with `inViewport`, within the view under it. */
  scaleMousePosition3D(
    event: PointerLike | Touch,
    camera: ViewCamera,
    container?: HTMLElement,
    inViewport?: boolean,
  ): Vector3;
}

declare module '../core/services' {
  interface ServiceMap {
    rendererService: RendererService;
  }
}
