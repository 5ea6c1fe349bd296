/** How many points a grid has along x, y and z. */
export type Dimensions = readonly [x: number, y: number, z: number];

/** One bit for each point of a grid. A word holds 32 neighbours along x, so that empty space is passed quickly. */
export class BitGrid {
  readonly words: Int32Array;
  readonly wordsPerRow: number;
  readonly wordsPerLayer: number;

  constructor(readonly dims: Dimensions) {
    this.wordsPerRow = Math.ceil(dims[0] / 32);
    this.wordsPerLayer = this.wordsPerRow * dims[1];
    this.words = new Int32Array(this.wordsPerLayer * dims[2]);
  }

  get(x: number, y: number, z: number): number {
    return (this.words[this.#wordAt(x, y, z)] >>> x) & 1;
  }

  set(x: number, y: number, z: number): void {
    this.words[this.#wordAt(x, y, z)] |= 1 << x;
  }

  invert(): this {
    for (let word = 0; word < this.words.length; word++) this.words[word] = ~this.words[word];
    return this;
  }

  /** The corners of the cell that begins at this point: the corner at offset i, j, k is bit i + 2j + 4k. */
  maskAt(x: number, y: number, z: number): number {
    let mask = 0;
    for (let corner = 0; corner < 8; corner++) {
      mask |= this.get(x + (corner & 1), y + ((corner >> 1) & 1), z + (corner >> 2)) << corner;
    }
    return mask;
  }

  /** The cells of one layer that have set and unset corners, x running fastest. */
  forEachMixedCell(z: number, visit: (x: number, y: number) => void): void {
    const { words, wordsPerRow: row, wordsPerLayer: layer, dims } = this;
    const any = (at: number) => words[at] | words[at + row] | words[at + layer] | words[at + layer + row];
    const all = (at: number) => words[at] & words[at + row] & words[at + layer] & words[at + layer + row];
    for (let y = 0; y < dims[1] - 1; y++) {
      for (let word = 0; word < row; word++) {
        const at = this.#wordAt(0, y, z) + word;
        const next = word + 1 < row ? at + 1 : at;
        const hasSet = any(at) | (any(at) >>> 1) | (any(next) << 31);
        const isFull = all(at) & ((all(at) >>> 1) | (all(next) << 31));
        for (let mixed = hasSet & ~isFull; mixed !== 0; mixed &= mixed - 1) {
          const x = word * 32 + 31 - Math.clz32(mixed & -mixed);
          if (x < dims[0] - 1) visit(x, y);
        }
      }
    }
  }

  #wordAt(x: number, y: number, z: number): number {
    return (x >> 5) + y * this.wordsPerRow + z * this.wordsPerLayer;
  }
}
