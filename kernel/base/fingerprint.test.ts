/*
 * Changes a block of numbers slightly and expects another fingerprint each time, then moves the
 * same bytes to other offsets and expects the same one.
 */
import { expect, test } from 'vitest';
import { makeRandom } from '../../tests/kernel/random';
import { fingerprintOf } from './fingerprint';

const random = makeRandom(1);
/**
 * These are 808 bytes or 202 words: fifty groups of four, and two words left over that hold byte
 * 807.
 */
const coordinates = Float64Array.from({ length: 101 }, () => random() - 0.5);

// Numbers 4 and 8 both feed states a and b, so two changes there must not cancel out.
test.each<[string, ArrayBufferView]>([
  ['mirrored', coordinates.map((value) => -value)],
  ['two signs turned', coordinates.map((value, at) => (at === 4 || at === 8 ? -value : value))],
  ['two numbers exchanged', coordinates.map((value, at) => coordinates[at === 4 ? 8 : at === 8 ? 4 : at] ?? value)],
  [
    'one bit in the last byte',
    new Uint8Array(coordinates.buffer.slice()).map((byte, at) => (at === 807 ? byte ^ 1 : byte)),
  ],
  ['longer by a zero', Float64Array.of(...coordinates, 0)],
])('other contents have another fingerprint: %s', (_, changed) => {
  expect(fingerprintOf(changed)).not.toBe(fingerprintOf(coordinates));
});

test('the same bytes have the same fingerprint wherever they lie', () => {
  const bytes = new Uint8Array(coordinates.buffer);
  // Offset 1 has the words copied out first, offset 4 has them read in place.
  for (const offset of [1, 4]) {
    const shifted = new Uint8Array(bytes.length + offset);
    shifted.set(bytes, offset);
    expect(fingerprintOf(shifted.subarray(offset))).toBe(fingerprintOf(coordinates));
  }
});
