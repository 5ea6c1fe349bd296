import { expect, test } from 'vitest';
import { unpackScenario } from './macro';

test('what a macro leaves out has its default', () => {
  expect(unpackScenario({ name: 'a', steps: [{ operation: 'move', z: 2 }], amount: 0, repeat: 0 })).toEqual({
    name: 'a',
    steps: [{ operation: 'move', x: 0, y: 0, z: 2, amount: 0 }],
    amount: 1,
    repeat: 1,
  });
});

test.each([
  { steps: [] },
  { name: 'a' },
  { name: 'a', steps: [{ operation: 'mirror' }] },
  { name: 'a', steps: [{ operation: 'inset', amount: '5' }] },
  { name: 'a', steps: [], repeat: Number.POSITIVE_INFINITY },
])('%j is refused', (stored) => {
  expect(() => unpackScenario(stored)).toThrow('Invalid macro format');
});
