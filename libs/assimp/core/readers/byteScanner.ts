import { readText } from '../textForm';

const TAB = 9;
const NEW_LINE = 10;
const RETURN = 13;
const BLANK = 32;
const PLUS = 43;
const MINUS = 45;
const DOT = 46;
const ZERO = 48;
const SMALL_E = 101;

const POWERS = Float64Array.from({ length: 23 }, (_, exponent) => Number(`1e${exponent}`));
const decoder = new TextDecoder();

const isDigit = (code: number) => code >= ZERO && code <= ZERO + 9;

/** Reads numbers and words straight from the bytes of a text file: texts for millions of lines take seconds. */
export class ByteScanner {
  at = 0;
  readonly bytes: Uint8Array;
  readonly end: number;

  constructor(bytes: Uint8Array, at = 0) {
    this.bytes = bytes;
    this.at = at;
    this.end = bytes.length;
  }

  isAtEnd(): boolean {
    return this.at >= this.end;
  }

  isAtLineEnd(): boolean {
    const code = this.bytes[this.at];
    return this.at >= this.end || code === NEW_LINE || code === RETURN;
  }

  /** Within the line. */
  skipBlanks(): void {
    while (this.at < this.end && (this.bytes[this.at] === BLANK || this.bytes[this.at] === TAB)) this.at++;
  }

  skipWhitespace(): void {
    while (this.at < this.end && this.bytes[this.at] <= BLANK) this.at++;
  }

  skipLine(): void {
    while (!this.isAtLineEnd()) this.at++;
    this.at += this.bytes[this.at] === RETURN && this.bytes[this.at + 1] === NEW_LINE ? 2 : 1;
  }

  /** The next number of this line, NaN when something else comes. */
  readNumber(): number {
    this.skipBlanks();
    const start = this.at;
    const { bytes } = this;
    let at = start;
    const isNegative = bytes[at] === MINUS;
    if (isNegative || bytes[at] === PLUS) at++;
    let digits = 0;
    let value = 0;
    let exponent = 0;
    for (; isDigit(bytes[at]); at++, digits++) value = value * 10 + bytes[at] - ZERO;
    if (bytes[at] === DOT) {
      for (at++; isDigit(bytes[at]); at++, digits++, exponent--) value = value * 10 + bytes[at] - ZERO;
    }
    if (digits === 0) return Number.NaN;
    if ((bytes[at] | 32) === SMALL_E) {
      const sign = bytes[at + 1] === MINUS ? -1 : 1;
      let power = 0;
      at += bytes[at + 1] === MINUS || bytes[at + 1] === PLUS ? 2 : 1;
      for (; isDigit(bytes[at]); at++) power = power * 10 + bytes[at] - ZERO;
      exponent += sign * power;
    }
    this.at = at;
    // Beyond these sizes the quick way is no longer exact.
    if (digits > 15 || exponent < -22 || exponent > 22) return Number(decoder.decode(bytes.subarray(start, at)));
    const size = exponent < 0 ? value / POWERS[-exponent] : value * POWERS[exponent];
    return isNegative ? -size : size;
  }

  /** Up to the next blank or line end; empty at the line's end. */
  readWord(): string {
    this.skipBlanks();
    const start = this.at;
    while (this.at < this.end && this.bytes[this.at] > BLANK) this.at++;
    return readText(this.bytes.subarray(start, this.at));
  }

  /** The rest of the line without surrounding blanks; the line is then behind. */
  readRest(): string {
    const start = this.at;
    this.skipLine();
    return readText(this.bytes.subarray(start, this.at)).trim();
  }
}
