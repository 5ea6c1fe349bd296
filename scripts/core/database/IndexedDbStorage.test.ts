/*
 * Tests the storage against an in-memory IndexedDB, which the first import puts in place of the
 * browser's. A new user id before each test means a new database, so nothing has to be cleaned up
 * in between. The storage, the user number and the set of browser aspects are shared by the whole
 * module; some tests replace or change them on the way. Callback operations are awaited through
 * one small helper.
 */
import 'fake-indexeddb/auto';
import { forceCloseDatabase } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import { Corvane } from '../root';
import { type ServiceMap, Services } from '../services';
import { consoleJournal } from './databaseJournal';
import {
  createIndexedDbStorage,
  type IndexedDbOperations,
  type IndexedDbRecord,
  type StoreName,
} from './IndexedDbStorage';

/**
 * What the substitute `siteLoader` below reports as present; a test adds an aspect to switch it
 * on.
 */
const aspects = new Set<string>();
Services.addConstant('siteLoader', {
  peekForIndexedDbSupportAspect: (aspect: string) => aspects.has(aspect),
  oldSafariInitialDatabaseVersion: 2 ** 63,
} as unknown as ServiceMap['siteLoader']);

/**
 * Hands the promise's own resolve and reject to the operation as its two callbacks.
 */
const run = <Result = void>(
  operation: (onDone: (result: Result) => void, onError: (error: unknown) => void) => void,
): Promise<Result> => new Promise(operation);

/**
 * Taken before a test spies on the prototype, so the mock can still call the real method. It is
 * unbound and needs `apply` with the database.
 */
const { transaction } = IDBDatabase.prototype;
let user = 0;
let storage: IndexedDbOperations;
beforeEach(() => {
  aspects.clear();
  // Fixed in a constant, so this storage stays with its user even if a test raises the number
  // later.
  const userId = `user${++user}`;
  storage = createIndexedDbStorage({ tryGetUserId: () => userId })();
});

const save = (type: StoreName, id: IDBValidKey, sceneId: string | number) =>
  run((done, fail) =>
    storage.saveIntoStorageWithRefId({ type, id, data: { id }, refName: 'sceneId', refId: sceneId }, done, fail),
  );
const idsOf = (records: { id: unknown }[]) => records.map(({ id }) => id);

// The two stores lead through both ways of searching: the index of the first, and the cursor walk
// for the second.
test.each([
  ['with an index', 'undoRedoLog'],
  ['without one', 'macro'],
] as const)('finds and deletes by reference, kind and all: %s', async (_, type) => {
  for (const [id, sceneId] of Object.entries({ b: '1', a: '1', c: '2' })) await save(type, id, sceneId);
  // The number 1 is not the string "1", so this record must be neither found nor deleted.
  await save(type, 'd', 1);
  const reference = { type, refName: 'sceneId', refId: '1' };
  const found = await run<IndexedDbRecord[]>((done, fail) => storage.getObjectListByRefId(reference, done, fail));
  expect(idsOf(found)).toEqual(['a', 'b']);
  expect(await run<number>((done, fail) => storage.deleteMultipleByRefId(reference, done, fail))).toBe(2);
  expect(await run<number>((done, fail) => storage.deleteMultipleByRefId(reference, done, fail))).toBe(0);
  expect(idsOf(await run<IndexedDbRecord[]>((done, fail) => storage.loadListFromStorage(type, done, fail)))).toEqual([
    'c',
    'd',
  ]);
});

test('goes on after the browser has dropped the connection, and says what it took along', async () => {
  let database: IDBDatabase | undefined;
  // The storage does not hand out its database, so the spy catches it here and passes the call on.
  const opened = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(function (
    this: IDBDatabase,
    ...given
  ) {
    database = this;
    return transaction.apply(this, given);
  });
  await save('scene', 'one', 'x');
  // A transaction that accepts a write and then reports neither completion nor abort. Only the
  // `close` event of the database can end the operation.
  const dropped = { objectStore: () => ({ put: () => {} }) };
  opened.mockReturnValue(dropped as unknown as IDBTransaction);
  // Not awaited, as it cannot finish yet. The mock is lifted on the next line, so the transaction
  // has to be opened within this very call.
  const lost = save('scene', 'lost', 'x');
  opened.mockRestore();
  // Its types ask for the class in place of a database.
  Reflect.apply(forceCloseDatabase, undefined, [database]);
  await expect(lost).rejects.toThrow('closed');
  await save('scene', 'two', 'x');
  // The records "one" and "two"; the lost write left nothing behind.
  expect(await run<number>((done, fail) => storage.getRecordsCountForType('scene', done, fail))).toBe(2);
});

test('renames what is there and says what is not', async () => {
  await save('scene', 'one', 'x');
  await run((done, fail) => storage.renameById('scene', { id: 'one', newName: 'Box' }, done, fail));
  const record = await run<IndexedDbRecord | undefined>((done, fail) =>
    storage.getObjectFromStorageById('scene', 'one', done, fail),
  );
  // The reference field has to survive the renaming along with the rest of the data.
  expect(record).toMatchObject({ data: { id: 'one', name: 'Box' }, sceneId: 'x' });
  const missing = run((done, fail) => storage.renameById('scene', { id: 'two', newName: 'Box' }, done, fail));
  await expect(missing).rejects.toThrow('There is no "two"');
});

/**
 * Puts a database in place before the storage first opens it, as an editor of another version
 * would have left it.
 */
function openBefore(version: number, stores: string[]): Promise<void> {
  return new Promise((resolve) => {
    const request = indexedDB.open(`corvaneLocalStorage_user${user}`, version);
    request.onupgradeneeded = () => {
      for (const store of stores) request.result.createObjectStore(store, { keyPath: 'id' });
    };
    request.onsuccess = () => {
      // A connection left open would hold up the upgrade that the storage is to make.
      request.result.close();
      resolve();
    };
  });
}

async function describeDatabase(): Promise<{ version?: number; stores: string[] }> {
  // Any operation would do: it makes the storage open the database, and upgrade it where needed,
  // before the look inside.
  await run<number>((done, fail) => storage.getRecordsCountForType('object', done, fail));
  const name = `corvaneLocalStorage_user${user}`;
  const stores = await new Promise<string[]>((resolve) => {
    // Without a version the browser opens the database as it stands.
    const request = indexedDB.open(name);
    request.onsuccess = () => resolve([...request.result.objectStoreNames]);
  });
  return { version: (await indexedDB.databases()).find((database) => database.name === name)?.version, stores };
}

test('a new database has every store; an old one gets what came after it', async () => {
  expect(await describeDatabase()).toMatchObject({ version: 25, stores: { length: 16 } });
  // The first user's database is already at version 25, so the old one needs another user.
  user++;
  storage = createIndexedDbStorage({ tryGetUserId: () => `user${user}` })();
  await openBefore(9, ['object']);
  const { stores } = await describeDatabase();
  expect(stores).toContain('unsavedScene');
  // The upgrade goes by version: it adds what came after 9 and does not fill gaps from before.
  expect(stores).not.toContain('macro');
});

test('opens what a newer editor has left, and closes it before an erasure', async () => {
  // IndexedDB refuses to open a database with a lower version than it has, so the storage has to
  // accept 27 and leave the stores alone.
  await openBefore(27, ['object']);
  expect(await describeDatabase()).toEqual({ version: 27, stores: ['object'] });
  await Corvane.beforeDatabasesErasure?.();
  // After the erasure has been announced a write must fail, not open the database again.
  await expect(save('object', 'late', 'x')).rejects.toThrow();
});

test('without a user nothing is stored', async () => {
  storage = createIndexedDbStorage({ tryGetUserId: () => null })();
  await expect(save('object', 'a', 'x')).rejects.toThrow('user is not signed in');
});

test('tells the console what it does where nobody else listens', async () => {
  const traces = vi.spyOn(console, 'log').mockImplementation(() => {});
  storage = createIndexedDbStorage({ tryGetUserId: () => `user${user}` }, consoleJournal)();
  await save('object', 'a', 'x');
  // The list is exact, so the order counts too: the upgrade belongs to the first opening and comes
  // before the operation.
  expect(traces.mock.calls.flat()).toEqual([
    `database requested for user user${user} with version 25`,
    'database upgrade requested',
    'database upgrade completed',
    'database ready',
    `database ready for user user${user}`,
    'db operation started',
    'db operation completed',
  ]);
  traces.mockRestore();
});

test('marks its keys where stores share them', async () => {
  aspects.add('globally-shared-keys');
  // A number, a string with a slash, a plain string and an array: the kinds of key that are marked
  // differently.
  for (const id of [5, 'a/b', 'plain', [1, 2]]) await save('object', id, 'x');
  const records = await run<IndexedDbRecord[]>((done, fail) => storage.loadListFromStorage('object', done, fail));
  // The order is that of the marked strings. Unmarked, IndexedDB would put the number first and
  // the array last.
  expect(idsOf(records)).toEqual(['a/b', [1, 2], 5, 'plain']);
  // With the aspect switched off the keys come back as they are stored, which shows the marks.
  aspects.clear();
  const raw = await run<IndexedDbRecord[]>((done, fail) => storage.loadListFromStorage('object', done, fail));
  expect(idsOf(raw)).toEqual(['a/b', 'object/json/[1,2]', 'object/number/5', 'object/string/plain']);
});
