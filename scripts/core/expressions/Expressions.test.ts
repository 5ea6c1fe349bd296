/*
 * Runs expressions against one small scope and checks their values, their error messages and what
 * they refuse to reach. The import of './Expressions' is needed for its side effect, which
 * registers the service read from Services below. Filters and compiled expressions live in that
 * shared service, so they last from one test to the next.
 */
import { expect, test } from 'vitest';
import { Services } from '../services';
import './Expressions';

const { compile, interpolate, filters } = Services.Expressions;

const scope = {
  count: 3,
  name: 'Ann',
  tool: {
    id: 'cut',
    steps: [5, 6],
    isActive: () => true,
    // Reads its own object through "this", so the result 'cut!' proves that a call hands over the
    // owner.
    title(this: { id: string }, end = '') {
      return this.id + end;
    },
  },
  none: null,
};

test.each([
  ['count + 2 * 3 - 1', 8],
  ['(count + 2) * 3 % 4', 3],
  ['-count < 0 && !none', true],
  ['count == "3" && count !== "3"', true],
  ['none || name', 'Ann'],
  ['count > 5 ? "many" : count > 2 ? "some" : "few"', 'some'],
  ['tool.steps[1] + tool["steps"][0]', 11],
  ['tool.title("!")', 'cut!'],
  ['tool.isActive() && count', 3],
  ['missing.deep.member', undefined],
  ['missing.deep.act()', undefined],
  ["{ approach: 'menu', list: [count, 'a\\'b\\u0041'] }", { approach: 'menu', list: [3, "a'bA"] }],
  ['1; 2; .5e1', 5],
  ['', undefined],
])('works out %s', (source, expected) => {
  expect(compile(source)(scope)).toEqual(expected);
});

test('looks names up in the locals first and hands filters their arguments', () => {
  // Has to be registered before the compile below, because filters are looked up while parsing.
  // The name comes from the locals as 4, count from the scope as 3, hence 12.
  filters['times'] = (value, by) => Number(value) * Number(by);
  expect(compile('count | times:name')(scope, { name: 4 })).toBe(12);
  expect(() => compile('count | unknown')).toThrow('filter "unknown"');
});

test('keeps what it compiled, and says what it cannot read', () => {
  expect(compile('count')).toBe(compile('count'));
  expect(compile('count').definition).toBe('count');
  expect(() => compile(5 as never)).toThrow("src must be a string, instead saw 'number'");
  expect(() => compile('a b')).toThrow('"b" at 2');
  expect(() => compile('f(1')).toThrow('its end');
  expect(() => compile('nothing()')(scope)).toThrow('not a function');
});

test.each([
  'name.constructor',
  'name["con" + "structor"]',
  'name[["constructor"]]',
  'tool.isActive.constructor("return 1")()',
  'tool.__proto__',
  'tool.isActive.call(none)',
  'window.fetch',
  'make("return 1")',
  'services.window',
  'frame.contentWindow',
  'services.code.callSafeScript("fetch()")',
])('gives no way out: %s', (source) => {
  const open = {
    ...scope,
    window: globalThis,
    make: Function,
    services: { window: globalThis, code: { callSafeScript: () => 1 } },
    frame: { contentWindow: { [Symbol.toStringTag]: 'Window' } },
  };
  // Compiling and running both happen inside the closure, so a refusal at either moment counts.
  expect(() => compile(source)(open)).toThrow(/Expressions cannot/);
});

test('fills texts', () => {
  // Null and undefined are written out as words, and the two last parts touch: "null" and
  // "undefined" give "nullundefined".
  expect(interpolate('Hello {{name}}, {{count}} of {{none}}{{gone}}')(scope)).toBe('Hello Ann, 3 of nullundefined');
  expect(interpolate('}} {{name')(scope)).toBe('}} {{name');
  expect(interpolate(null)(scope)).toBe('');
});
