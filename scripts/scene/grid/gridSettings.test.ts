import { Color } from 'three';
import { expect, test } from 'vitest';
import { boundWorkspace, mergeSettings, normalizeColor } from './gridSettings';

test.each([
  ['too small', 30, 0.04, { size: 50, step: 5, recovered: true }],
  ['rounded into bounds', 49.96, 0.1, { size: 50, step: 0.1, recovered: false }],
  ['a sixteenth of an inch', 508, 1.5875, { size: 508, step: 1.5875, recovered: false }],
  ['too large', 700, 2_000_000, { size: 700, step: 1_000_000, recovered: true }],
  ['no number', 'wide', 10, { size: 50, step: 10, recovered: true }],
])('workspace sizes are bounded: %s', (_, size, step, expected) => {
  expect(boundWorkspace(size, step)).toEqual(expected);
});

test.each([
  ['bdbdbd', '#bdbdbd'],
  ['##bdbdbd', '#bdbdbd'],
  ['', '#aaaaaa'],
  ['#', '#aaaaaa'],
  [undefined, '#aaaaaa'],
  [0xbdbdbd, new Color(0xbdbdbd)],
])('the colour %o becomes %s', (value, expected) => {
  expect(normalizeColor(value, 'aaaaaa')).toEqual(expected);
});

test('a partial record lies over the defaults and changes neither', () => {
  const defaults = { show: { lines: true, labels: true }, lineColor: { XY: '1' }, size: 700 };
  const record = { show: { labels: false }, lineColor: null, ...JSON.parse('{"__proto__": {"size": 1}}') };
  expect(mergeSettings(defaults, record)).toEqual({
    ...defaults,
    show: { lines: true, labels: false },
  });
  expect(defaults.show.labels).toBe(true);
  expect(({} as { size?: number }).size).toBeUndefined();
});
