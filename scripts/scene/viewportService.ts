import { PCFShadowMap, WebGLRenderTarget } from 'three';
import { EffectComposer } from 'three/addons/postprocessing/EffectComposer.js';
import { RenderPass } from 'three/addons/postprocessing/RenderPass.js';
import { ShaderPass } from 'three/addons/postprocessing/ShaderPass.js';
import { SMAAPass } from 'three/addons/postprocessing/SMAAPass.js';
import { FXAAShader } from '../../kernel/scene/fxaaShader';
import type { ViewCamera } from '../../kernel/scene/viewCamera';
import type { View } from '../../kernel/scene/viewport';
import { Services } from '../core/services';
import type { MainService } from './mainService';
import type { RendererService } from './rendererService';
import { ViewActivity } from './viewActivity';

/** Draws the scene, once per view: 60 times a second while something happens, else twice. */
interface ViewportService {
  /** Puts the passes together anew; starts the loop unless told not to. */
  init(noStart?: boolean): void;
  /** Draws a frame at once, paused or not. `after` can read the canvas. */
  renderSingleScreen(before?: () => void, after?: () => void): void;
  renderSingleScreenWithoutPasses(): void;
  /** Follows a changed drawing buffer. */
  renderSingleScreenResize(): void;
  setPauseAnimationFrame(paused: boolean): void;
  /** Stands still until everybody who stopped it has restarted it; `setPauseAnimationFrame` is no such stop. */
  stopAnimation(): void;
  restartAnimation(): void;
  /** The picture changes though the user does nothing. */
  keepDrawing(): void;
  /** Calls back after each frame, while the canvas can be read; the answer ends that. */
  subscribeToFrames(callback: (canvas: HTMLCanvasElement) => void): () => void;
  setUVUnwrappingMode(on: boolean): void;
  /** Only forced frames are drawn while something hides the whole view. */
  setCovered(covered: boolean): void;
}

declare module '../core/services' {
  interface ServiceMap {
    viewportService: ViewportService;
  }
}

const FRAME_INTERVAL = 1000 / 60;
/** The first tick after this comes within half a second of the last frame. */
const RESTING_INTERVAL = 500 - FRAME_INTERVAL;
/** Thousands of objects take long to draw: at rest that leaves most of the time to whatever else runs, like a save. */
const RESTING_SHARE = 1 / 4;
/** Thin lines need more than the smoothing passes; pictures that ids are read from are drawn without passes. */
const SAMPLES = 4;

/** What draws one view: only as large as its rectangle, and resized only with it. */
interface ViewComposer {
  composer: EffectComposer;
  renderPass: RenderPass;
  /** Missing while the other kind of smoothing is used. */
  fxaa: ShaderPass | undefined;
  /** A pass with pictures of its own, for this view alone. */
  ownSmaa: SMAAPass | undefined;
  width: number;
  height: number;
}

interface PixelRectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

class RenderLoop implements ViewportService {
  readonly #main: MainService;
  readonly #renderer: RendererService;
  #composers: ViewComposer[] = [];
  #lastTick = performance.now();
  /** What the last frame took, in milliseconds. */
  #frameTime = 0;
  readonly #activity = new ViewActivity(() => this.#wake());
  #paused = false;
  #covered = false;
  #stops = 0;
  #unwrapping = false;
  #frameRequest: number | undefined;
  /** Between the frames of a picture that rests: asking for every frame of the screen would keep the computer awake. */
  #rest: ReturnType<typeof setTimeout> | undefined;
  readonly #frameListeners = new Set<(canvas: HTMLCanvasElement) => void>();
  readonly #rectangle: PixelRectangle = { x: 0, y: 0, width: 0, height: 0 };

  constructor(main: MainService, renderer: RendererService) {
    this.#main = main;
    this.#renderer = renderer;
    renderer.renderer.shadowMap.enabled = true;
    renderer.renderer.shadowMap.type = PCFShadowMap;
    this.init();
  }

  init(noStart?: boolean): void {
    for (const { composer, ownSmaa } of this.#composers) {
      composer.dispose();
      ownSmaa?.dispose();
    }
    this.#composers = [];
    const { width, height } = this.#renderer.canvas;
    this.#main.updateProfileMaterialResolutions(width, height);
    this.#main.updateGridCenterLinesMaterialResolutions(width, height);
    if (!noStart) this.#resume();
  }

  renderSingleScreen(before?: () => void, after?: () => void): void {
    before?.();
    this.#tick(true);
    after?.();
  }

  renderSingleScreenWithoutPasses(): void {
    const { renderer } = this.#renderer;
    this.#clear();
    for (const view of this.#main.getViewport().views) {
      this.#turnTo(view.camera);
      const { x, y, width, height } = this.#place(view);
      renderer.setViewport(x, y, width + 0.1, height + 0.1);
      renderer.setScissor(x, y, width + 0.1, height + 0.1);
      renderer.render(this.#main.getMainScene(), view.camera);
    }
    this.#fitHelpers(this.#main.getViewport().getActiveCamera());
  }

  renderSingleScreenResize(): void {
    const { canvas, renderer, detector } = this.#renderer;
    this.#main.setViewportSize(canvas.width, canvas.height);
    this.init(true);
    this.#drawFrame();
    if (detector) renderer.setViewport(0, 0, canvas.width, canvas.height);
  }

  setPauseAnimationFrame(paused: boolean): void {
    this.#paused = paused;
    if (paused === false) this.#resume();
  }

  stopAnimation(): void {
    this.#stops++;
  }

  restartAnimation(): void {
    this.#stops = Math.max(0, this.#stops - 1);
    this.#resume();
  }

  keepDrawing(): void {
    this.#activity.stir();
  }

  subscribeToFrames(callback: (canvas: HTMLCanvasElement) => void): () => void {
    this.#frameListeners.add(callback);
    return () => void this.#frameListeners.delete(callback);
  }

  setUVUnwrappingMode(on: boolean): void {
    this.#unwrapping = on;
  }

  setCovered(covered: boolean): void {
    this.#covered = covered;
    if (!covered) this.#resume();
  }

  #resume(): void {
    this.#activity.stir();
    this.#tick(false);
  }

  readonly #onAnimationFrame = (): void => {
    this.#frameRequest = undefined;
    this.#tick(false);
  };

  /** One request for all: forced ticks would each start a loop of their own. */
  readonly #requestTick = (): void => {
    clearTimeout(this.#rest);
    this.#rest = undefined;
    this.#frameRequest ??= requestAnimationFrame(this.#onAnimationFrame);
  };

  #wake(): void {
    if (this.#rest !== undefined) this.#requestTick();
  }

  #tick(forced: boolean): void {
    if ((this.#paused || this.#stops > 0 || this.#covered) && !forced) return;
    const now = performance.now();
    const elapsed = now - this.#lastTick;
    const isLively = this.#activity.isLively(now, this.#main.getViewport().views);
    const restingInterval = Math.max(RESTING_INTERVAL, this.#frameTime / RESTING_SHARE);
    const isDue = forced || elapsed > (isLively ? FRAME_INTERVAL : restingInterval);
    if (isDue) this.#lastTick = now - (elapsed % FRAME_INTERVAL);
    if (isLively) this.#requestTick();
    else this.#rest ??= setTimeout(this.#requestTick, this.#lastTick + restingInterval - now);
    if (!isDue) return;
    this.#drawFrame();
    this.#frameTime = performance.now() - now;
  }

  #drawFrame(): void {
    const { renderer } = this.#renderer;
    const scene = this.#main.getScene();
    const previews = this.#main.getUnwrappingPreviewHelpers();
    this.#clear();
    for (const [index, view] of this.#main.getViewport().views.entries()) {
      this.#turnTo(view.camera);
      if (this.#unwrapping) {
        scene.visible = index === 1;
        previews.visible = index === 0;
      }
      const { x, y, width, height } = this.#place(view);
      if (width < 1 || height < 1) continue;
      renderer.setViewport(x, y, width, height);
      renderer.setScissor(x, y, width, height);
      const { composer, renderPass } = this.#composerFor(index, width, height);
      renderPass.camera = view.camera;
      composer.render();
    }
    this.#fitHelpers(this.#main.getViewport().getActiveCamera());
    for (const callback of this.#frameListeners) callback(this.#renderer.canvas);
  }

  #clear(): void {
    const { renderer } = this.#renderer;
    const { width, height } = this.#main.getViewport();
    renderer.setViewport(0, 0, width, height);
    renderer.setScissor(0, 0, width, height);
    renderer.setScissorTest(true);
    renderer.clear();
  }

  #turnTo(camera: ViewCamera): void {
    if (!this.#main.getSceneHelpers().sceneLightsDocked) this.#main.getSceneDefaultLights().lookAt(camera.position);
    this.#fitHelpers(camera);
  }

  /** The handles and the walls are the same in all views, but look different from each. */
  #fitHelpers(camera: ViewCamera): void {
    if (this.#main.getViewport().views.length === 1) return;
    this.#main.getTransformations().fitHandlesTo(camera);
    this.#main.getGrid().updateToCamera(camera);
  }

  /** The view's pixels, counted from the bottom left corner. */
  #place(view: View): PixelRectangle {
    const area = this.#main.getViewport();
    const rectangle = this.#rectangle;
    rectangle.x = area.width * view.left;
    rectangle.y = area.height - area.height * view.top - area.height * view.height;
    rectangle.width = area.width * view.width;
    rectangle.height = area.height * view.height;
    return rectangle;
  }

  #composerFor(index: number, width: number, height: number): ViewComposer {
    this.#composers[index] ??= this.#makeComposer(index);
    const kept = this.#composers[index];
    if (kept.width === width && kept.height === height) return kept;
    kept.width = width;
    kept.height = height;
    kept.composer.setSize(width, height);
    kept.fxaa?.uniforms.resolution.value.set(1 / width, 1 / height);
    return kept;
  }

  /** The first view takes the scene's own smoothing pass; the others, of other sizes, have theirs. */
  #makeComposer(index: number): ViewComposer {
    const { vignettePassUsed, smaaPassUsed } = this.#main.getSceneHelpers();
    const composer = new EffectComposer(this.#renderer.renderer, new WebGLRenderTarget(1, 1, { samples: SAMPLES }));
    const renderPass = new RenderPass(this.#main.getMainScene(), this.#main.getViewport().getActiveCamera());
    composer.addPass(renderPass);
    if (vignettePassUsed) composer.addPass(this.#main.getVignettePass());
    let fxaa: ShaderPass | undefined;
    let ownSmaa: SMAAPass | undefined;
    if (smaaPassUsed) {
      if (index > 0) ownSmaa = new SMAAPass();
      composer.addPass(ownSmaa ?? this.#main.getEffectSMAA());
    } else {
      fxaa = index === 0 ? this.#main.getEffectFXAA() : new ShaderPass(FXAAShader);
      composer.addPass(fxaa);
    }
    return { composer, renderPass, fxaa, ownSmaa, width: 0, height: 0 };
  }
}

Services.addService('viewportService', ['mainService', 'rendererService', RenderLoop]);
