import { expect, test } from 'vitest';
import { fillToolbar, mirrorToolbar, type ToolbarGroup } from './toolbarGroups';

const LAYOUT: ToolbarGroup[] = [
  { id: 'Modify', menu: 'modify', order: ['inset', 'fillet'] },
  { id: 'Boolean', menu: 'boolean' },
  { id: 'sculpt', menu: 'sculpt' },
  { id: 'slice', menu: 'slice' },
];
const row = (id: string) => ({ id, command: true as const });
const groups = fillToolbar(LAYOUT, [
  { id: 'slice', command: 'slicer' },
  { id: 'Modify', children: [row('other'), row('fillet')] },
  { id: 'sculpt', command: 'sculpt' },
  { id: 'Modify', children: [row('inset')] },
]);

test('groups and rows stand in the order of the layout, whichever area brings them', () => {
  expect(groups.map(({ id }) => id)).toEqual(['Modify', 'sculpt', 'slice']);
  expect(groups[0].children?.map(({ id }) => id)).toEqual(['inset', 'fillet', 'other']);
  expect(() => fillToolbar(LAYOUT, [{ id: 'Modfy' }])).toThrow('"Modfy"');
});

test('the Tools menu mirrors the groups, and no command stands in it twice', () => {
  const [tools] = mirrorToolbar(groups, [
    { path: '/tools/modify', items: [row('fillet')] },
    { path: '/tools/sculpt', items: [row('brush')] },
  ]);
  expect(tools.items.map(({ id, items }) => [id, items?.map((item) => item.id)])).toEqual([
    ['modify', ['inset', 'other']],
    ['sculpt', ['sculpt']],
    ['slice', undefined],
  ]);
});
