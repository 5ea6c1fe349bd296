/*
 * Checks the bitmap writer byte by byte, and `trace` with the real engine instead of a worker. A
 * drawn ring goes through `writeBitmap` and `trace`, and the path data of the resulting SVG is
 * judged by its number of closed loops and by its coordinates.
 */
import { createRequire } from 'node:module';
import { expect, test } from 'vitest';
import { writeBitmap } from './bitmap';
import type { TraceSettings } from './messages';
import { type Tracer, trace } from './trace';

// Static imports run before this line, so the engine is imported dynamically below, when these
// globals are already set.
Object.assign(globalThis, { require: createRequire(import.meta.url), __dirname: '.' });
const address: string = 'esm-potrace-wasm';
const { potrace }: { potrace: Tracer } = await import(address);

const SETTINGS: TraceSettings = {
  blacklevel: 0.5,
  invert: false,
  turnpolicy: 'minority',
  turdsize: 2,
  alphamax: 1,
  longcurve: false,
  opttolerance: 0.2,
  unit: 10,
};

/** A pure green ring on a clear ground, 40 × 30. */
function drawRing(): ArrayBuffer {
  const data = new Uint8ClampedArray(40 * 30 * 4);
  for (let pixel = 0; pixel < 40 * 30; pixel++) {
    // The ring is 5 to 10 pixels from (15, 15), both bounds excluded; all other pixels keep an
    // alpha of 0, which `separate` turns white.
    const radius = Math.hypot((pixel % 40) - 15, Math.floor(pixel / 40) - 15);
    if (radius > 5 && radius < 10) data.set([0, 255, 0, 255], pixel * 4);
  }
  return writeBitmap({ width: 40, height: 30, data });
}

const outlinesOf = async (changes: Partial<TraceSettings>) =>
  [...(await trace(drawRing(), { ...SETTINGS, ...changes }, potrace)).matchAll(/ d="([^"]*)"/g)]
    .map(([, d]) => d)
    .join('');

test('a bitmap holds blue first, and its rows from the top', () => {
  const file = writeBitmap({ width: 1, height: 1, data: Uint8ClampedArray.of(10, 20, 30, 255) });
  expect([...new Uint8Array(file, 0, 3), new DataView(file).getInt32(22, true)]).toEqual([66, 77, 58, -1]);
  expect([...new Uint8Array(file, 54)]).toEqual([30, 20, 10, 255]);
});

// Green has a brightness of 255 / 765, a third: dark at 0.5, light at 0.3. The hole has 81 pixels,
// fewer than the 100 of the last row.
test.each([
  ['the ring and its hole', {}, 2],
  ['inverted, the ground and the dot', { invert: true }, 3],
  ['nothing when green counts as light', { blacklevel: 0.3 }, 0],
  ['no hole that is smaller than a speckle', { turdsize: 100 }, 1],
])('traces %s', async (_, changes, loops) => {
  expect((await outlinesOf(changes)).split('z')).toHaveLength(loops + 1);
});

test('a coarse unit puts every point on whole pixels, the hole still inside the ring', async () => {
  // Coordinates are tenths of a pixel, so whole pixels are multiples of 10. The centre is near
  // 150, and 80 stays short of the ring's outer radius of 100.
  const [, hole] = (await outlinesOf({ unit: 1 })).split('z');
  const numbers = hole.match(/-?[\d.]+/g)?.map(Number) ?? [];
  expect(numbers.length).toBeGreaterThan(8);
  expect(numbers.filter((value) => value % 10 !== 0 || Math.abs(value - 150) > 80)).toEqual([]);
});
