import { setImmediate as letOthersRun } from 'node:timers/promises';
import { FILTER_STEPS, FILTERED_SIZE, type Rows } from './core/denoise';
import { developRows } from './core/develop';
import { Control, createFilm, emptyFilm, type Film, findConvergence, openBlocks } from './core/film';
import type { Scene } from './core/scene';
import { share } from './core/sharedArrays';
import type { FileStore } from './files/fileStore';
import { SceneLoader } from './sceneLoader';
import { applyActions, describeScene } from './texts/describeScene';
import { type FilmSettings, parseFilmSettings } from './texts/filmSettings';
import { type Elements, parseElements } from './texts/properties';
import type { ThreadPool } from './threadPool';

/** After so many milliseconds a thread comes back, and other sessions' jobs get their turn. */
const TURN = 400;
const PIXELS_AT_A_TIME = 30_000;

export interface Frame {
  width: number;
  height: number;
  convergence: number;
  pixels: Float32Array;
}

interface Render {
  elements: Elements;
  settings: FilmSettings;
  film: Film;
  /** Missing while it is being loaded, and after that has failed. */
  scene?: Scene;
}

function cutIntoBands({ height }: Film, count: number): Rows[] {
  const edge = (band: number) => Math.round((height * band) / count);
  return Array.from({ length: count }, (_, band) => ({ first: edge(band), end: edge(band + 1) }));
}

/** One editor's render. Changes take their turns; a pause and the raw film are answered at once, whatever runs. */
export class RenderSession {
  readonly #pool: ThreadPool;
  readonly #loader: SceneLoader;
  #render: Render | undefined;
  #isPaused = false;
  /** What stopped the threads, told with the next film. */
  #failure: unknown;
  #changes: Promise<unknown> = Promise.resolve();
  #exposure: Promise<unknown> = Promise.resolve();

  constructor(files: FileStore, pool: ThreadPool) {
    this.#pool = pool;
    this.#loader = new SceneLoader(files, pool);
  }

  create(sceneText: string, filmText: string): Promise<void> {
    const elements = parseElements(sceneText);
    const settings = parseFilmSettings(filmText);
    this.#isPaused = false;
    return this.#whileStill(() => this.#startAnew(elements, settings));
  }

  updateScene(actions: unknown): Promise<void> {
    return this.#whileStill(() => {
      const { elements, settings } = this.#created();
      return this.#startAnew(applyActions(elements, actions), settings);
    });
  }

  updateFilm(filmText: string): Promise<void> {
    const settings = parseFilmSettings(filmText);
    return this.#whileStill(async () => {
      const render = this.#created();
      const changesSamples = (['width', 'height', 'mode', 'lampDistance'] as const).some(
        (key) => settings[key] !== render.settings[key],
      );
      if (changesSamples) await this.#startAnew(render.elements, settings);
      else render.settings = settings;
    });
  }

  pause(): void {
    this.#isPaused = true;
    this.#stopThreads();
  }

  resume(): Promise<void> {
    this.#isPaused = false;
    return this.#whileStill(async () => {});
  }

  /** `channels` is 4 with alpha, else 3. */
  async develop(pipeline: number, channels: number): Promise<Frame> {
    const { film, settings } = this.#created();
    if (this.#failure) throw this.#failure;
    const kind = settings.pipelines[pipeline];
    if (kind !== 'raw' && kind !== 'denoised') throw new Error(`The film has no image pipeline ${pipeline}.`);
    const { width, height } = film;
    const convergence = findConvergence(film, settings.halt);
    const light = kind === 'raw' ? film.pixels : await this.#whileStill(() => this.#denoise(film));
    const print = { film, settings, light, channels, target: new Float32Array(width * height * channels) };
    for (const rows of cutIntoBands(film, Math.ceil((width * height) / PIXELS_AT_A_TIME))) {
      developRows(print, rows);
      await letOthersRun();
    }
    return { width, height, convergence, pixels: print.target };
  }

  #created(): Render {
    if (!this.#render) throw new Error('This session has no render yet: create one first.');
    return this.#render;
  }

  #stopThreads(): void {
    if (this.#render) Atomics.store(this.#render.film.control, Control.stop, 1);
  }

  /** Runs after the changes before it, while no thread is at the film; the threads go on afterwards. */
  #whileStill<Result>(change: () => Promise<Result>): Promise<Result> {
    const result = this.#changes.then(async () => {
      this.#stopThreads();
      await this.#exposure;
      try {
        return await change();
      } finally {
        this.#startThreads();
      }
    });
    this.#changes = result.catch(() => {});
    return result;
  }

  async #startAnew(elements: Elements, settings: FilmSettings): Promise<void> {
    const description = describeScene(elements);
    let film = this.#render?.film;
    if (film?.width === settings.width && film.height === settings.height) emptyFilm(film);
    else film = createFilm(settings.width, settings.height);
    const render: Render = { elements, settings, film };
    this.#render = render;
    this.#failure = undefined;
    render.scene = await this.#loader.load(description, settings);
  }

  #startThreads(): void {
    if (this.#isPaused || this.#failure || !this.#render?.scene) return;
    const { scene, settings, film } = this.#render;
    openBlocks(film, settings.halt);
    const keepExposing = async () => {
      try {
        while (await this.#pool.run('exposeFilm', scene, settings, film, TURN));
      } catch (error) {
        this.#failure = error;
        this.#stopThreads();
      }
    };
    this.#exposure = Promise.all(Array.from({ length: this.#pool.size }, keepExposing));
  }

  async #denoise(film: Film): Promise<Float32Array> {
    const bands = cutIntoBands(film, this.#pool.size);
    let source = share(Float32Array, film.width * film.height * FILTERED_SIZE);
    let target = share(Float32Array, source.length);
    await Promise.all(bands.map((rows) => this.#pool.run('startFilter', film, source, rows)));
    for (const step of FILTER_STEPS) {
      await Promise.all(bands.map((rows) => this.#pool.run('filterRows', film, source, target, step, rows)));
      [source, target] = [target, source];
    }
    return source;
  }
}
