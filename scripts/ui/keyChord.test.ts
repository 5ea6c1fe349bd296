import { expect, test } from 'vitest';
import { KeyChord } from './keyChord';

test.each([
  ['a modifier let go before the next key', ['shift', 'mod', 'mod+z'], 'mod+z'],
  ['modifiers held together', ['shift', 'mod+shift', 'mod+shift+z'], 'mod+shift+z'],
  ['two keys one after the other', ['o', 'k'], 'o+k'],
])('names what was pressed: %s', (_, pressed, expected) => {
  const chord = new KeyChord();
  for (const name of pressed) chord.add(name, false);
  expect(chord.name).toBe(expected);
  chord.cancel();
});
