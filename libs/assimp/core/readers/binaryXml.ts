import type { Bytes } from '../../../native/messages';
import type { XmlElement } from '../xml';

/** What a document may take for known when it names a vocabulary in place of spelling its words out. */
export interface Vocabulary {
  /** By their numbers, from 0; those that nobody asks for may be left out. */
  elements: Record<number, string>;
  attributes: Record<number, string>;
  values: readonly string[];
  /** Unpackers of lists of numbers, beside the standard ones. */
  algorithms: Record<number, (bytes: Bytes) => ArrayLike<number>>;
}

/**
 * Lengths and indexes have a short form in the rest of their first byte and longer ones behind it. Each form: the bits
 * that tell it, the bits of the byte that belong to the number, the bytes that follow, the smallest number it holds.
 */
type NumberForms = readonly (readonly [mask: number, mark: number, bits: number, bytes: number, least: number])[];

const LENGTH_AT_BIT_2: NumberForms = [
  [0x40, 0, 0x3f, 0, 1],
  [0x7f, 0x40, 0, 1, 65],
  [0x7f, 0x60, 0, 4, 321],
];
const LENGTH_AT_BIT_5: NumberForms = [
  [0x08, 0, 0x07, 0, 1],
  [0x0f, 0x08, 0, 1, 9],
  [0x0f, 0x0c, 0, 4, 265],
];
const LENGTH_AT_BIT_7: NumberForms = [
  [0x02, 0, 0x01, 0, 1],
  [0x03, 0x02, 0, 1, 3],
  [0x03, 0x03, 0, 4, 259],
];
const INDEX_AT_BIT_2: NumberForms = [
  [0x40, 0, 0x3f, 0, 0],
  [0x60, 0x40, 0x1f, 1, 64],
  [0x70, 0x60, 0x0f, 2, 8256],
];
const INDEX_AT_BIT_3: NumberForms = [
  [0x20, 0, 0x1f, 0, 0],
  [0x38, 0x20, 0x07, 1, 32],
  [0x38, 0x28, 0x07, 2, 2080],
  [0x3f, 0x30, 0, 3, 526_368],
];
const INDEX_AT_BIT_4: NumberForms = [
  [0x10, 0, 0x0f, 0, 0],
  [0x1c, 0x10, 0x03, 1, 16],
  [0x1c, 0x14, 0x03, 2, 1040],
  [0x1f, 0x18, 0, 3, 263_184],
];

const SIGNATURE = 0xe0000001;
const [END, TWO_ENDS] = [0xf0, 0xff];
const [INSTRUCTION, COMMENT] = [0xe1, 0xe2];
const ALPHABETS = ['0123456789-+.E ', '0123456789-:TZ '];

const damaged = () => new Error('The binary XML in the file is damaged or breaks off in the middle.');

function readEach(bytes: Bytes, width: number, read: (view: DataView, at: number) => number): Float64Array {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  return new Float64Array(Math.floor(bytes.length / width)).map((_, place) => read(view, place * width));
}

const STANDARD_ALGORITHMS: Vocabulary['algorithms'] = {
  2: (bytes) => readEach(bytes, 2, (view, at) => view.getInt16(at)),
  3: (bytes) => readEach(bytes, 4, (view, at) => view.getInt32(at)),
  4: (bytes) => readEach(bytes, 8, (view, at) => Number(view.getBigInt64(at))),
  6: (bytes) => readEach(bytes, 4, (view, at) => view.getFloat32(at)),
  7: (bytes) => readEach(bytes, 8, (view, at) => view.getFloat64(at)),
};
const [BOOLEANS, PLAIN_TEXT] = [5, 9];

/** The first four bits tell how many of the last byte are unused. */
function readBooleans(bytes: Bytes): string {
  const length = bytes.length * 8 - 4 - (bytes[0] >> 4);
  return Array.from({ length }, (_, at) => Boolean(bytes[(at + 4) >> 3] & (0x80 >> ((at + 4) % 8)))).join(' ');
}

/** Half a byte for each character; all four bits set fill the last byte up. */
const readAlphabet = (bytes: Bytes, alphabet: string) =>
  Array.from(bytes, (byte) => alphabet.charAt(byte >> 4) + alphabet.charAt(byte & 0x0f)).join('');

/** Words in the order of their first appearance, which the document later names by number. */
class Names {
  readonly #names: Record<number, string>;
  /** How long a vocabulary is depends on its edition: words behind it get no number, and read as unknown. */
  #count: number | undefined;

  constructor(known?: Record<number, string>) {
    this.#names = { ...known };
    this.#count = known ? undefined : 0;
  }

  add(name: string): string {
    if (this.#count !== undefined) this.#names[this.#count++] = name;
    return name;
  }

  get = (index: number): string => this.#names[index] ?? '';
}

class BinaryXmlReader {
  readonly #bytes: Bytes;
  #at: number;
  #elements = new Names();
  #attributes = new Names();
  #localNames = new Names();
  #values: string[] = [];
  #algorithms = STANDARD_ALGORITHMS;

  constructor(bytes: Bytes) {
    this.#bytes = bytes;
    // An XML declaration may stand in front.
    this.#at = bytes[0] === 0x3c ? bytes.indexOf(0x3e) + 1 : 0;
  }

  #take(length: number): Bytes {
    if (this.#at + length > this.#bytes.length) throw damaged();
    this.#at += length;
    return this.#bytes.subarray(this.#at - length, this.#at);
  }

  #byte = (): number => this.#take(1)[0];

  #number(first: number, forms: NumberForms): number {
    const form = forms.find(([mask, mark]) => (first & mask) === mark);
    if (!form) throw damaged();
    const [, , bits, bytes, least] = form;
    return least + this.#take(bytes).reduce((sum, byte) => sum * 256 + byte, first & bits);
  }

  #word(names = new Names()): string {
    const first = this.#byte();
    if (first & 0x80) return names.get(this.#number(first, INDEX_AT_BIT_2));
    return names.add(new TextDecoder().decode(this.#take(this.#number(first, LENGTH_AT_BIT_2))));
  }

  /** The two lowest bits tell whether a prefix and a namespace are there. */
  #skipNamespace(first: number): void {
    if (first & 2) this.#word();
    if (first & 1) this.#word();
  }

  #spelledName(first: number, names: Names): string {
    this.#skipNamespace(first);
    return names.add(this.#word(this.#localNames));
  }

  #decode(algorithm: number, bytes: Bytes): string {
    if (algorithm === BOOLEANS) return readBooleans(bytes);
    if (algorithm === PLAIN_TEXT) return new TextDecoder().decode(bytes);
    const unpack = this.#algorithms[algorithm];
    if (!unpack) throw new Error(`The file packs numbers in a way that cannot be read (algorithm ${algorithm + 1}).`);
    return Array.from(unpack(bytes)).join(' ');
  }

  #value(known: string[] = []): string {
    const first = this.#byte();
    if (first === 0xff) return '';
    if (first & 0x80) return known[this.#number(first, INDEX_AT_BIT_2)] ?? '';
    const kind = (first >> 4) & 3;
    const last = kind < 2 ? first : this.#byte();
    const method = ((first & 0x0f) << 4) | (last >> 4);
    const bytes = this.#take(this.#number(last, LENGTH_AT_BIT_5));
    let value: string;
    if (kind < 2) value = new TextDecoder(kind === 0 ? 'utf-8' : 'utf-16be').decode(bytes);
    else value = kind === 2 ? readAlphabet(bytes, ALPHABETS[method] ?? '') : this.#decode(method, bytes);
    if (first & 0x40) known.push(value);
    return value;
  }

  #skipText(first: number): void {
    if (first & 0x20) this.#number(first, INDEX_AT_BIT_4);
    else this.#take(this.#number(first & 0x08 ? this.#byte() : first, LENGTH_AT_BIT_7));
  }

  #elementName(start: number): string {
    let first = start;
    if ((first & 0x3f) === 0x38) {
      for (let next = this.#byte(); next !== END; next = this.#byte()) this.#skipNamespace(next);
      first = this.#byte();
    }
    if ((first & 0x3c) === 0x3c) return this.#spelledName(first, this.#elements);
    return this.#elements.get(this.#number(first, INDEX_AT_BIT_3));
  }

  /** Answers whether the element ends together with its attributes. */
  #readAttributes({ attributes }: XmlElement): boolean {
    for (;;) {
      const first = this.#byte();
      if (first === END || first === TWO_ENDS) return first === TWO_ENDS;
      const isSpelled = (first & 0xfc) === 0x78;
      const name = isSpelled
        ? this.#spelledName(first, this.#attributes)
        : this.#attributes.get(this.#number(first, INDEX_AT_BIT_2));
      attributes[name] = this.#value(this.#values);
    }
  }

  #readHeader({ elements, attributes, values, algorithms }: Vocabulary): void {
    if (this.#take(4).reduce((sum, byte) => sum * 256 + byte, 0) !== SIGNATURE) {
      throw new Error('The file is no binary XML.');
    }
    const parts = this.#byte();
    const tables = parts & 0x20 ? (this.#byte() << 8) | this.#byte() : 0;
    if (parts & 0x58 || tables & 0x0fff) throw new Error('The file brings tables of its own, which cannot be read.');
    if (tables) {
      this.#word();
      this.#elements = new Names(elements);
      this.#attributes = new Names(attributes);
      this.#localNames = new Names({});
      this.#values = [...values];
    }
    this.#algorithms = { ...STANDARD_ALGORITHMS, ...algorithms };
    if (parts & 0x04) this.#word();
    if (parts & 0x02) this.#byte();
    if (parts & 0x01) this.#value();
  }

  read(vocabulary: Vocabulary): XmlElement {
    this.#readHeader(vocabulary);
    const root: XmlElement = { name: '', attributes: {}, children: [], text: '' };
    const open = [root];
    while (open.length > 0) {
      const first = this.#byte();
      if (first < 0x80) {
        const element = { name: this.#elementName(first), attributes: Object.create(null), children: [], text: '' };
        open[open.length - 1].children.push(element);
        if (!(first & 0x40 && this.#readAttributes(element))) open.push(element);
      } else if (first < 0xc0) this.#skipText(first);
      else if (first === END || first === TWO_ENDS) open.splice(first === END ? -1 : -2);
      else if (first === INSTRUCTION || first === COMMENT) {
        if (first === INSTRUCTION) this.#word();
        this.#value();
      } else throw damaged();
    }
    return root;
  }
}

/** Reads a Fast Infoset document into elements with their attributes; text between them is left out. */
export const parseBinaryXml = (bytes: Bytes, vocabulary: Vocabulary): XmlElement =>
  new BinaryXmlReader(bytes).read(vocabulary);
