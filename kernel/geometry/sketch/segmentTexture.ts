import { DataTexture, type InterleavedBuffer, RGBAIntegerFormat, UnsignedIntType } from 'three';

/** In texels, of which each end of a segment takes one: every graphics card has room for rows as long. */
export const SEGMENT_ROW = 2048;
const PER_TEXEL = 4;

/** The ends of segments with three coordinates and colours each, and a selection state. */
interface SegmentBuffers {
  positions: InterleavedBuffer;
  colors: InterleavedBuffer;
  states: InterleavedBuffer;
}

const toByte = (share: number) => Math.round(Math.min(Math.max(share, 0), 1) * 255);

/** What is drawn of the segments of a sketch, for a program that looks up its own. */
export class SegmentTexture {
  #texture: DataTexture | undefined;
  #words = new Uint32Array();
  #written: readonly unknown[] = [];

  /** Written anew only when a buffer has changed. */
  update({ positions, colors, states }: SegmentBuffers): DataTexture {
    const written = [positions, colors, states].flatMap((buffer) => [buffer, buffer.version]);
    if (this.#texture && written.every((value, at) => value === this.#written[at])) return this.#texture;
    this.#written = written;
    const ends = positions.array.length / 3;
    const texture = this.#makeRoom(ends);
    const words = this.#words;
    const floats = new Float32Array(words.buffer);
    for (let end = 0; end < ends; end++) {
      const [from, to] = [end * 3, end * PER_TEXEL];
      floats[to] = positions.array[from];
      floats[to + 1] = positions.array[from + 1];
      floats[to + 2] = positions.array[from + 2];
      const [red, green, blue] = [colors.array[from], colors.array[from + 1], colors.array[from + 2]];
      words[to + 3] = toByte(red) | (toByte(green) << 8) | (toByte(blue) << 16) | (states.array[end] << 24);
    }
    texture.needsUpdate = true;
    return texture;
  }

  dispose(): void {
    this.#texture?.dispose();
    this.#texture = undefined;
  }

  #makeRoom(ends: number): DataTexture {
    const rows = Math.max(1, Math.ceil(ends / SEGMENT_ROW));
    if (this.#texture?.image.height === rows) return this.#texture;
    this.dispose();
    this.#words = new Uint32Array(rows * SEGMENT_ROW * PER_TEXEL);
    this.#texture = new DataTexture(this.#words, SEGMENT_ROW, rows, RGBAIntegerFormat, UnsignedIntType);
    this.#texture.internalFormat = 'RGBA32UI';
    return this.#texture;
  }
}
