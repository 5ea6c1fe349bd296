import type { RendererError, RendererState, RenderFilmFrame, RenderSceneAction } from './contracts';
import { FilmPainter } from './filmPainter';

const RETRY_PAUSE = 500;

type Body = string | Uint8Array<ArrayBuffer> | Blob;

function isCompatible(version: string): boolean {
  const [major, minor] = version.split('.').map(Number);
  const [ownMajor, ownMinor] = Renderer.VERSION.split('.').map(Number);
  return major === ownMajor && minor >= ownMinor;
}

/** The client of the rendering program. No operation fails: a failure ends the client, and `onchange` tells of it. */
export class Renderer {
  static readonly VERSION = '1.3.0';

  /** Whoever answers the first request there may name another address for the rest. */
  backend_url: string;
  readonly session_id = Math.random().toString(36).slice(2);
  state: RendererState = 'waiting';
  error: RendererError | undefined;
  renderer_exception: string | undefined;
  onchange: (() => void) | undefined;
  canvas: HTMLCanvasElement | undefined;
  canvas_alpha = false;
  readonly #painter = new FilmPainter();
  #retry: ReturnType<typeof setTimeout> | undefined;

  constructor(backendUrl: string) {
    this.backend_url = backendUrl;
    void this.#open();
  }

  setCanvas(canvas: HTMLCanvasElement): void {
    this.canvas = canvas;
  }

  setCanvasAlpha(hasAlpha: boolean): void {
    this.canvas_alpha = hasAlpha;
  }

  async putFile(name: string, bytes: Body): Promise<void> {
    await this.#request('PUT', `/file/${name}`, bytes);
  }

  async listFiles(): Promise<string[] | undefined> {
    const answer = await this.#request('GET', '/file/');
    return answer && this.#orLose(answer.json());
  }

  async deleteFile(name: string): Promise<void> {
    await this.#request('DELETE', `/file/${name}`);
  }

  async create(scene: string, render: string): Promise<void> {
    await this.#request('POST', '/create', JSON.stringify({ scene, render }));
  }

  async update_render(filmText: string): Promise<void> {
    await this.#request('POST', '/update/render', filmText);
  }

  async update_scene(actions: readonly RenderSceneAction[]): Promise<void> {
    await this.#request('POST', '/update/scene', JSON.stringify(actions));
  }

  async pause(): Promise<void> {
    await this.#request('POST', '/pause');
  }

  async resume(): Promise<void> {
    await this.#request('POST', '/resume');
  }

  /** Pipeline 0 is the picture as rendered so far, 1 the denoised one. */
  async getFilm(pipeline = 0): Promise<RenderFilmFrame | undefined> {
    const hasAlpha = this.canvas_alpha;
    const headers = { 'X-Renderer-Image-Pipeline': String(pipeline), 'X-Renderer-Format': hasAlpha ? 'RGBA' : 'RGB' };
    const answer = await this.#request('GET', '/film', undefined, headers);
    const bytes = answer && (await this.#orLose(answer.arrayBuffer()));
    if (!bytes) return undefined;
    const read = (name: string) => Number(answer.headers.get(name));
    const [width, height] = [read('X-Renderer-Width'), read('X-Renderer-Height')];
    return {
      convergence: read('X-Renderer-Convergence'),
      render: () => {
        if (this.canvas) this.#painter.paint({ width, height, hasAlpha, values: new Float32Array(bytes) }, this.canvas);
      },
    };
  }

  async destructor(): Promise<void> {
    if (this.state === 'ok') await this.#send('POST', '/destroy').catch(() => {});
    this.close();
  }

  close(error?: RendererError): void {
    if (this.state === 'closed') return;
    clearTimeout(this.#retry);
    this.#painter.dispose();
    this.state = error ? 'error' : 'closed';
    this.error = error;
    this.onchange?.();
  }

  async #open(): Promise<void> {
    const answer = await this.#send('POST', '').catch(() => undefined);
    if (this.state !== 'waiting') return;
    if (!answer) {
      this.#retry = setTimeout(() => this.#open(), RETRY_PAUSE);
    } else if (isCompatible(answer.headers.get('X-Renderer-Version') ?? '')) {
      if (answer.redirected) this.backend_url = new URL(answer.url).origin;
      this.state = 'ok';
      this.onchange?.();
    } else this.close('version_mismatch');
  }

  #send(method: string, route: string, body?: Body, headers?: Record<string, string>): Promise<Response> {
    const request = { method, body, headers: { 'X-Renderer-Session-Id': this.session_id, ...headers } };
    return fetch(`${this.backend_url}/renderer${route}`, request);
  }

  async #request(
    method: string,
    route: string,
    body?: Body,
    headers?: Record<string, string>,
  ): Promise<Response | undefined> {
    const answer = await this.#orLose(this.#send(method, route, body, headers));
    if (answer?.status !== 500) return answer;
    this.renderer_exception = await answer.text().catch(() => '');
    this.close('renderer_exception');
    return undefined;
  }

  /** What does not arrive means that the program is gone. */
  async #orLose<Result>(arrival: Promise<Result>): Promise<Result | undefined> {
    try {
      return await arrival;
    } catch {
      this.close('no_backend');
      return undefined;
    }
  }
}
