import { expect, test } from 'vitest';
import { createLayer, createView, format_friendly_seconds, timeAtLayer } from './document';
import { PlayClock } from './playClock';
import { placeOfTime, timeAtPlace } from './timeScale';

test.each([
  ['linear', 0.5],
  ['quadraticIn', 0.25],
  ['none', 0],
  ['a name of a later version', 0.5],
])('half way through, a layer with the easing %s has come to %d', (easing, value) => {
  const layer = createLayer('id', 'Move', 1, 3, easing);
  expect(timeAtLayer(layer, 2)).toBeCloseTo(value);
  expect([0, 1, 3, 9].map((time) => timeAtLayer(layer, time))).toEqual([0, 0, 1, 1]);
});

test('times read as minutes, seconds and hundredths', () => {
  expect([0.5, 65.25, 59.999, 0].map(format_friendly_seconds)).toEqual(['0:00.50', '1:05.25', '1:00', '0:00']);
});

test('a new speed goes on from the time that was reached', () => {
  let now = 5000;
  const clock = new PlayClock(() => now);
  clock.play(0);
  now += 3000;
  expect(clock.read()).toBe(3);
  clock.speed = 2;
  clock.follow(3);
  expect(clock.read()).toBe(3);
  now += 1000;
  expect(clock.read()).toBe(5);
});

test('what stands on a tick of a scrolled film is still there after a drag by nothing', () => {
  const view = { ...createView(), scrollTime: 7.3 };
  const ticks = Array.from({ length: 100 }, (_, tick) => timeAtPlace(view, 20 + 6 * tick));
  expect(ticks.map((time) => timeAtPlace(view, placeOfTime(view, time)))).toEqual(ticks);
});
