import { GrowingNumbers } from '../../../../kernel/base/growingNumbers';
import type { Bytes } from '../../../native/messages';
import { ByteScanner } from './byteScanner';

const HEADER = 84;
const TRIANGLE = 50;
const SLICE = 20_000;
const LETTER_V = 118;
const LOOK_AHEAD = 1024;
/** Programs that write as they go put this in place of the count. */
const UNKNOWN_COUNT = 0xffff_ffff;
const OTHER_FORMAT = 'It holds no STL model. Give the file the ending of its own format.';

/** A binary file may begin with "solid" too, but its numbers hold zero bytes. */
function isText(bytes: Uint8Array): boolean {
  const head = bytes.subarray(0, LOOK_AHEAD);
  return !head.includes(0) && /^\s*(solid|facet)/im.test(new TextDecoder().decode(head));
}

/** No model reaches so far, in millimetres. */
const FARTHEST = 1e15;

/** What other files hold reads as numbers of any size; only a few are wrong where a model is damaged. */
function isModel(positions: Float32Array): boolean {
  const head = positions.subarray(0, LOOK_AHEAD);
  return head.filter((number) => !(Math.abs(number) < FARTHEST)).length * 10 <= head.length;
}

const readCount = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset).getUint32(HEADER - 4, true);

/** The size of the file tells more than a count that is missing or wrong. */
function countTriangles(bytes: Uint8Array): number {
  const counted = readCount(bytes);
  const present = Math.floor((bytes.length - HEADER) / TRIANGLE);
  const rest = bytes.length - HEADER - counted * TRIANGLE;
  return counted === 0 || rest < 0 || rest % TRIANGLE === 0 ? present : counted;
}

function* readBinary(bytes: Uint8Array): Generator<void, Float32Array> {
  if (bytes.length < HEADER) throw new Error('The file is too short for an STL file.');
  if (!bytes.subarray(0, LOOK_AHEAD).includes(0)) throw new Error(OTHER_FORMAT);
  const count = countTriangles(bytes);
  const positions = new Float32Array(count * 9);
  const source = new DataView(bytes.buffer, bytes.byteOffset);
  for (let triangle = 0; triangle < count; triangle++) {
    const from = HEADER + triangle * TRIANGLE + 12;
    for (let part = 0; part < 9; part++) positions[triangle * 9 + part] = source.getFloat32(from + part * 4, true);
    if (triangle % SLICE === SLICE - 1) yield;
  }
  if (!isModel(positions)) throw new Error(OTHER_FORMAT);
  return positions;
}

function* readText(bytes: Uint8Array): Generator<void, Float32Array> {
  const scanner = new ByteScanner(bytes);
  const positions = new GrowingNumbers(new Float32Array(bytes.length >> 5));
  for (let line = 0; !scanner.isAtEnd(); line++) {
    scanner.skipWhitespace();
    if ((bytes[scanner.at] | 32) === LETTER_V) {
      scanner.at += 'vertex'.length;
      for (let part = 0; part < 3; part++) {
        const value = scanner.readNumber();
        // Where a file breaks off, its last number may be half a one.
        if (!scanner.isAtEnd()) positions.push(value);
      }
    }
    scanner.skipLine();
    if (line % SLICE === SLICE - 1) yield;
  }
  return positions.view().slice(0, positions.length - (positions.length % 9));
}

/** The corners of every triangle, nine numbers each, in slices for those who must not wait. */
export function readStl(bytes: Bytes): Generator<void, Float32Array> {
  return isText(bytes) ? readText(bytes) : readBinary(bytes);
}

/** What the user must know of a file that ends too early, of which so many triangles were read. */
export function describeMissing(bytes: Bytes, name: string, read: number): string[] {
  if (isText(bytes)) {
    const hasEnd = /endsolid/i.test(new TextDecoder().decode(bytes.subarray(-LOOK_AHEAD)));
    return hasEnd ? [] : [`"${name}" breaks off after ${read} triangles. The rest is missing: get the file again.`];
  }
  const counted = readCount(bytes);
  if (counted <= read || counted === UNKNOWN_COUNT) return [];
  return [`"${name}" breaks off: ${counted - read} of its ${counted} triangles are missing. Get the file again.`];
}

/** Runs a sliced reader in one go. */
export function runThrough<Result>(slices: Generator<void, Result>): Result {
  for (;;) {
    const step = slices.next();
    if (step.done) return step.value;
  }
}
