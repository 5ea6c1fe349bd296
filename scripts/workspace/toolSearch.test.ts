import { expect, test } from 'vitest';
import type { SearchEntry } from './searchEntries';
import { findRows, suggestRows } from './searchRows';
import { rankTools } from './toolRanking';

const entry = (name: string, aliases: string[] = [], isTool = true): SearchEntry => ({
  id: name,
  name,
  aliases,
  group: '',
  canUseNow: () => true,
  run: () => {},
  ...(isTool ? { tool: {} as NonNullable<SearchEntry['tool']>, featureId: `tools:shapes:${name}` } : {}),
});
const entries = [
  entry('Cube', ['box']),
  entry('Sphere', ['ball', 'globe']),
  entry('Capsule'),
  entry('Copy', [], false),
];
const search = (word: string, favorites: string[] = []) => {
  const { main, aliases } = findRows(entries, word, favorites, 'Nothing found');
  return [main, aliases].map((rows) => rows.map(({ before, hit, after }) => `${before}[${hit}]${after}`));
};

test.each([
  [
    'a name in any case, favourites first',
    'C',
    ['tools:shapes:Capsule'],
    [['[C]apsule', '[C]ube', '[C]opy'], ['box[]']],
  ],
  ['another name', 'ball', [], [['Sphere[]'], ['[ball]', 'globe[]']]],
  ['nothing', '<img>', [], [['Nothing found[]'], []]],
])('finds %s', (_, word, favorites, rows) => {
  expect(search(word, favorites)).toEqual(rows);
});

test('a tool that can not be used says what is missing', () => {
  const bevel = { ...entry('Fillet'), group: 'Modify', canUseNow: () => false, explain: () => 'Select an object' };
  expect(findRows([bevel], 'fil', [], '').main).toMatchObject([{ isDisabled: true, group: 'Select an object' }]);
});

test('an empty field offers four favourites, then the tools used last', () => {
  const many = ['A', 'B', 'C', 'D', 'E'].map((name) => entry(name));
  const ids = many.map(({ featureId }) => String(featureId));
  const rows = suggestRows(many, ids, [ids[4] ?? '', 'tools:shapes:gone']);
  expect(rows.map(({ text, isRecent }) => text + (isRecent ? '↻' : ''))).toEqual(['A', 'B', 'C', 'D', 'E↻']);
});

test('the most used tools come first, of equal ones the newer', () => {
  expect(rankTools({ move: 3, splineMove: 9, scale: 3, rotate: 5, bend: 1 }, 3)).toEqual(['rotate', 'scale', 'move']);
});
