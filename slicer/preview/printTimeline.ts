import type { LayerManifestEntry } from './toolpathMesh';

interface ReplayPlace {
  layerId: number;
  step: number;
  entry: LayerManifestEntry;
}

/** Finds the layer and the step that a share of the print time falls into. Layer ids may have gaps. */
export class PrintTimeline {
  readonly timeTotal: number;
  readonly #layers: [id: number, entry: LayerManifestEntry][];
  #layer = 0;
  #step = 0;

  /** Sets the `timeOffset` of every entry; there is at least one. */
  constructor(manifest: ReadonlyMap<number, LayerManifestEntry>) {
    this.#layers = [...manifest].sort(([one], [other]) => one - other);
    let total = 0;
    for (const [, entry] of this.#layers) {
      entry.timeOffset = total;
      total += entry.timeAccum;
    }
    this.timeTotal = total;
  }

  find(share: number): ReplayPlace {
    if (share <= 0) this.#enter(0, 0);
    else if (share >= 1) this.#enter(this.#layers.length - 1, Number.POSITIVE_INFINITY);
    else this.#search(share * this.timeTotal);
    return { layerId: this.#layers[this.#layer][0], step: this.#step, entry: this.#entry };
  }

  get #entry(): LayerManifestEntry {
    return this.#layers[this.#layer][1];
  }

  #enter(layer: number, step: number): void {
    this.#layer = layer;
    this.#step = Math.max(0, Math.min(step, this.#entry.nSeq - 1));
  }

  /** Starts where the last search ended: a replay moves only a little in each frame. */
  #search(seconds: number): void {
    while (this.#layer < this.#layers.length - 1 && this.#entry.timeOffset + this.#entry.timeAccum <= seconds) {
      this.#enter(this.#layer + 1, 0);
    }
    while (this.#entry.timeOffset > seconds) this.#enter(this.#layer - 1, Number.POSITIVE_INFINITY);
    const { time, timeOffset, nSeq } = this.#entry;
    while (this.#step < nSeq - 1 && timeOffset + time[this.#step] <= seconds) this.#step++;
    while (this.#step > 0 && timeOffset + time[this.#step - 1] > seconds) this.#step--;
  }
}
