/*
 * Encodes a tree of nodes as a binary FBX file. Sizes are worked out before the writing, since the
 * buffer is allocated once and every node begins with the offset of its end. The writer then moves
 * one cursor through the opening mark, the nodes and the foot. The size functions and the put
 * methods must agree to the byte for every kind of value, or the offsets no longer fit.
 */
import type { Bytes } from '../../../native/messages';

/** Whole numbers that need 64 bits, such as the ids of objects. */
export class Long {
  readonly value: number;

  constructor(value: number) {
    this.value = value;
  }
}

/**
 * Marks a number to be written as a 64-bit float, even if it is whole.
 */
export class Real {
  readonly value: number;

  constructor(value: number) {
    this.value = value;
  }
}

/** A value of another file with the letter of its kind, to be written as it was read. */
export class RawValue {
  readonly bytes: Uint8Array;

  constructor(bytes: Uint8Array) {
    this.bytes = bytes;
  }
}

/** Plain numbers are whole ones of 32 bits. */
export type FbxValue = string | number | boolean | Long | Real | RawValue | Uint8Array | Int32Array | Float64Array;

export interface FbxNode {
  name: string;
  values: FbxValue[];
  children: FbxNode[];
  /** Of other files: readers look for a place for children even where there are none. */
  hasEmptyBlock?: boolean;
}

export const node = (name: string, values: FbxValue[] = [], children: FbxNode[] = []): FbxNode => ({
  name,
  values,
  children,
});

const encoder = new TextEncoder();
/**
 * Three words of four bytes, for the end, the count of values and their size, and one byte for the
 * length of the name.
 */
const HEADER = 13;
/**
 * A block of children ends with a node header made of zeros.
 */
const END_MARK = 13;
/**
 * The letter of the kind and three words.
 */
const ARRAY_HEADER = 13;
const VERSION = 7400;
/** Fixed marks that readers look for at both ends of a file. */
const START = 'Kaydara FBX Binary  \0\x1a\0';
const FOOT_ID = [0xfa, 0xbc, 0xab, 0x09, 0xd0, 0xc8, 0xd4, 0x66, 0xb1, 0x76, 0xfb, 0x83, 0x1c, 0xf7, 0x26, 0x7e];
const END = [0xf8, 0x5a, 0x8c, 0x6a, 0xde, 0xf5, 0xd9, 0x7e, 0xec, 0xe9, 0x0c, 0xe3, 0x75, 0x8f, 0x29, 0x0b];

function sizeOfValue(value: FbxValue): number {
  // The letter, four bytes of length, then the UTF-8 bytes, which may outnumber the characters:
  // "é" takes 7 in all.
  if (typeof value === 'string') return 5 + encoder.encode(value).length;
  if (typeof value === 'boolean') return 2;
  if (typeof value === 'number') return 5;
  if (value instanceof Long || value instanceof Real) return 9;
  if (value instanceof RawValue) return value.bytes.length;
  if (value instanceof Uint8Array) return 5 + value.length;
  return ARRAY_HEADER + value.byteLength;
}

const sizeOfValues = ({ values }: FbxNode) => values.reduce((sum: number, value) => sum + sizeOfValue(value), 0);

const hasBlock = ({ children, hasEmptyBlock }: FbxNode) => children.length > 0 || hasEmptyBlock === true;

function sizeOfNode(one: FbxNode): number {
  const inner = one.children.reduce((sum, child) => sum + sizeOfNode(child), 0);
  // A node "A" with one plain number takes 13 + 1 + 5 = 19 bytes; with a child of the same form it
  // takes 19 + 19 + 13 = 51.
  return HEADER + one.name.length + sizeOfValues(one) + inner + (hasBlock(one) ? END_MARK : 0);
}

class FbxWriter {
  at = 0;
  readonly bytes: Bytes;
  readonly #view: DataView;

  constructor(size: number) {
    this.bytes = new Uint8Array(size);
    this.#view = new DataView(this.bytes.buffer);
  }

  put(bytes: ArrayLike<number>): void {
    this.bytes.set(bytes, this.at);
    this.at += bytes.length;
  }

  putWord(value: number): void {
    this.#view.setUint32(this.at, value, true);
    this.at += 4;
  }

  #putReal(value: number): void {
    this.#view.setFloat64(this.at, value, true);
    this.at += 8;
  }

  #putLong(value: number): void {
    // BigInt throws on a fraction, so a Long must hold a whole number.
    this.#view.setBigInt64(this.at, BigInt(value), true);
    this.at += 8;
  }

  #putKind(kind: string): void {
    this.bytes[this.at++] = kind.charCodeAt(0);
  }

  #putValue(value: FbxValue): void {
    if (typeof value === 'string' || value instanceof Uint8Array) {
      const bytes = typeof value === 'string' ? encoder.encode(value) : value;
      this.#putKind(typeof value === 'string' ? 'S' : 'R');
      this.putWord(bytes.length);
      this.put(bytes);
    } else if (value instanceof RawValue) {
      this.put(value.bytes);
    } else if (typeof value === 'boolean') {
      this.#putKind('C');
      this.bytes[this.at++] = value ? 1 : 0;
    } else if (typeof value === 'number') {
      this.#putKind('I');
      this.#view.setInt32(this.at, value, true);
      this.at += 4;
    } else if (value instanceof Long) {
      this.#putKind('L');
      this.#putLong(value.value);
    } else if (value instanceof Real) {
      this.#putKind('D');
      this.#putReal(value.value);
    } else {
      this.#putArray(value);
    }
  }

  #putArray(values: Int32Array | Float64Array): void {
    this.#putKind(values instanceof Int32Array ? 'i' : 'd');
    // The zero says that the array is not compressed, so the size that follows is that of the
    // plain numbers.
    for (const word of [values.length, 0, values.byteLength]) this.putWord(word);
    this.put(new Uint8Array(values.buffer, values.byteOffset, values.byteLength));
  }

  putNode(one: FbxNode): void {
    // The end counts from the start of the file: a node of 19 bytes at 27 gets 46. The cursor is
    // read before this word moves it.
    this.putWord(this.at + sizeOfNode(one));
    this.putWord(one.values.length);
    this.putWord(sizeOfValues(one));
    // The length is one byte and counts characters, so names must be plain ASCII of at most 255.
    this.bytes[this.at++] = one.name.length;
    this.put(encoder.encode(one.name));
    for (const value of one.values) this.#putValue(value);
    for (const child of one.children) this.putNode(child);
    // The buffer starts out as zeros, so stepping over the mark is enough to write it.
    if (hasBlock(one)) this.at += END_MARK;
  }
}

/** A whole file of version 7.4. */
export function encodeFbx(nodes: readonly FbxNode[]): Bytes {
  // The mark and the version come before the nodes, and an empty header closes the outermost list.
  const length = nodes.reduce((sum, one) => sum + sizeOfNode(one), START.length + 4) + END_MARK;
  const behindFootId = length + FOOT_ID.length + 4;
  // Between 1 and 16 bytes: an offset of 165 gets 11 and reaches 176, while one already at a
  // multiple of 16 gets 16 more.
  const padding = 16 - (behindFootId % 16);
  const writer = new FbxWriter(behindFootId + padding + 4 + 120 + END.length);
  writer.put(encoder.encode(START));
  writer.putWord(VERSION);
  for (const one of nodes) writer.putNode(one);
  writer.at = length;
  writer.put(FOOT_ID);
  writer.at = behindFootId + padding;
  writer.putWord(VERSION);
  writer.at += 120;
  writer.put(END);
  return writer.bytes;
}
