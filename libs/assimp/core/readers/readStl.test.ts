/*
 * Checks that the STL reader finds the same twelve triangles of a box in many spellings of the
 * file, and that it refuses other formats. The variants are made by altering a good binary or text
 * file.
 */
import { zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { makeBox, makeBoxStl, toModelMesh } from '../../../../tests/exchangeFiles';
import type { Bytes } from '../../../native/messages';
import { writeTextStl } from '../writers/writeStl';
import { readStl, runThrough } from './readStl';

const withCount = (count: number): Bytes => {
  const file = makeBoxStl();
  // The count stands at byte 80, behind the header, in little-endian order.
  new DataView(file.buffer).setUint32(80, count, true);
  return file;
};

const text = () => new TextDecoder().decode(writeTextStl({ meshes: [toModelMesh(makeBox())] }, 'Box'));
const encode = (content: string): Bytes => new TextEncoder().encode(content);

function beginWithSolid(): Bytes {
  const file = makeBoxStl();
  // The file still counts as binary because zero bytes remain near its start.
  file.set(encode('solid Box'));
  return file;
}

test.each([
  ['binary', makeBoxStl()],
  ['binary that begins like a text', beginWithSolid()],
  ['without a count', withCount(0)],
  ['with a count too small', withCount(5)],
  ['with a count too large', withCount(4_294_967_295)],
  ['with more bytes at the end', Uint8Array.from([...makeBoxStl(), 1, 2])],
  ['text', encode(text())],
  ['text in capitals', encode(text().toUpperCase())],
  ['text behind a note', encode(`; a note\n${text()}`)],
  ['text without an end', encode(text().replace(/endsolid.*/, ''))],
  ['text with returns as line ends', encode(text().replaceAll('\n', '\r'))],
  ['text with Windows line ends', encode(text().replaceAll('\n', '\r\n'))],
])('twelve triangles, however they are written: %s', (_, file) => {
  const positions = runThrough(readStl(file));
  const reference = toModelMesh(makeBox());
  // The shared points are spread out per corner, so the comparison also covers the order of
  // triangles and corners.
  const corners = Array.from(reference.index ?? [], (id) => [...reference.positions.slice(id * 3, id * 3 + 3)]).flat();
  expect([...positions]).toEqual(corners);
});

test.each([
  ['text', encode('v 1 2 3\n'.repeat(40))],
  ['packed', zipSync({ 'Box.model': encode(text()) }) as Bytes],
])('another format under this ending is refused: %s', (_, file) => {
  // The reader is a generator, so its checks run when runThrough steps it, which must happen
  // inside the callback.
  expect(() => runThrough(readStl(file))).toThrow('no STL model');
});
