import { expect, test } from 'vitest';
import { hostPattern } from './headerRules';

test.each([
  ['http://localhost:57902/content', true],
  ['https://corvane.example/a', true],
  ['http://[::1]:5/', true],
  ['https://corvane.example.evil.test/', false],
  ['https://corvaneXexample/', false],
  ['http://localhost:5@evil.test/', false],
  ['https://evil.test/?http://localhost/', false],
])('a header for some hosts reaches only them: %s', (url, isReached) => {
  expect(new RegExp(hostPattern(['localhost', 'corvane.example', '[::1]'])).test(url)).toBe(isReached);
});
