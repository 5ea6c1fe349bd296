import type { Bytes } from '../../../native/messages';

const PIECE = 1 << 16;

/** The shortest text that reads back as the same single-precision number. */
export function formatNumber(value: number): string {
  const short = Number(value.toPrecision(7));
  return String(Math.fround(short) === Math.fround(value) ? short : Number(value.toPrecision(9)));
}

/** Collects a long text as bytes: one text of a million lines may be longer than the browser allows. */
export class TextWriter {
  readonly #encoder = new TextEncoder();
  readonly #pieces: Uint8Array[] = [];
  #pending = '';
  #length = 0;

  write(text: string): void {
    this.#pending += text;
    if (this.#pending.length > PIECE) this.#flush();
  }

  finish(): Bytes {
    this.#flush();
    const whole = new Uint8Array(this.#length);
    let at = 0;
    for (const piece of this.#pieces) {
      whole.set(piece, at);
      at += piece.length;
    }
    return whole;
  }

  #flush(): void {
    const piece = this.#encoder.encode(this.#pending);
    this.#pieces.push(piece);
    this.#length += piece.length;
    this.#pending = '';
  }
}
