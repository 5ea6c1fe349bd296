/**
 * Gathers bytes in blocks of 65,536; every way of adding goes through push, which sets a full
 * block aside and opens the next.
 */
const CHUNK = 1 << 16;

/** Collects bytes without copying what is there already. */
export class ByteChunks {
  readonly #full: Uint8Array<ArrayBuffer>[] = [];
  #open = new Uint8Array(CHUNK);
  #size = 0;

  push(byte: number): void {
    if (this.#size === CHUNK) {
      this.#full.push(this.#open);
      this.#open = new Uint8Array(CHUNK);
      this.#size = 0;
    }
    this.#open[this.#size++] = byte;
  }

  pushAll(bytes: Iterable<number>): void {
    for (const byte of bytes) this.push(byte);
  }

  pushText(text: string): void {
    for (let at = 0; at < text.length; at++) this.push(text.charCodeAt(at));
  }

  /** The low byte first. */
  pushShort(value: number): void {
    // 258 goes out as 2 and then 1; bits above the sixteenth are dropped.
    this.push(value & 0xff);
    this.push((value >> 8) & 0xff);
  }

  get parts(): Uint8Array<ArrayBuffer>[] {
    // The open block is cut to its used part as a copy, so later pushes do not show in it.
    return [...this.#full, this.#open.slice(0, this.#size)];
  }
}
