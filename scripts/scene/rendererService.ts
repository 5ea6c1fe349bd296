import { Color, LinearSRGBColorSpace, Vector3, WebGLRenderer } from 'three';
import { THREEkv } from '../../kernel/base/namespace';
import '../../kernel/base/constants';
import { drawWithoutSpareBuffers } from '../../kernel/geometry/drawn/drawnBuffers';
import type { ViewCamera } from '../../kernel/scene/viewCamera';
import { Services } from '../core/services';
import { listenToCanvas } from './pointer/canvasEvents';
import type { PointerLike } from './pointer/interactionService';
import { offsetOf } from './pointer/pointerOffset';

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

declare module '../../kernel/base/namespace' {
  interface KernelMembers {
    MAX_TEXTURE_COUNT: number;
  }
}

function createRenderer(canvas: HTMLCanvasElement): WebGLRenderer {
  const renderer = new WebGLRenderer({
    canvas,
    alpha: true,
    // Ids of objects are read from its pixels: none may be a mixture of two.
    antialias: false,
    logarithmicDepthBuffer: true,
    preserveDrawingBuffer: false,
  });
  renderer.setPixelRatio(1);
  renderer.autoClear = false;
  renderer.outputColorSpace = LinearSRGBColorSpace;
  const render = renderer.render.bind(renderer);
  renderer.render = (scene, camera) => drawWithoutSpareBuffers(scene, () => render(scene, camera));
  THREEkv.MAX_TEXTURE_COUNT = renderer.capabilities.maxTextures;
  THREEkv.IS_WEBGL_2 = renderer.getContext() instanceof WebGL2RenderingContext;
  return renderer;
}

/** A context that comes back finds the canvas laid out anew. */
function layOutAfterContextLoss(canvas: HTMLCanvasElement): void {
  canvas.addEventListener('webglcontextrestored', () => {
    const { display } = canvas.style;
    canvas.style.display = 'none';
    setTimeout(() => {
      canvas.style.display = display;
    });
  });
}

Services.addFactory('rendererService', [
  'uiHelper',
  'interactionService',
  'browserDetector',
  'mainService',
  (uiHelper, interactions, detector, mainService): RendererService => {
    const canvas = document.createElement('canvas');
    canvas.id = CANVAS_ID;
    canvas.tabIndex = -1;
    const renderer = createRenderer(canvas);
    const { background } = mainService.getMainScene();
    renderer.setClearColor(background instanceof Color ? background : 0xffffff, 1);
    listenToCanvas(canvas, interactions, detector, uiHelper);
    layOutAfterContextLoss(canvas);
    return {
      canvas,
      renderer,
      rendererContainer: canvas,
      detector: true,
      snap: { selected: 1, list: ['off', 100, 50, 20, 10, 5, 1] },
      scaleMousePosition3D(event, camera, container = canvas, inViewport = false) {
        const pointer = offsetOf(uiHelper, event);
        const { x, y } = inViewport ? mainService.getViewport().calculateOffset(pointer.x, pointer.y) : pointer;
        const depth = (camera.near + camera.far) / (camera.near - camera.far);
        return new Vector3(
          (x / container.offsetWidth) * 2 - 1,
          -(y / container.offsetHeight) * 2 + 1,
          camera.inPerspectiveMode ? 0.5 : depth,
        );
      },
    };
  },
]);
