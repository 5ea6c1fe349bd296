import type { Mesh } from '../../kernel/geometry/contracts';
import { showMarks } from '../scene/objects/objectDisplay';

const UNTINTED_TIME = 1200;

/** Takes the tint of selected things away for a moment after each edit, so that the new look can be judged. */
export class ColoringFlash {
  readonly #listMeshes: () => Iterable<Mesh>;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(listMeshes: () => Iterable<Mesh>) {
    this.#listMeshes = listMeshes;
  }

  start(): void {
    clearTimeout(this.#timer);
    showMarks(this.#listMeshes(), false);
    this.#timer = setTimeout(() => this.stop(), UNTINTED_TIME);
  }

  stop(): void {
    clearTimeout(this.#timer);
    showMarks(this.#listMeshes(), true);
  }
}
