type Numbers = Float64Array | Float32Array | Int32Array | Uint32Array | Uint8Array;

/** A longer copy: the array, then `added`, or that many zeros. */
export function extendArray<Kind extends Numbers>(array: Kind, added: ArrayLike<number> | number): Kind {
  const Kind = array.constructor as new (length: number) => Kind;
  const extended = new Kind(array.length + (typeof added === 'number' ? added : added.length));
  extended.set(array);
  if (typeof added !== 'number') extended.set(added, array.length);
  return extended;
}

/** A typed array that grows with what is added to it; lists of millions of plain numbers hold up the page. */
export class GrowingArray<Kind extends Numbers> {
  length: number;
  #array: Kind;

  /** Begins with the room that the given array has, behind its first `length` numbers. */
  constructor(room: Kind, length = 0) {
    this.#array = room;
    this.length = length;
  }

  push(value: number): void {
    if (this.length === this.#array.length) this.#array = extendArray(this.#array, this.length + 64);
    this.#array[this.length++] = value;
  }

  at(index: number): number {
    return this.#array[index];
  }

  get last(): number {
    return this.#array[this.length - 1];
  }

  /** Exactly what was added. */
  finish(): Kind {
    return this.#array.slice(0, this.length) as Kind;
  }
}
