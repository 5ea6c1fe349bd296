/**
 * Walks over G-code bytes one line per next() and keeps a running picture of the machine: head
 * position, feed rate, filament count and counting modes. Each call first parses the line into a
 * command number and lettered values, then applies that command to the state left by the lines
 * before, so the order of reading matters. The same arrays serve the whole walk, so whatever must
 * outlast the next call has to be copied.
 */
const NEWLINE = 10;
const BLANK = 32;
const OPENING_BRACKET = 40;
const CLOSING_BRACKET = 41;
const PLUS = 43;
const MINUS = 45;
const POINT = 46;
const ZERO = 48;
const SEMICOLON = 59;
const LOWER_CASE = 32;
const LOWER_A = 97;

/**
 * Setting bit 32 folds the cases together: X (88) and x (120) both give 120 - 97 = 23.
 */
const letter = (name: string) => (name.charCodeAt(0) | LOWER_CASE) - LOWER_A;

/** The letters of a line's words. */
export const Word = {
  A: letter('A'),
  B: letter('B'),
  E: letter('E'),
  F: letter('F'),
  P: letter('P'),
  R: letter('R'),
  S: letter('S'),
  T: letter('T'),
  X: letter('X'),
  Y: letter('Y'),
  Z: letter('Z'),
};
/**
 * An axis has the same index here as in `from` and `to`, so the order must stay.
 */
export const AXES = [Word.X, Word.Y, Word.Z];

/**
 * Keeps the letters apart for numbers below 10,000: G92 becomes 6 * 10,000 + 92 = 60092.
 */
const COMMANDS_A_LETTER = 10_000;
/** A command as one number, so that millions of lines need no text. */
export const command = (name: string): number => letter(name) * COMMANDS_A_LETTER + Number(name.slice(1));

export const NO_COMMAND = -1;
const [G0, G1, G10, G11, G90, G91, G92, M82, M83] = 'G0 G1 G10 G11 G90 G91 G92 M82 M83'.split(' ').map(command);

const ROUNDING = 1e-9;

const decoder = new TextDecoder();

/** Walks through G-code line by line, on its bytes, and follows the head and the filament. */
export class GcodeReader {
  /** The present line, without its line feed. */
  start = 0;
  /**
   * The index of the line feed, or the length of the bytes on a last line without one. At -1 the
   * first next() starts at byte 0.
   */
  end = -1;
  command = NO_COMMAND;
  /** False when a word of the line has no finite number. */
  isNumeric = true;

  /** The head before and after the line; NaN while an axis is not known. */
  readonly from = new Float64Array(3);
  readonly to = new Float64Array(3).fill(Number.NaN);
  /** Millimetres a minute. */
  feedRate = Number.NaN;
  /** What the line feeds, in the flavour's unit; below zero it retracts. */
  fed = 0;
  isRetracted = false;
  movesAreRelative = false;
  feedIsRelative = false;

  /**
   * One bit for each letter on the line. Only these bits tell which #values are current, as old
   * numbers are not erased.
   */
  #words = 0;
  readonly #values = new Float64Array(26);
  #at = 0;
  #filament = 0;

  constructor(readonly bytes: Uint8Array) {}

  /** False after the last line. */
  next(): boolean {
    this.start = this.end + 1;
    if (this.start >= this.bytes.length) return false;
    this.#readWords();
    this.#follow();
    return true;
  }

  get isMove(): boolean {
    return this.command === G0 || this.command === G1;
  }

  get isComment(): boolean {
    return this.bytes[this.start] === SEMICOLON;
  }

  has(word: number): boolean {
    return (this.#words & (1 << word)) !== 0;
  }

  value(word: number, fallback = Number.NaN): number {
    return this.has(word) ? this.#values[word] : fallback;
  }

  text(): string {
    return decoder.decode(this.bytes.subarray(this.start, this.end));
  }

  #readWords(): void {
    const { bytes } = this;
    this.command = NO_COMMAND;
    this.#words = 0;
    this.isNumeric = true;
    this.#at = this.start;
    let inBrackets = false;
    while (this.#at < bytes.length && bytes[this.#at] !== NEWLINE && bytes[this.#at] !== SEMICOLON) {
      const byte = bytes[this.#at++];
      // This also drops the carriage return of a CRLF line end.
      if (byte <= BLANK) continue;
      if (byte === OPENING_BRACKET || byte === CLOSING_BRACKET) inBrackets = byte === OPENING_BRACKET;
      else if (!inBrackets) this.#readWord((byte | LOWER_CASE) - LOWER_A);
    }
    while (this.#at < bytes.length && bytes[this.#at] !== NEWLINE) this.#at++;
    this.end = this.#at;
  }

  /**
   * The first word becomes the command, later ones become values. A command without a readable
   * number is NaN: it matches no known command, yet differs from NO_COMMAND, so the words after it
   * still land in the values.
   */
  #readWord(word: number): void {
    const value = word >= 0 && word < this.#values.length ? this.#readNumber() : Number.NaN;
    if (Number.isNaN(value)) this.isNumeric = false;
    if (this.command === NO_COMMAND) {
      this.command = word * COMMANDS_A_LETTER + value;
    } else if (word >= 0 && word < this.#values.length) {
      this.#words |= 1 << word;
      this.#values[word] = value;
    }
  }

  /**
   * For -1.25 the digits grow to 125 and the divisor to 100, which are divided once at the end.
   * The divisor stays 0 until a point is met; a second point ends the number.
   */
  #readNumber(): number {
    const { bytes } = this;
    let at = this.#at;
    const sign = bytes[at] === MINUS ? -1 : 1;
    if (bytes[at] === MINUS || bytes[at] === PLUS) at++;
    let digits = 0;
    let count = 0;
    let divisor = 0;
    for (; at < bytes.length; at++) {
      const digit = bytes[at] - ZERO;
      if (digit >= 0 && digit <= 9) {
        digits = digits * 10 + digit;
        divisor *= 10;
        count++;
      } else if (bytes[at] === POINT && divisor === 0) divisor = 1;
      else break;
    }
    this.#at = at;
    return count > 0 ? (sign * digits) / (divisor || 1) : Number.NaN;
  }

  #follow(): void {
    const { from, to } = this;
    for (let axis = 0; axis < 3; axis++) from[axis] = to[axis];
    this.fed = 0;
    if (this.isMove) this.#move();
    else if (this.command === G92) this.#setPosition();
    else if (this.command === G10 || this.command === G11) this.isRetracted = this.command === G10;
    else if (this.command === G90 || this.command === G91) this.movesAreRelative = this.command === G91;
    else if (this.command === M82 || this.command === M83) this.feedIsRelative = this.command === M83;
  }

  /** Some flavours call the filament's axis A. */
  get #filamentWord(): number {
    return this.has(Word.E) ? Word.E : Word.A;
  }

  #move(): void {
    for (let axis = 0; axis < 3; axis++) {
      if (this.has(AXES[axis])) this.to[axis] = this.#values[AXES[axis]] + (this.movesAreRelative ? this.to[axis] : 0);
    }
    this.feedRate = this.value(Word.F, this.feedRate);
    const word = this.#filamentWord;
    if (!this.has(word)) return;
    // With the count at 10, an absolute E12.5 feeds 2.5 and a relative one 12.5. G91 makes the
    // filament relative too, even after M82.
    this.fed = this.#values[word] - (this.feedIsRelative || this.movesAreRelative ? 0 : this.#filament);
    this.#filament += this.fed;
    // Subtracting floats can leave a tiny remainder, which must not count as feeding or
    // retracting.
    if (Math.abs(this.fed) > ROUNDING) this.isRetracted = this.fed < 0;
  }

  /**
   * Renames the present place without moving or feeding, so `fed` stays 0. `from` keeps the old
   * coordinates: the difference to `to` is no distance here.
   */
  #setPosition(): void {
    for (let axis = 0; axis < 3; axis++) this.to[axis] = this.value(AXES[axis], this.to[axis]);
    this.#filament = this.value(this.#filamentWord, this.#filament);
  }
}

export const readerOf = (text: string) => new GcodeReader(new TextEncoder().encode(text));
