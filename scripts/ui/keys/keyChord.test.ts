import { expect, test, vi } from 'vitest';
import { KeyChord } from './keyChord';

test.each([
  ['a modifier let go before the next key', ['shift', 'mod', 'mod+z'], 'mod+z'],
  ['modifiers held together', ['shift', 'mod+shift', 'mod+shift+z'], 'mod+shift+z'],
  ['two keys one after the other', ['o', 'k'], 'o+k'],
])('names what was pressed: %s', (_, pressed, expected) => {
  const chord = new KeyChord();
  for (const name of pressed) chord.add(name, false, () => true);
  expect(chord.name).toBe(expected);
  chord.cancel();
});

test('two quick strokes that no hot key joins both count', () => {
  const chord = new KeyChord();
  const first = vi.fn();
  const press = (name: string) => chord.add(name, false, (joined) => joined === 'o+k');
  press('o');
  chord.defer(first);
  press('k');
  expect([chord.name, first.mock.calls.length]).toEqual(['o+k', 0]);
  chord.cancel();
  press('esc');
  chord.defer(first);
  press('mod');
  press('mod+s');
  expect([chord.name, first.mock.calls.length]).toEqual(['mod+s', 1]);
  chord.cancel();
});
