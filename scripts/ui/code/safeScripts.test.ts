import { expect, test } from 'vitest';
import { callSafeScript } from './safeScripts';

test('a script reads its variables, and keeps them for the next call', () => {
  const script = 'return this.width * (this.height ?? 1) + Math.min(1, 2);';
  expect(callSafeScript(script, { width: 3, height: 2 })).toBe(7);
  expect(callSafeScript(script, { width: 4 })).toBe(9);
});

test.each([
  [{ alert: 1 }, 'Security restriction: can not override sundboxed function alert'],
  [{ toString: 1 }, 'Security restriction: can not override sundboxed function toString'],
  [{ act: () => 1 }, 'Can not integrate untrusted function to safe context as variable'],
])('refuses the variables %o', (variables, message) => {
  expect(() => callSafeScript('return 1;', variables)).toThrow(message);
});
