import type { Scene } from './core/scene';
import type { FileStore } from './files/fileStore';
import type { FilmSettings } from './texts/filmSettings';
import type { SceneDescription } from './texts/sceneDescription';
import type { ThreadPool } from './threadPool';

/** Keeps the results of the latest loading, so that the next builds only what has changed. */
class Shelf<Item> {
  #items = new Map<string, Promise<Item>>();

  /** Afterwards the shelf holds just these. */
  fetch(makers: [key: string, make: () => Promise<Item>][]): Promise<Item[]> {
    const items = new Map(makers.map(([key, make]) => [key, this.#items.get(key) ?? make()]));
    this.#items = items;
    for (const [key, item] of items) item.catch(() => items.delete(key));
    return Promise.all(items.values());
  }

  async fetchOne(key: string, make: () => Promise<Item>): Promise<Item> {
    const [item] = await this.fetch([[key, make]]);
    return item;
  }
}

/** Reads the files of a description and builds its tables, all in the threads. */
export class SceneLoader {
  readonly #files: FileStore;
  readonly #pool: ThreadPool;
  readonly #geometries = new Shelf<Pick<Scene, 'triangles' | 'tree'>>();
  readonly #creases = new Shelf<Scene['creases']>();
  readonly #texels = new Shelf<Scene['texelTriangles']>();
  readonly #textures = new Shelf<Parameters<Scene['textures']['set']>>();
  readonly #environments = new Shelf<Scene['environment']>();

  constructor(files: FileStore, pool: ThreadPool) {
    this.#files = files;
    this.#pool = pool;
  }

  async load(description: SceneDescription, settings: FilmSettings): Promise<Scene> {
    const [shapes, textures, environment] = await Promise.all([
      this.#loadShapes(description, settings),
      this.#loadTextures(description),
      this.#loadEnvironment(description),
    ]);
    return { ...description, ...shapes, textures, environment };
  }

  async #loadShapes({ objects, materials }: SceneDescription, { mode, width, height }: FilmSettings) {
    const key = objects.map(({ file, matrix }) => `${this.#files.editionOf(file)} ${matrix}`).join();
    const placements = objects.map(({ file, matrix }) => ({ file: this.#files.pathOf(file), matrix }));
    const { triangles, tree } = await this.#geometries.fetchOne(key, () => this.#pool.run('loadGeometry', placements));
    const findCreases = () => this.#pool.run('findCreases', triangles);
    const findTexels = () => this.#pool.run('findTexelTriangles', triangles, width, height);
    const [creases, texelTriangles] = await Promise.all([
      materials.some(({ wireframe }) => wireframe) ? this.#creases.fetchOne(key, findCreases) : undefined,
      mode === 'bake' ? this.#texels.fetchOne(`${width}x${height} ${key}`, findTexels) : undefined,
    ]);
    return { triangles, tree, creases, texelTriangles };
  }

  async #loadTextures({ materials }: SceneDescription): Promise<Scene['textures']> {
    const maps = materials.flatMap(({ colorMap, normalMap, bumpMap }) => [colorMap, normalMap, bumpMap]);
    const entries = await this.#textures.fetch(
      [...new Set(maps.flatMap((map) => map?.file ?? []))].map((file) => [
        this.#files.editionOf(file),
        async () => [file, await this.#pool.run('loadTexture', this.#files.pathOf(file))],
      ]),
    );
    return new Map(entries);
  }

  async #loadEnvironment({ map }: SceneDescription): Promise<Scene['environment']> {
    if (!map) return undefined;
    const key = `${this.#files.editionOf(map.file)} ${map.gamma} ${map.isUpperHalfOnly}`;
    return this.#environments.fetchOne(key, () => this.#pool.run('loadEnvironment', this.#files.pathOf(map.file), map));
  }
}
