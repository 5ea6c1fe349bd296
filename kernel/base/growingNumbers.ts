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

  /** Makes room for so many further numbers: growing step by step copies each several times. */
  reserve(amount: number): void {
    const added = this.length + amount - this.#values.length;
    if (added > 0) this.#values = extendArray(this.#values, added);
  }

  push(value: number): void {
    if (this.length === this.#values.length) this.reserve(Math.max(64, this.length));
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
