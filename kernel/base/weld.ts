const bits = new Float64Array(1);
const words = new Uint32Array(bits.buffer);

function mix(hash: number, value: number): number {
  bits[0] = value + 0;
  const mixed = Math.imul(hash ^ words[0], 0x85ebca6b) ^ Math.imul(words[1], 0xc2b2ae35);
  return mixed ^ (mixed >>> 15);
}

/** The same for equal points; -0 equals 0. */
export const hashPoint = (x: number, y: number, z: number): number => mix(mix(mix(0x9e3779b9, x), y), z);

/**
 * Gives every distinct point an id, in order of first appearance. Points are equal when their coordinates are:
 * callers round first. Holds millions of points without an object or a text for any of them.
 */
export class PointTable {
  size = 0;
  #coordinates: Float64Array;
  #slots: Int32Array;

  constructor(expected = 64) {
    this.#coordinates = new Float64Array(Math.max(expected, 8) * 3);
    this.#slots = new Int32Array(2 ** Math.ceil(Math.log2(Math.max(expected, 8) * 2)));
  }

  /** The id of the point, a new one when it was not there. */
  add(x: number, y: number, z: number): number {
    const slot = this.#findSlot(x, y, z);
    const known = this.#slots[slot];
    if (known > 0) return known - 1;
    const id = this.size++;
    if (this.size * 3 > this.#coordinates.length) this.#growCoordinates();
    this.#coordinates[id * 3] = x + 0;
    this.#coordinates[id * 3 + 1] = y + 0;
    this.#coordinates[id * 3 + 2] = z + 0;
    this.#slots[slot] = this.size;
    if (this.size * 2 > this.#slots.length) this.#growSlots();
    return id;
  }

  /** The id of the point, -1 when it is not there. */
  find(x: number, y: number, z: number): number {
    return this.#slots[this.#findSlot(x, y, z)] - 1;
  }

  /** x, y, z of every point in order of id; the table goes on writing into it. */
  get coordinates(): Float64Array {
    return this.#coordinates.subarray(0, this.size * 3);
  }

  #findSlot(x: number, y: number, z: number): number {
    const mask = this.#slots.length - 1;
    let slot = hashPoint(x, y, z) & mask;
    for (let known = this.#slots[slot]; known > 0; known = this.#slots[slot]) {
      const at = (known - 1) * 3;
      if (this.#coordinates[at] === x && this.#coordinates[at + 1] === y && this.#coordinates[at + 2] === z) break;
      slot = (slot + 1) & mask;
    }
    return slot;
  }

  #growCoordinates(): void {
    const grown = new Float64Array(this.#coordinates.length * 2);
    grown.set(this.#coordinates);
    this.#coordinates = grown;
  }

  #growSlots(): void {
    this.#slots = new Int32Array(this.#slots.length * 2);
    for (let id = 0; id < this.size; id++) {
      const at = id * 3;
      const slot = this.#findSlot(this.#coordinates[at], this.#coordinates[at + 1], this.#coordinates[at + 2]);
      this.#slots[slot] = id + 1;
    }
  }
}
