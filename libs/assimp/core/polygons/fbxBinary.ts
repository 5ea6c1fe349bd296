/*
 * Reads a binary FBX file into a tree of nodes that can be changed and encoded again. One reader
 * walks the bytes from front to back with a single position that its methods share, so the order
 * of the reads must be the order of the fields. In and below a Geometry node, texts and lists of
 * floats, doubles and 32-bit integers are decoded. Other values stay as undecoded bytes, their
 * type letter included. Wrong lengths and unknown kinds of values throw.
 */
import type { Bytes } from '../../../native/messages';
import { inflate } from '../archive';
import { type FbxNode, type FbxValue, RawValue } from '../writers/fbxNodes';

const START = 'Kaydara FBX Binary';
const FIRST_NODE = 27;
const VERSION_AT = 23;
/** From this version on, the places and lengths of nodes have 64 bits. */
const WIDE_VERSION = 7500;
const SIZES: Record<string, number> = { Y: 2, C: 1, B: 1, I: 4, F: 4, D: 8, L: 8 };
const ARRAYS = 'fdlib';

export const isBinaryFbx = (bytes: Bytes): boolean =>
  new TextDecoder('latin1').decode(bytes.subarray(0, START.length)) === START;

/** In thousandths; NaN where the file breaks off before it. */
export const readVersion = (bytes: Bytes): number => bytes[VERSION_AT] + 256 * bytes[VERSION_AT + 1];

class BinaryReader {
  #at = FIRST_NODE;
  readonly #bytes: Bytes;
  readonly #view: DataView;
  readonly #isWide: boolean;

  constructor(bytes: Bytes) {
    this.#bytes = bytes;
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
    // Bytes 232 and 28 give 232 + 256 * 28 = 7400, below the limit, so places have 32 bits. NaN
    // compares as false and takes the same narrow form.
    this.#isWide = readVersion(bytes) >= WIDE_VERSION;
  }

  /** Nodes up to the empty one that ends them. */
  readNodes(isShape: boolean): FbxNode[] {
    const nodes: FbxNode[] = [];
    for (;;) {
      const end = this.#readPlace();
      const amount = this.#readPlace();
      // Not needed here, but it has to be read past: the length of the name comes right behind it.
      this.#readPlace();
      const nameLength = this.#bytes[this.#at++];
      // The empty node is consumed whole before this return, so the position is then exactly where
      // the parent's block should end.
      if (end === 0) return nodes;
      const name = new TextDecoder().decode(this.#take(nameLength));
      const knows = isShape || name === 'Geometry';
      const values = Array.from({ length: amount }, () => this.#readValue(knows));
      const hasBlock = this.#at < end;
      const children = hasBlock ? this.readNodes(knows) : [];
      nodes.push({ name, values, children, hasEmptyBlock: hasBlock && children.length === 0 });
      // Without this check a misread value would shift everything that follows it.
      if (this.#at !== end) throw new Error(`The part "${name}" of the FBX file has a wrong length.`);
    }
  }

  #take(length: number): Bytes {
    this.#at += length;
    return this.#bytes.subarray(this.#at - length, this.#at);
  }

  #readWord(): number {
    this.#at += 4;
    return this.#view.getUint32(this.#at - 4, true);
  }

  #readPlace(): number {
    return this.#readWord() + (this.#isWide ? this.#readWord() * 2 ** 32 : 0);
  }

  /** Only what describes shapes is taken apart. */
  #readValue(knows: boolean): FbxValue {
    const start = this.#at;
    const kind = String.fromCharCode(this.#bytes[this.#at++]);
    if (ARRAYS.includes(kind)) {
      const [count, packing, length] = [this.#readWord(), this.#readWord(), this.#readWord()];
      const content = this.#take(length);
      // Lists of other kinds, and lists outside shapes, fall through to the raw value below; the
      // position is already behind them.
      if (knows && 'fdi'.includes(kind)) return readNumbers(kind, count, packing === 1 ? inflate(content) : content);
    } else if (kind === 'S' || kind === 'R') {
      const content = this.#take(this.#readWord());
      if (knows && kind === 'S') return new TextDecoder().decode(content);
    } else if (SIZES[kind]) this.#at += SIZES[kind];
    else throw new Error('The FBX file holds a value of an unknown kind.');
    return new RawValue(this.#bytes.subarray(start, this.#at));
  }
}

function readNumbers(kind: string, count: number, content: Bytes): Int32Array | Float64Array {
  // The content may start at any offset, which a typed array over the same buffer would not allow.
  // Floats are widened, so callers meet two types of list.
  const view = new DataView(content.buffer, content.byteOffset, content.length);
  if (kind === 'i') return new Int32Array(count).map((_, at) => view.getInt32(at * 4, true));
  const read =
    kind === 'd' ? (at: number) => view.getFloat64(at * 8, true) : (at: number) => view.getFloat32(at * 4, true);
  return new Float64Array(count).map((_, at) => read(at));
}

export const readBinaryFbx = (bytes: Bytes): FbxNode[] => new BinaryReader(bytes).readNodes(false);
