import { beforeAll, expect, test, vi } from 'vitest';
import { Services } from '../core/services';
import { DataItemToken, DataListingItemWithImage } from '../storage/storedContent';
import type { SidebarClient } from '../ui/panels/panelsManager';
import { BrowsableList, type BrowsableListDataSource, type BrowsableListUISettings } from './browsableList';
import { BrowsableListItemEntry } from './browsableListItemEntry';
import { boundGrid } from './newProjectForm';
import { type ObjectChange, ObjectChanges } from './objectChanges';
import { followOtherWindows } from './otherWindows';
import { type ProjectActions, ProjectListItemModel, searchProjects, sortProjects } from './projectListItem';
import { describeTimeLeft } from './storageActivityMonitor';

const notices: string[] = [];
const add = (name: string, service: unknown) => Services.addConstant(name as 'console', service as Console);

beforeAll(() => {
  vi.stubGlobal('reportAppError', () => {});
  const text = (key: string) => key;
  add('localizationService', { tryResolveString: text, tryResolveTemplateString: text });
  const notice = (message: string) => notices.push(message);
  add('notificationsManager', { warning: notice, error: notice, success: notice });
  add('blockingService', { block: async () => {} });
  add('sceneService', { getCurrentSceneToken: () => new DataItemToken('cloud', 'personal', 'current') });
});

const makeRecord = (id: string, name: string, storage: 'cloud' | 'local' = 'cloud') =>
  new DataListingItemWithImage(storage, 'personal', id, id, name);

async function makeList(names: string[], dataSource: Partial<BrowsableListDataSource> = {}) {
  const records = names.map((name, id) => makeRecord(String(id), name));
  const source = { getListItems: async () => records, ...dataSource } as BrowsableListDataSource;
  const settings = { useCustomUI: true } as BrowsableListUISettings;
  const list = new BrowsableList(source, {} as SidebarClient, settings);
  await list.initialize(true);
  return list;
}

test('new names are the next free ones', async () => {
  expect((await makeList([])).getNewItemName()).toBe('Untitled-0');
  const list = await makeList(['Box', 'Lid', 'untitled-3']);
  expect([list.getNewItemName(), list.getNewItemName(), list.getNewItemName(true)]).toEqual([
    'Untitled-4',
    'Untitled-5',
    'Untitled-1',
  ]);
  expect([list.isNameBusy(' BOX '), list.isNameBusy('Box 2')]).toEqual([true, false]);
});

test('what the storage refuses changes nothing in the list, and whoever waits is answered', async () => {
  const refuse = () => Promise.reject(new Error('offline'));
  const list = await makeList(['Box', 'Lid'], { deleteItemsByTokens: refuse, renameItemByToken: refuse });
  const callback = vi.fn();
  await expect(list.deleteItemByKey('cloud::0', callback)).rejects.toThrow('offline');
  await new Promise<void>((resolve) => list.updateNameByKey('cloud::1', 'Cover', () => resolve()));
  expect(list.getItemsList().map(({ name }) => name)).toEqual(['Box', 'Lid']);
  expect([callback.mock.calls.length, notices]).toEqual([
    1,
    ['messages/storage/deleteFailed', 'messages/storage/renameFailed'],
  ]);
  list.updateNameByKey('cloud::1', ' ', callback);
  expect(callback).toHaveBeenLastCalledWith('blank');
  const entry = new BrowsableListItemEntry(list.getItemsList()[1], list);
  entry.name = ' ';
  entry.nameChanged();
  expect(entry.name).toBe('Lid');
});

test('a list takes over what other windows have changed, and keeps what this one does meanwhile', async () => {
  let stored = ['Box', 'Lid', 'Rim'].map((name, id) => makeRecord(String(id), name));
  const list = await makeList([], { getListItems: async () => stored, deleteItemsByTokens: async () => {} });
  stored = [makeRecord('0', 'Crate'), makeRecord('2', 'Rim'), makeRecord('3', 'Cup')];
  const reloading = list.reload();
  list.registerSavedItem(makeRecord('4', 'Own'));
  await Promise.all([reloading, list.deleteItemByKey('cloud::2')]);
  const listNames = () => list.getItemsList().map(({ name }) => name);
  expect(listNames()).toEqual(['Crate', 'Own', 'Cup']);
  list.selectAll();
  stored = [makeRecord('5', 'Latch')];
  vi.spyOn(list, 'prepareItemsListUI').mockResolvedValue();
  await list.openUIAtSidebar();
  expect([listNames(), list.getSelectedItemsCount()]).toEqual([['Latch'], 0]);
});

test('projects are drawn anew only for what other windows have changed', async () => {
  let stored = [makeRecord('0', 'Box')];
  const list = await makeList([], { getListItems: async () => stored });
  const reload = vi.spyOn(list, 'reload');
  const changed = vi.fn();
  const { look } = followOtherWindows(() => list, changed);
  look();
  await reload.mock.results[0].value;
  expect(changed).not.toHaveBeenCalled();
  stored = [makeRecord('0', 'Crate')];
  look();
  await reload.mock.results[1].value;
  expect(changed).toHaveBeenCalledOnce();
});

test('projects are found by parts of their words and stand in the chosen order', () => {
  const day = (number: number) => new Date(2026, 0, number);
  const item = (name: string, created: number, updated: number, openedCount: number) =>
    new ProjectListItemModel(
      {
        ...makeRecord(name, name),
        key: name,
        created: day(created),
        updated: day(updated),
        openedCount,
        selected: false,
        folderName: undefined,
      },
      {} as ProjectActions,
    );
  const items = [item('Blue Cube', 1, 9, 0), item('Red Cube 2', 3, 3, 3), item('Ball', 1, 5, 0)];
  const names = (list: ProjectListItemModel[]) => list.map(({ name }) => name);
  expect(names(searchProjects(items, ' cub red '))).toEqual(['Red Cube 2']);
  expect(names(sortProjects(items, 'oldest'))).toEqual(['Ball', 'Blue Cube', 'Red Cube 2']);
  expect(names(sortProjects(items, 'recentEdited'))).toEqual(['Blue Cube', 'Ball', 'Red Cube 2']);
  expect(names(sortProjects(items, 'favorite'))[0]).toBe('Red Cube 2');
});

test.each([
  ['a tiny step', 700, 0.05, 700, 0.1],
  ['a step of nearly the whole size', 150, 100, 200, 100],
  ['no number at all', Number.NaN, Number.NaN, 100, 0.1],
])('the grid of a new project stays usable: %s', (_, size, step, expectedSize, expectedStep) => {
  const form = { size: { value: size, min: 100, max: 1e6 }, step: { value: step, min: 0.1, max: 1e5 } };
  boundGrid(form);
  expect([form.size.value, form.step.value]).toEqual([expectedSize, expectedStep]);
});

test('a small workspace can be typed before its step', () => {
  const form = { size: { value: 60, min: 50, max: 1e6 }, step: { value: 50, min: 0.1, max: 1e5 } };
  const change = () => {
    boundGrid(form);
    return form.size.value;
  };
  expect(change()).toBe(100);
  form.step.value = 5;
  expect(change()).toBe(60);
  form.size.value = 80;
  expect(change()).toBe(80);
});

test('an object’s changes go out in order, and those made meanwhile as one', async () => {
  const sent: ObjectChange[] = [];
  let pending = 0;
  const changes = new ObjectChanges({
    async send(_, change) {
      sent.push(change);
      await new Promise((resolve) => setTimeout(resolve, 5));
    },
    announce() {
      pending++;
      return () => pending--;
    },
  });
  changes.add('cube', { kind: 'add', withGeometry: true });
  for (const withGeometry of [true, false]) changes.add('cube', { kind: 'update', withGeometry });
  expect(pending).toBe(2);
  await changes.settled();
  changes.add('cube', { kind: 'update', withGeometry: false });
  changes.add('cube', { kind: 'update', withGeometry: true });
  changes.add('cube', { kind: 'remove', withGeometry: false });
  await changes.settled();
  expect(pending).toBe(0);
  expect(sent.map(({ kind, withGeometry }) => `${kind} ${withGeometry}`)).toEqual([
    'add true',
    'update true',
    'update false',
    'remove false',
  ]);
});

test('what an object is made of goes only after the object is kept', async () => {
  const sent: string[] = [];
  const changes = new ObjectChanges({
    async send(objectId, { kind }) {
      if (kind === 'add') await new Promise((resolve) => setTimeout(resolve, 5));
      sent.push(`${kind} ${objectId}`);
    },
    announce: () => () => {},
  });
  changes.add('union', { kind: 'add', withGeometry: true });
  changes.add('cube', { kind: 'remove', withGeometry: false });
  // Undone while it is on its way.
  changes.add('cube', { kind: 'add', withGeometry: true });
  changes.add('union', { kind: 'remove', withGeometry: false });
  await changes.settled();
  expect(sent).toEqual(['add union', 'remove cube', 'add cube', 'remove union']);
});

test.each([
  [59_000, 'Auto-save in 59 seconds'],
  [90_000, 'Auto-save in about 1 minute'],
  [130 * 60_000, 'Auto-save in about 2 hours'],
  [-5, 'Auto-save in a moment'],
])('%i ms are left: %s', (milliseconds, text) => expect(describeTimeLeft(milliseconds)).toBe(text));
