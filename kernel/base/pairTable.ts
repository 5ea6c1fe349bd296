/** Gives every distinct pair of ids a number, in order of first appearance; (a, b) and (b, a) are one pair. */
export class PairTable {
  size = 0;
  #pairs: Int32Array;
  #slots: Int32Array;

  constructor(expected = 64) {
    this.#pairs = new Int32Array(Math.max(expected, 8) * 2);
    this.#slots = new Int32Array(2 ** Math.ceil(Math.log2(Math.max(expected, 8) * 2)));
  }

  /** The number of the pair, a new one when it was not there. */
  add(a: number, b: number): number {
    const low = Math.min(a, b);
    const high = Math.max(a, b);
    const slot = this.#findSlot(low, high);
    const known = this.#slots[slot];
    if (known > 0) return known - 1;
    const id = this.size++;
    if (this.size * 2 > this.#pairs.length) this.#growPairs();
    this.#pairs[id * 2] = low;
    this.#pairs[id * 2 + 1] = high;
    this.#slots[slot] = this.size;
    if (this.size * 2 > this.#slots.length) this.#growSlots();
    return id;
  }

  /** The number of the pair, -1 when it is not there. */
  find(a: number, b: number): number {
    return this.#slots[this.#findSlot(Math.min(a, b), Math.max(a, b))] - 1;
  }

  /** The smaller id of a pair. */
  low(pair: number): number {
    return this.#pairs[pair * 2];
  }

  /** The larger id of a pair. */
  high(pair: number): number {
    return this.#pairs[pair * 2 + 1];
  }

  #findSlot(low: number, high: number): number {
    const mask = this.#slots.length - 1;
    const hash = Math.imul(low, 0x9e3779b1) ^ Math.imul(high, 0x85ebca77);
    let slot = (hash ^ (hash >>> 15)) & mask;
    for (let known = this.#slots[slot]; known > 0; known = this.#slots[slot]) {
      if (this.#pairs[known * 2 - 2] === low && this.#pairs[known * 2 - 1] === high) break;
      slot = (slot + 1) & mask;
    }
    return slot;
  }

  #growPairs(): void {
    const grown = new Int32Array(this.#pairs.length * 2);
    grown.set(this.#pairs);
    this.#pairs = grown;
  }

  #growSlots(): void {
    this.#slots = new Int32Array(this.#slots.length * 2);
    for (let id = 0; id < this.size; id++) {
      this.#slots[this.#findSlot(this.#pairs[id * 2], this.#pairs[id * 2 + 1])] = id + 1;
    }
  }
}
