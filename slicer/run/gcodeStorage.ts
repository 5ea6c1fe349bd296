import type { Bytes } from '../../platform/slicing-engine/schema';

const FIRST_CAPACITY = 1000;
const GROWTH = 1.2;

/** Gathers the G-code that the engine sends layer by layer; the header comes last and goes first. */
export class GCodeStorage {
  buffer = new Uint8Array(FIRST_CAPACITY);
  size = 0;
  gcode_prefix: Uint8Array = new Uint8Array();

  init(): void {
    this.buffer = new Uint8Array(FIRST_CAPACITY);
    this.size = 0;
  }

  append(bytes: Uint8Array): void {
    let capacity = this.buffer.length;
    while (this.size + bytes.length > capacity) capacity = Math.floor(capacity * GROWTH);
    if (capacity > this.buffer.length) this.#moveInto(new Uint8Array(capacity), 0);
    this.buffer.set(bytes, this.size);
    this.size += bytes.length;
  }

  setPrefix(bytes: Uint8Array): void {
    this.gcode_prefix = bytes;
  }

  finalize(): void {
    this.#moveInto(new Uint8Array(this.gcode_prefix.length + this.size), this.gcode_prefix.length);
    this.buffer.set(this.gcode_prefix);
  }

  stealArrayBuffer(): Bytes {
    const { buffer } = this;
    this.init();
    return buffer;
  }

  #moveInto(larger: Bytes, offset: number): void {
    larger.set(this.buffer.subarray(0, this.size), offset);
    this.buffer = larger;
  }
}
