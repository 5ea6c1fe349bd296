/** A list of numbers of unknown length that stays a typed array. */
export class GrowingNumbers<Kind extends Float64Array | Float32Array | Int32Array | Uint32Array> {
  length = 0;
  #values: Kind;

  constructor(values: Kind) {
    this.#values = values;
  }

  push(value: number): void {
    if (this.length === this.#values.length) this.#grow();
    this.#values[this.length++] = value;
  }

  at(position: number): number {
    return this.#values[position];
  }

  /** The numbers so far; valid until the next push. */
  view(): Kind {
    return this.#values.subarray(0, this.length) as Kind;
  }

  #grow(): void {
    const Kind = this.#values.constructor as new (length: number) => Kind;
    const grown = new Kind(Math.max(64, this.#values.length * 2));
    grown.set(this.#values);
    this.#values = grown;
  }
}
