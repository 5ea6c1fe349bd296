import { COLORS_PER_SLOT, MAPS_PER_SLOT, PARAMETERS_PER_SLOT } from '../../materials/slotNumbers';
import type { Mesh } from '../contracts';

/** Faces name their slot in one byte. */
export const MOST_SLOTS = 256;

/** Collects copies of a mesh's material slots and then puts them in the place of the old ones. */
export class SlotCollector {
  readonly #maps: number[] = [];
  readonly #colors: number[] = [];
  readonly #parameters: number[] = [];

  constructor(private readonly mesh: Mesh) {}

  get count(): number {
    return this.#maps.length / MAPS_PER_SLOT;
  }

  /** Adds a copy of a slot, with another colour when one is given; answers its number. */
  add(slot: number, color?: ArrayLike<number>): number {
    const added = this.count;
    copyRow(this.mesh.getMaterialMaps(), slot, MAPS_PER_SLOT, this.#maps);
    copyRow(this.mesh.getMaterialColors(), slot, COLORS_PER_SLOT, this.#colors);
    copyRow(this.mesh.getMaterialParameters(), slot, PARAMETERS_PER_SLOT, this.#parameters);
    if (color) for (let k = 0; k < 3; k++) this.#colors[added * COLORS_PER_SLOT + k] = color[k];
    return added;
  }

  /** The collected slot whose colour is closest. */
  nearest(color: ArrayLike<number>): number {
    let nearest = 0;
    let least = Number.POSITIVE_INFINITY;
    for (let slot = 0; slot < this.count; slot++) {
      let distance = 0;
      for (let k = 0; k < 3; k++) distance += (this.#colors[slot * COLORS_PER_SLOT + k] - color[k]) ** 2;
      if (distance >= least) continue;
      least = distance;
      nearest = slot;
    }
    return nearest;
  }

  apply(): void {
    this.mesh.setMaterialMaps(Uint8Array.from(this.#maps));
    this.mesh.setMaterialColors(Float32Array.from(this.#colors));
    this.mesh.setMaterialParameters(Float32Array.from(this.#parameters));
  }
}

function copyRow(from: ArrayLike<number>, row: number, width: number, to: number[]): void {
  for (let k = 0; k < width; k++) to.push(from[row * width + k]);
}
