/**
 * Splits a text of "element.key = value" lines into elements and reads their values with types.
 * Parsing only cuts values into words; whether they are numbers or known choices is checked when a
 * reader asks for them. The readers build on each other down to the stored words, and what doesn't
 * fit ends in an error that names the full property.
 */
export type Triple = readonly [number, number, number];

const WORD = /"([^"]*)"|(\S+)/g;

/** The lines of one element, read with their types. */
export class Properties {
  readonly #prefix: string;
  readonly #values = new Map<string, string[]>();

  constructor(prefix: string) {
    this.#prefix = prefix;
  }

  set(key: string, value: string): void {
    // A quoted word may hold spaces or be empty, which ?? keeps. A key that comes again replaces
    // its earlier words.
    this.#values.set(
      key,
      [...value.matchAll(WORD)].map((match) => match[1] ?? match[2]),
    );
  }

  words(key: string): string[] | undefined {
    return this.#values.get(key);
  }

  /** A value of one word; a colour written out has none. */
  word(key: string): string | undefined {
    const words = this.#values.get(key);
    return words?.length === 1 ? words[0] : undefined;
  }

  requiredWord(key: string): string {
    return this.word(key) ?? this.refuse(key, 'is missing');
  }

  choice<const Choice extends string>(key: string, choices: readonly Choice[]): Choice {
    // The first choice is also the default, so the order of the list matters.
    const word = this.word(key) ?? choices[0];
    return choices.find((choice) => choice === word) ?? this.refuse(key, `is none of ${choices.join(', ')}`);
  }

  numbers(key: string, fallback: readonly number[]): number[] {
    // The fallback also sets how many numbers are needed: with [1, 1, 1], "0.5 0.5" is refused,
    // and so is a word that gives NaN.
    const numbers = this.#values.get(key)?.map(Number) ?? [...fallback];
    if (numbers.length === fallback.length && numbers.every(Number.isFinite)) return numbers;
    return this.refuse(key, `needs ${fallback.length} finite number(s)`);
  }

  number(key: string, fallback: number): number {
    return this.numbers(key, [fallback])[0];
  }

  flag(key: string): boolean {
    return this.number(key, 0) !== 0;
  }

  triple(key: string, fallback: Triple): Triple {
    const [x, y, z] = this.numbers(key, fallback);
    return [x, y, z];
  }

  refuse(key: string, reason: string): never {
    throw new Error(`The property "${this.#prefix}.${key}" ${reason}.`);
  }
}

/** The elements of a text by their names: "film", "scene.camera", "scene.lights.sun". */
export type Elements = Map<string, Properties>;

/**
 * "scene.lights.sun.gain = 1 1 1" gives the element "scene.lights.sun", the key "gain" and the
 * value "1 1 1".
 */
const LINE = /^(film|scene\.camera|scene\.\w+\.[^.\s]+)\.(\S+)\s*=\s*(.*)$/;

export function parseElements(text: string): Elements {
  const elements: Elements = new Map();
  for (const line of text.split('\n').map((raw) => raw.trim())) {
    if (!line) continue;
    const [, name, key, value] = LINE.exec(line) ?? [];
    if (!name) throw new Error(`The line "${line.slice(0, 200)}" is no property.`);
    const element = elements.get(name) ?? new Properties(name);
    element.set(key, value);
    elements.set(name, element);
  }
  return elements;
}
