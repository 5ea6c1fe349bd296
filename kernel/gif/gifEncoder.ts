import { THREEkv } from '../base/namespace';
import { ByteChunks } from './byteChunks';
import { LZWEncoder } from './lzwEncoder';
import { NeuQuant } from './neuQuant';

export interface GifSettings {
  width: number;
  height: number;
  /** How long each frame shows, in milliseconds. */
  delay: number;
  /** 0 repeats for ever; without it the film is shown once. */
  repeat?: number;
  /** 1 looks at every pixel, 20 at one in 20. */
  quality?: number;
  /** As 0xRRGGBB. */
  transparent?: number;
}

const COLOR_DEPTH = 8;
/** A table of 2 to the power of one more. */
const TABLE_SIZE = 7;
/** Browsers show anything shorter much too long. In hundredths of a second. */
const SHORTEST_DELAY = 2;
const KEEP = 1;
const CLEAR = 2;

/** Writes an animated picture, each frame with the colours that suit it best. */
export class GIFEncoder {
  readonly #out = new ByteChunks();
  readonly #settings: Required<Pick<GifSettings, 'width' | 'height' | 'delay' | 'quality'>> & GifSettings;
  #frames = 0;
  #hundredths = 0;
  #isFinished = false;

  constructor(settings: GifSettings) {
    this.#settings = { ...settings, quality: Math.max(1, settings.quality ?? 10) };
    this.#out.pushText('GIF89a');
  }

  /** Four bytes for each pixel, from the top left on. */
  addFrame(image: Uint8Array | Uint8ClampedArray): void {
    const { width, height, quality, transparent } = this.#settings;
    if (this.#isFinished) throw new Error('The GIF is finished: it takes no more frames.');
    if (image.length !== width * height * 4)
      throw new Error(`A frame of ${width} × ${height} needs ${width * height * 4} bytes, not ${image.length}.`);
    const pixels = new Uint8Array(width * height * 3);
    for (let from = 0, to = 0; from < image.length; from += 4) {
      pixels[to++] = image[from];
      pixels[to++] = image[from + 1];
      pixels[to++] = image[from + 2];
    }
    const quantizer = new NeuQuant(pixels, quality);
    const palette = quantizer.process();
    const indices = new Uint8Array(width * height);
    for (let at = 0; at < indices.length; at++)
      indices[at] = quantizer.map(pixels[at * 3], pixels[at * 3 + 1], pixels[at * 3 + 2]);
    if (this.#frames === 0) this.#writeStart(palette);
    const hole =
      transparent === undefined
        ? undefined
        : quantizer.map((transparent >> 16) & 255, (transparent >> 8) & 255, transparent & 255);
    this.#writeFrame(palette, indices, hole);
    this.#frames++;
  }

  /** The bytes of the file, in pieces. */
  finish(): Uint8Array<ArrayBuffer>[] {
    if (!this.#isFinished) this.#out.push(0x3b);
    this.#isFinished = true;
    return this.#out.parts;
  }

  #writeStart(palette: Uint8Array): void {
    const out = this.#out;
    const { width, height, repeat } = this.#settings;
    out.pushShort(width);
    out.pushShort(height);
    out.pushAll([0x80 | 0x70 | TABLE_SIZE, 0, 0]);
    out.pushAll(palette);
    if (repeat === undefined) return;
    out.pushAll([0x21, 0xff, 11]);
    out.pushText('NETSCAPE2.0');
    out.pushAll([3, 1]);
    out.pushShort(repeat);
    out.push(0);
  }

  /** Rounded so that the sum stays true. */
  #nextDelay(): number {
    const end = ((this.#frames + 1) * this.#settings.delay) / 10;
    const delay = Math.max(SHORTEST_DELAY, Math.round(end - this.#hundredths));
    this.#hundredths += delay;
    return delay;
  }

  #writeFrame(palette: Uint8Array, indices: Uint8Array, hole: number | undefined): void {
    const out = this.#out;
    const { width, height } = this.#settings;
    out.pushAll([0x21, 0xf9, 4, ((hole === undefined ? KEEP : CLEAR) << 2) | (hole === undefined ? 0 : 1)]);
    out.pushShort(this.#nextDelay());
    out.pushAll([hole ?? 0, 0, 0x2c, 0, 0, 0, 0]);
    out.pushShort(width);
    out.pushShort(height);
    out.push(this.#frames === 0 ? 0 : 0x80 | TABLE_SIZE);
    if (this.#frames > 0) out.pushAll(palette);
    new LZWEncoder(indices, COLOR_DEPTH).encode(out);
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    GIFEncoder: typeof GIFEncoder;
  }
}

THREEkv.GIFEncoder = GIFEncoder;
