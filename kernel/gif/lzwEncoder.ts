import type { ByteChunks } from './byteChunks';

const LONGEST_CODE = 12;
const MOST_CODES = 1 << LONGEST_CODE;
const TABLE_SIZE = 5003;
const HASH_SHIFT = 4;
const BLOCK = 255;

/** Packs codes of changing lengths into blocks of bytes. */
class CodeWriter {
  #bits = 0;
  #bitCount = 0;
  readonly #block: number[] = [];

  constructor(private readonly out: ByteChunks) {}

  write(code: number, width: number): void {
    this.#bits |= code << this.#bitCount;
    this.#bitCount += width;
    while (this.#bitCount >= 8) this.#writeByte();
  }

  finish(): void {
    if (this.#bitCount > 0) this.#writeByte();
    this.#flush();
    this.out.push(0);
  }

  #writeByte(): void {
    this.#block.push(this.#bits & 0xff);
    this.#bits >>>= 8;
    this.#bitCount = Math.max(0, this.#bitCount - 8);
    if (this.#block.length === BLOCK) this.#flush();
  }

  #flush(): void {
    if (this.#block.length === 0) return;
    this.out.push(this.#block.length);
    this.out.pushAll(this.#block);
    this.#block.length = 0;
  }
}

/** Compresses palette numbers the way that pictures of this format keep them. */
export class LZWEncoder {
  readonly #indices: Uint8Array;
  readonly #codeSize: number;

  constructor(indices: Uint8Array, colorDepth: number) {
    this.#indices = indices;
    this.#codeSize = Math.max(2, colorDepth);
  }

  encode(out: ByteChunks): void {
    const indices = this.#indices;
    const clear = 1 << this.#codeSize;
    const writer = new CodeWriter(out);
    const keys = new Int32Array(TABLE_SIZE).fill(-1);
    const codes = new Int32Array(TABLE_SIZE);
    let [width, next] = [this.#codeSize + 1, clear + 2];
    out.push(this.#codeSize);
    writer.write(clear, width);
    let prefix = indices[0] ?? 0;
    for (let at = 1; at < indices.length; at++) {
      const pixel = indices[at];
      const key = (pixel << LONGEST_CODE) + prefix;
      let slot = (pixel << HASH_SHIFT) ^ prefix;
      const step = slot === 0 ? 1 : TABLE_SIZE - slot;
      while (keys[slot] !== key && keys[slot] >= 0) {
        slot -= step;
        if (slot < 0) slot += TABLE_SIZE;
      }
      if (keys[slot] === key) {
        prefix = codes[slot];
        continue;
      }
      writer.write(prefix, width);
      prefix = pixel;
      if (next < MOST_CODES) {
        // The reader knows this code one step later than we do.
        if (next === 1 << width && width < LONGEST_CODE) width++;
        keys[slot] = key;
        codes[slot] = next++;
        continue;
      }
      writer.write(clear, width);
      keys.fill(-1);
      [width, next] = [this.#codeSize + 1, clear + 2];
    }
    writer.write(prefix, width);
    if (next === 1 << width && width < LONGEST_CODE) width++;
    writer.write(clear + 1, width);
    writer.finish();
  }
}
