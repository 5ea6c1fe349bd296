import { expect, test } from 'vitest';
import { RadiusView } from './dimensionViews';
import { addSheetChanges } from './sheetChanges';

test('two windows keep what each has changed on one sheet', () => {
  const [front, top, left, note] = ['front', 'top', 'left', 'note'].map((view) => ({ view, mm_x: 10 }));
  const before = { base: [front, top], text: [note], titleBlock: { dept: '', rev: 'A' } };
  const theirs = { base: [{ ...front, mm_x: 73 }, top], text: [note, note], titleBlock: { dept: 'Press 3', rev: 'A' } };
  const mine = { base: [front, left], text: [], titleBlock: { dept: '', rev: 'B' } };
  expect(addSheetChanges(theirs, before, mine)).toEqual({
    base: [{ ...front, mm_x: 73 }, left],
    text: [note],
    titleBlock: { dept: 'Press 3', rev: 'B' },
  });
  const moved = { ...before, base: [{ ...front, mm_x: 41 }, top] };
  expect(addSheetChanges(theirs, before, moved)).toMatchObject({
    base: [{ ...front, mm_x: 73 }, top, { ...front, mm_x: 41 }],
  });
});

test('a dimension is not changed by the size of the window', () => {
  const radius = new RadiusView(3);
  const before = radius._toJSON();
  radius.setScale(2);
  expect(radius._toJSON()).toEqual(before);
});
