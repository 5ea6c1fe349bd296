/** One value of a packed list: text in stored files, the value itself in the undo log. */
export type PackedValue = string | number | boolean;

/** Reads a packed list from front to back. */
export interface ValueReader {
  readonly place: number;
  /** No more values than this are left: lengths that a file names are checked against it. */
  readonly mostLeft: number;
  isAtEnd(): boolean;
  moveTo(place: number): void;
  text(): string;
  number(): number;
  integer(): number;
  flag(): boolean;
  floats(count: number): Float32Array;
}

abstract class BaseReader implements ValueReader {
  place = 0;
  abstract readonly mostLeft: number;
  abstract isAtEnd(): boolean;
  abstract moveTo(place: number): void;
  protected abstract next(): PackedValue;

  text(): string {
    return String(this.next());
  }
  number(): number {
    return Number(this.next());
  }
  integer(): number {
    return Number.parseInt(this.text(), 10);
  }
  flag(): boolean {
    const value = this.next();
    return value === true || value === 'true';
  }
  floats(count: number): Float32Array {
    const values = new Float32Array(count);
    for (let index = 0; index < count; index++) values[index] = this.number();
    return values;
  }
}

class ListReader extends BaseReader {
  constructor(private readonly values: readonly PackedValue[]) {
    super();
  }
  get mostLeft(): number {
    return this.values.length - this.place;
  }
  isAtEnd(): boolean {
    return this.place >= this.values.length;
  }
  moveTo(place: number): void {
    this.place = place;
  }
  protected next(): PackedValue {
    return this.values[this.place++] ?? '';
  }
}

/** Reads the values where they stand: a sculpted mesh has millions, too many to cut the text into pieces first. */
class TextReader extends BaseReader {
  #offset = 0;
  constructor(private readonly source: string) {
    super();
  }
  get mostLeft(): number {
    return this.source.length - this.#offset + 1;
  }
  isAtEnd(): boolean {
    return this.#offset > this.source.length;
  }
  moveTo(place: number): void {
    if (place < this.place) throw new Error('A packed text is read from front to back only.');
    while (this.place < place && !this.isAtEnd()) this.next();
  }
  protected next(): string {
    const comma = this.source.indexOf(',', this.#offset);
    const end = comma < 0 ? this.source.length : comma;
    const value = this.source.slice(this.#offset, end);
    this.#offset = end + 1;
    this.place++;
    return value;
  }
}

export function readValues(packed: string | readonly PackedValue[]): ValueReader {
  return typeof packed === 'string' ? new TextReader(packed) : new ListReader(packed);
}
