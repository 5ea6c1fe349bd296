import { extendArray, type Numbers } from './arrays';

/** A list of numbers of unknown length that stays a typed array: millions in a plain list hold up the page. */
export class GrowingNumbers<Kind extends Numbers> {
  length: number;
  #values: Kind;

  /** Begins with the room that the given array has, behind its first `length` numbers. */
  constructor(room: Kind, length = 0) {
    this.#values = room;
    this.length = length;
  }

  push(value: number): void {
    if (this.length === this.#values.length) this.#values = extendArray(this.#values, Math.max(64, this.length));
    this.#values[this.length++] = value;
  }

  at(position: number): number {
    return this.#values[position];
  }

  /** The numbers so far; valid until the next push. */
  view(): Kind {
    return this.#values.subarray(0, this.length) as Kind;
  }

  /** A copy with exactly the numbers so far. */
  finish(): Kind {
    return this.#values.slice(0, this.length) as Kind;
  }
}
