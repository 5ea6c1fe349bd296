/*
 * Steers a render on a remote backend: it uploads files, sends scenes and film settings, and draws
 * the frames it fetches onto a canvas. Public methods that need the backend check the state, put
 * their requests into one queue and return without waiting. Two states run side by side: state
 * follows the client's connection, state2 the render itself. Frames come from a chain of tasks
 * that renews itself for as long as it holds the current token; a restart, a denoising or the
 * destructor takes the token away.
 */
import type { Mesh, Texture } from 'three';
import type {
  RendererError,
  RendererState,
  RenderFilmFrame,
  RenderSceneAction,
} from '../../libs/backendRenderer/contracts';
import { Renderer } from '../../libs/backendRenderer/renderer';
import { Services } from '../core/services';
import { meshFileName, textureFileName } from './backendNames';
import { drawUpsideDown, encodePng, makeCanvas } from './canvases';
import type { RenderProgressState } from './contracts';
import { Emitter } from './emitter';
import { writePly } from './plyExporter';
import { Executor, Timer } from './tasks';

declare module '../core/services' {
  interface ServiceMap {
    backendRenderer_Renderer: typeof RenderSession;
  }
}

/**
 * Milliseconds before each frame of a running render is asked for.
 */
const FRAME_PAUSE = 100;
/** The backend's convergence nears 1 ever more slowly; by this the shown one runs evenly. */
const CONVERGENCE_SCALE = 11.5;
/**
 * 'denoising' belongs here because the pause is queued before that state is entered. A scene
 * update in one of these states has to resume the render.
 */
const PAUSED: readonly RenderProgressState[] = ['denoising', 'denoised', 'done'];
const STARTED: readonly RenderProgressState[] = ['rendering', ...PAUSED];

interface SessionEvents {
  state: RendererState;
  state2: RenderProgressState;
  progress: { convergence: number };
}

/**
 * Reported 0.99 shows as 4.605 / 11.5 = 0.40, and 0.99999 reaches the cap of 1. The ends 0 and 1
 * pass unchanged.
 */
const toShown = (reported: number) =>
  reported > 0 && reported < 1 ? Math.min(1, -Math.log(1 - reported) / CONVERGENCE_SCALE) : reported;

/** The backend takes a picture's first row as t = 0. */
function encodeTexture(texture: Texture): Promise<Blob> {
  const image = texture.image as CanvasImageSource & { width: number; height: number };
  const canvas = makeCanvas(image.width, image.height);
  drawUpsideDown(canvas, image);
  return encodePng(canvas);
}

/** A render as the tool sees it. Its requests reach the backend in the order in which they were made. */
export class RenderSession extends Emitter<SessionEvents> {
  state: RendererState = 'waiting';
  state2: RenderProgressState | undefined;
  /**
   * Kept from the last failure even after a new client has connected, so it tells something only
   * while the state is 'error'.
   */
  error: RendererError | undefined;
  renderer_exception: string | undefined;
  canvas: HTMLCanvasElement | undefined;
  /** Called after every frame that was drawn onto the canvas. */
  onFrame: (() => void) | undefined;
  readonly #executor = new Executor();
  /**
   * Runs as a field initialiser: whatever #connect uses at once must be declared above this line.
   */
  #renderer = this.#connect();
  /** Whoever fetches frames stops once this is no longer their own. */
  #token: symbol | undefined;
  /**
   * The progress as shown, from 0 to 1, not the backend's own number.
   */
  #convergence = 0;

  setCanvas(canvas: HTMLCanvasElement): void {
    this.canvas = canvas;
    this.#renderer.setCanvas(canvas);
  }

  setCanvasAlpha(hasAlpha: boolean): void {
    this.#renderer.setCanvasAlpha(hasAlpha);
  }

  updateMesh(mesh: Mesh): void {
    this.#require();
    // The geometry is packed when the task runs, not at the call, so it must stay intact until
    // then.
    this.#queue((renderer) => renderer.putFile(meshFileName(mesh.uuid), new Blob([writePly(mesh.geometry)])));
  }

  updateTexture(texture: Texture): void {
    this.#require();
    this.#queue(async (renderer) => renderer.putFile(textureFileName(texture.uuid), await encodeTexture(texture)));
  }

  updateHDRI({ name, buffer }: { name: string; buffer: Uint8Array<ArrayBuffer> }): void {
    this.#require();
    this.#queue((renderer) => renderer.putFile(name, buffer));
  }

  /**
   * The callback is not called if a failure or the destructor clears the queue first.
   */
  listFiles(callback: (names: string[] | undefined) => void): void {
    this.#require();
    this.#queue(async (renderer) => callback(await renderer.listFiles()));
  }

  deleteHDRI(name: string): void {
    this.#require();
    this.#queue((renderer) => renderer.deleteFile(name));
  }

  create(sceneText: string, filmText: string): void {
    this.#require();
    this.#queue((renderer) => renderer.create(sceneText, filmText));
    this.#renderFrom(0);
  }

  updateScene(actions: readonly RenderSceneAction[]): void {
    this.#require(this.#isIn(STARTED));
    this.#queue((renderer) => renderer.update_scene(actions));
    // Queued after the update, so that the render does not go on with the old scene.
    if (this.#isIn(PAUSED)) this.#queue((renderer) => renderer.resume());
    this.#renderFrom(0);
  }

  /** A restart resumes nothing: it follows a scene update, which has. */
  updateRender(filmText: string, restart = false): void {
    this.#require(this.#isIn(STARTED));
    this.#queue((renderer) => renderer.update_render(filmText));
    // While rendering without a restart nothing more is needed, since the running chain fetches
    // the next frames anyway.
    if (restart) this.#renderFrom(0);
    else if (this.#isIn(PAUSED)) this.#fetchDenoised();
  }

  denoise(): void {
    this.#require(this.state2 === 'rendering' && this.#convergence < 1);
    this.#pauseAndDenoise();
  }

  render_more(): void {
    this.#require(this.state2 === 'denoised' && this.#convergence < 1);
    this.#queue((renderer) => renderer.resume());
    // Starts from the progress reached, as the picture is continued and not begun anew.
    this.#renderFrom(this.#convergence);
  }

  /** Goes on with a new client, which waits for the backend. */
  reconstruct(): void {
    // The handler reads the current client, so a late change of the old one would otherwise be
    // taken for news of the new one.
    this.#renderer.onchange = undefined;
    this.destructor();
    this.#renderer = this.#connect();
    // The handler runs on changes only; the new client's first state has to be taken over by hand.
    this.#followClient();
  }

  destructor(): void {
    // Cleared before the destroy request is queued, which would otherwise be thrown away with the
    // rest.
    this.#executor.clear();
    this.#token = undefined;
    if (this.#renderer.state !== 'error') this.#queue((renderer) => renderer.destructor());
  }

  #connect(): Renderer {
    const renderer = new Renderer(Services.referencesManager.getReferences().rendererUrl);
    renderer.onchange = () => this.#followClient();
    return renderer;
  }

  #followClient(): void {
    this.state = this.#renderer.state;
    // Set without a 'state2' event; listeners learn of it through the 'state' event below.
    if (this.state === 'ok') this.state2 = 'idle';
    if (this.state === 'error') {
      this.#executor.clear();
      this.error = this.#renderer.error;
      this.renderer_exception = this.#renderer.renderer_exception;
    }
    this.emit('state', this.state);
  }

  #isIn(states: readonly RenderProgressState[]): boolean {
    return states.some((state) => state === this.state2);
  }

  /**
   * Also throws while the client is still waiting: requests are not saved up for a later
   * connection.
   */
  #require(condition = true): void {
    if (this.state !== 'ok' || !condition) throw new Error('Renderer: assert failed');
  }

  /** A task stays with the client that it was meant for. */
  #queue(task: (renderer: Renderer) => unknown): void {
    const renderer = this.#renderer;
    this.#executor.execute(() => task(renderer));
  }

  #enter(state2: RenderProgressState): void {
    if (state2 === this.state2) return;
    this.state2 = state2;
    this.emit('state2', state2);
  }

  /** Retires whoever fetched before; answers whether it is still the caller's turn. */
  #takeTurn(): () => boolean {
    const token = Symbol();
    this.#token = token;
    return () => this.#token === token && this.state === 'ok';
  }

  #queueFrame(pipeline: number, isMyTurn: () => boolean, drawn?: (frame: RenderFilmFrame) => void): void {
    this.#queue(async (renderer) => {
      // The turn is checked before the request, to spare it, and again after the answer, since
      // another chain may have taken over meanwhile.
      const frame = isMyTurn() && (await renderer.getFilm(pipeline));
      if (!frame || !isMyTurn()) return;
      frame.render();
      this.onFrame?.();
      drawn?.(frame);
    });
  }

  #renderFrom(convergence: number): void {
    this.#convergence = convergence;
    const isMyTurn = this.#takeTurn();
    const fetchNext = () => {
      // The wait is a task in the same queue, so a request made meanwhile is sent after the frame
      // that follows it.
      this.#queue(() => isMyTurn() && Timer(FRAME_PAUSE).async_value());
      this.#queueFrame(0, isMyTurn, (frame) => {
        this.#convergence = Math.max(this.#convergence, toShown(frame.convergence));
        this.emit('progress', { convergence: this.#convergence });
        // An exact comparison works because toShown caps at 1. The next round is queued from here
        // alone, so a chain that loses its turn ends.
        if (this.#convergence === 1) this.#pauseAndDenoise();
        else fetchNext();
      });
    };
    fetchNext();
    this.#enter('rendering');
  }

  #pauseAndDenoise(): void {
    this.#queue((renderer) => renderer.pause());
    this.#fetchDenoised();
  }

  /** The last raw picture shows while the denoised one is made. */
  #fetchDenoised(): void {
    const isMyTurn = this.#takeTurn();
    this.#queueFrame(0, isMyTurn);
    // 'done' means there is nothing left to render, so render_more refuses; 'denoised' can be
    // continued.
    this.#queueFrame(1, isMyTurn, () => this.#enter(this.#convergence === 1 ? 'done' : 'denoised'));
    // Entered at the call, before the queued pictures arrive.
    this.#enter('denoising');
  }
}

Services.addFactory('backendRenderer_Renderer', () => RenderSession);
