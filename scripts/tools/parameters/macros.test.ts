import { beforeEach, expect, test, vi } from 'vitest';
import { fakeEditor, fakeService, user } from '../../../tests/fakes/editorFakes';
import { Services } from '../../core/services';
import type { NamedDataItem, NamedDataItemsCollection } from '../../storage/defaultStorageService';
import './macrosManagerFactory';

const stored = new Map<string, NamedDataItem>();
const progress = { markAsCompleted: vi.fn(), markAsCanceled: vi.fn() };

function store(storage: string, name: string, content: Record<string, unknown>): NamedDataItem {
  const id = `${storage}/${name}`;
  const item = { storage, id, name, content, token: { toString: () => id } } as unknown as NamedDataItem;
  stored.set(id, item);
  return item;
}

const collection: Partial<NamedDataItemsCollection> = {
  isItemsLoaded: () => false,
  getItems: async () => [...stored.values()],
  reloadItemByToken: async (token) => stored.get(String(token)) as NamedDataItem,
  addNewItem: async (content = {}, name = '', storage = 'local') => store(storage, name, content),
  updateItemByToken: async (token, content, name) =>
    Object.assign(stored.get(String(token)) as NamedDataItem, { content, name }),
  deleteItemByToken: async (token) => void stored.delete(String(token)),
};

fakeEditor();
fakeService('defaultStorageService', {
  getNamedDataItemsCollectionForToolOrComponent: () => collection as NamedDataItemsCollection,
  resolveDataLinkAsToken: (link) => ({ toString: () => link }) as never,
});
fakeService('blockingService', { blockForLongOperation: () => progress as never });
globalThis.reportAppError = vi.fn() as never;

interface HeightMacro {
  name: string;
  height: number;
}

const open = () =>
  Services.getService('macrosManagerFactory').integrateMacrosManagerIntoUI<object, HeightMacro>(
    { dataScope: 'extrude' },
    {},
    {
      makeEmptyMacro: () => ({ name: '', height: 0 }),
      packMacro: ({ height }) => ({ height }),
      unpackMacro: ({ name, content }) => ({ name, height: Number(content['height']) }),
    },
    { loadingMessageId: 'loading' },
  );

beforeEach(() => {
  stored.clear();
  user.reset();
  vi.clearAllMocks();
});

test('macros of this browser move to the account, and can be chosen, saved and deleted', async () => {
  store('local', 'old', { height: 3 });
  const panel = await open();
  if (!panel) throw new Error('no macros');
  expect([...stored.keys()]).toEqual(['cloud/old']);
  expect(panel.loadedMacros.filter(({ selected }) => selected)).toMatchObject([{ value: 'new' }]);
  await panel.selectMacro({ value: 'cloud/old' });
  expect(panel.macro.height).toBe(3);
  await panel.selectMacro({ value: 'new' });
  Object.assign(panel.macro, { name: 'tall', height: 9 });
  await panel.saveMacro();
  expect([panel.selectedMacro, panel.loadedMacros.map(({ value }) => value)]).toEqual([
    'cloud/tall',
    ['new', 'cloud/old', 'cloud/tall'],
  ]);
  Object.assign(panel.macro, { name: ' ', height: 10 });
  await panel.saveMacro();
  expect(stored.get('cloud/tall')).toMatchObject({ name: 'tall', content: { height: 10 } });
  Services.getService('dialogsHelper').confirmAction = async () => true;
  await panel.deleteSelectedMacro();
  expect([...stored.keys(), panel.selectedMacro]).toEqual(['cloud/old', 'new']);
});

test('a macro that can not be loaded does not stay chosen, where saving would overwrite it', async () => {
  store('cloud', 'broken', { height: 3 });
  const panel = await open();
  if (!panel) throw new Error('no macros');
  vi.spyOn(collection, 'reloadItemByToken').mockRejectedValueOnce(new Error('It is damaged'));
  await panel.selectMacro({ value: 'cloud/broken' });
  expect([panel.selectedMacro, panel.canDeleteMacro]).toEqual(['new', false]);
  // Nobody saves while the list or a macro loads, and a failure lets go of the panel as well.
  expect(progress.markAsCompleted).toHaveBeenCalledTimes(2);
  Object.assign(panel.macro, { name: ' ', height: 9 });
  await panel.saveMacro();
  expect([...stored.values()]).toMatchObject([
    { name: 'broken', content: { height: 3 } },
    { name: expect.stringMatching(/^Macro \d/), content: { height: 9 } },
  ]);
});

test('a macro that is chosen while another is being saved stays chosen, where saving would overwrite that', async () => {
  store('cloud', 'low', { height: 3 });
  const panel = await open();
  if (!panel) throw new Error('no macros');
  Object.assign(panel.macro, { name: 'tall', height: 9 });
  vi.spyOn(collection, 'addNewItem').mockImplementationOnce(async (content = {}, name = '') => {
    await panel.selectMacro({ value: 'cloud/low' });
    return store('cloud', name, content);
  });
  await panel.saveMacro();
  await panel.saveMacro();
  expect([panel.selectedMacro, stored.get('cloud/tall')?.content]).toEqual(['cloud/low', { height: 9 }]);
});

test('a failing move keeps the macro, and lets the user go on', async () => {
  store('local', 'old', { height: 3 });
  vi.spyOn(collection, 'addNewItem').mockRejectedValueOnce(new Error('The account is full'));
  expect(await open()).toBeUndefined();
  expect(progress.markAsCanceled).toHaveBeenCalledWith('The account is full');
  expect([...stored.keys()]).toEqual(['local/old']);
});
