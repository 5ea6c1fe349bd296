/*
 * Keeps the editor's records in an IndexedDB database per signed-in user and reports through
 * callbacks. An operation describes its requests as a function; one shared routine finds the
 * user's connection, opens a transaction on a single store, runs that function and hands over the
 * result after the commit. Ids are encoded on the way in and decoded on the way out, so callers
 * see their own. Connections are kept by user id and shared by the objects one factory call gives
 * out. A caller who passes no error callback hears nothing of a failure.
 */
import type { SecurityContext } from '../network/securityContext';
import { Services } from '../services';
import { decodeKey, encodeKey } from '../storeKeys';
import { silentJournal } from './databaseJournal';
import { databaseNameOf, UserDatabaseConnection } from './userDatabase';

/**
 * The names go to the browser unchanged, so a new one needs an object store of the same name in
 * the database; otherwise opening the transaction throws.
 */
export type StoreName =
  | 'object'
  | 'scene'
  | 'sceneObjects'
  | 'attrib'
  | 'undoRedoLog'
  | 'macro'
  | 'referenceImage'
  | 'texture'
  | 'alpha'
  | 'unsavedScene'
  | 'undoRedoStrokes'
  | 'undoRedoAtomsData'
  | 'componentsAndToolsNamedItems'
  | 'userSettings'
  | 'contentChangeTransactions'
  | 'contentChangeReadyUploads';

/** A stored record: the caller's data, and the reference fields that its store can be searched by. */
export interface IndexedDbRecord {
  id: IDBValidKey;
  data: unknown;
  /**
   * References lie beside `id` and `data`, as in { id, data, sceneId: "1" }, where an index can
   * reach them. A reference named "id" or "data" would overwrite that field.
   */
  [reference: string]: unknown;
}

export interface StoredItem {
  type: StoreName;
  id: IDBValidKey;
  data: unknown;
}

export interface StoredItemWithReference extends StoredItem {
  refName: string;
  refId: IDBValidKey;
  refName2?: string;
  refId2?: IDBValidKey;
}

type StoreReference = Pick<StoredItemWithReference, 'type' | 'refName' | 'refId'>;
type StorageFailure = (error: unknown) => void;

/** The signed-in user's database in this browser. Each operation is a transaction of its own. */
export interface IndexedDbOperations {
  saveIntoStorage(item: StoredItem, onDone?: () => void, onError?: StorageFailure): void;
  saveIntoStorageWithRefId(item: StoredItemWithReference, onDone?: () => void, onError?: StorageFailure): void;
  /** As above, with what `change` makes of the stored data: another window may have written it meanwhile. */
  changeInStorageWithRefId(
    item: Omit<StoredItemWithReference, 'data'>,
    change: (stored: unknown) => unknown,
    onDone?: () => void,
    onError?: StorageFailure,
  ): void;
  /** Writes all items of one store, or none. */
  saveListWithRefIds(
    store: StoreName,
    items: readonly StoredItemWithReference[],
    onDone?: () => void,
    onError?: StorageFailure,
  ): void;
  loadListFromStorage(store: StoreName, onDone?: (records: IndexedDbRecord[]) => void, onError?: StorageFailure): void;
  /**
   * An id that is not there is no failure: `onDone` gets undefined.
   */
  getObjectFromStorageById(
    store: StoreName,
    id: IDBValidKey,
    onDone?: (record: IndexedDbRecord | undefined) => void,
    onError?: StorageFailure,
  ): void;
  /** Those that are there. */
  getObjectListByIds(
    store: StoreName,
    ids: readonly IDBValidKey[],
    onDone?: (records: IndexedDbRecord[]) => void,
    onError?: StorageFailure,
  ): void;
  getObjectListByRefId(
    reference: StoreReference,
    onDone?: (records: IndexedDbRecord[]) => void,
    onError?: StorageFailure,
  ): void;
  deleteMultipleFilesByIds(
    store: StoreName,
    ids: readonly IDBValidKey[],
    onDone?: () => void,
    onError?: StorageFailure,
  ): void;
  deleteMultipleByRefId(reference: StoreReference, onDone?: (deleted: number) => void, onError?: StorageFailure): void;
  renameById(
    store: StoreName,
    item: { id: IDBValidKey; newName: string },
    onDone?: () => void,
    onError?: StorageFailure,
  ): void;
  deleteAllOfType(store: StoreName, onDone?: () => void, onError?: StorageFailure): void;
  clearContentByType(store: StoreName, onDone?: () => void, onError?: StorageFailure): void;
  getRecordsCountForType(store: StoreName, onDone?: (count: number) => void, onError?: StorageFailure): void;
}

/** Called with or without `new`; all operations objects share one connection. */
export interface IndexedDbStorage {
  new (): IndexedDbOperations;
  (): IndexedDbOperations;
  destroyDatabase(name: string): void;
  destroyDatabaseForCurrentUser(): void;
}

declare module '../services' {
  interface ServiceMap {
    IndexedDbStorage: IndexedDbStorage;
  }
}

declare module '../root' {
  interface RootMembers {
    /** Awaited before the browser's databases are deleted: closes what would block that. */
    beforeDatabasesErasure?: () => Promise<void>;
  }
}

declare global {
  var IndexedDbStorage: IndexedDbStorage;
  var openIndexedDbStorage: () => IndexedDbOperations;
}

/** What lies here is nowhere else yet: it has to be on the disk before the write counts as done. */
const UNSAVED_WORK: ReadonlySet<StoreName> = new Set(['contentChangeTransactions', 'contentChangeReadyUploads']);

const doNothing = () => {};

function decodeRecord<Found extends IndexedDbRecord | undefined>(store: StoreName, record: Found): Found {
  // Changes the record in place, which is harmless to the store because IndexedDB hands out
  // copies.
  if (record) record.id = decodeKey(store, record.id);
  return record;
}

const encodeRecord = ({ type, id, data }: StoredItem): IndexedDbRecord => ({ id: encodeKey(type, id), data });

function encodeRecordWithReference(item: StoredItemWithReference): IndexedDbRecord {
  const record = { ...encodeRecord(item), [item.refName]: item.refId };
  // Written only when both parts are truthy, so a second reference of 0 or an empty string is left
  // out.
  if (item.refName2 && item.refId2) record[item.refName2] = item.refId2;
  return record;
}

/** The browser's own search of a field, when the store has an index for it. */
function findIndex(store: IDBObjectStore, field: string, value: IDBValidKey): IDBIndex | undefined {
  // NaN is not a valid key, and an index search for it would throw. For strings and numbers an
  // index agrees with the `===` of `walk`: "1" does not find 1.
  const isPlain = typeof value === 'string' || (typeof value === 'number' && !Number.isNaN(value));
  return isPlain && store.indexNames.contains(field) ? store.index(field) : undefined;
}

/** Walks a store without an index on the field; most fields have one. */
function walk(store: IDBObjectStore, { refName, refId }: StoreReference, visit: (cursor: IDBCursorWithValue) => void) {
  const request = store.openCursor();
  // Called again after every `continue`, with null at the end. The pending request also keeps the
  // transaction open during the walk.
  request.onsuccess = () => {
    const cursor = request.result;
    if (!cursor) return;
    if (cursor.value[refName] === refId) visit(cursor);
    cursor.continue();
  };
}

export function createIndexedDbStorage(
  security: Pick<SecurityContext, 'tryGetUserId'>,
  journal = silentJournal,
): IndexedDbStorage {
  // One entry per user id, so signing in as somebody else leads to another connection.
  const connections = new Map<string, UserDatabaseConnection>();

  function connect(): UserDatabaseConnection {
    if (!globalThis.indexedDB) throw new Error('Indexed  DB');
    // Asked anew for each operation: what is called after a change of user goes to the new user's
    // database.
    const userId = security.tryGetUserId();
    if (!userId) throw new Error('Indexed db storage is per-user storage. but user is not signed in');
    const connection = connections.get(userId) ?? new UserDatabaseConnection(userId, journal);
    connections.set(userId, connection);
    return connection;
  }

  /** Runs the steps in one transaction; `onDone` gets their result once everything is written. */
  function inTransaction<Result>(
    storeName: StoreName,
    mode: IDBTransactionMode,
    steps: (store: IDBObjectStore, giveUp: (reason: Error) => void) => () => Result,
    onDone: (result: Result) => void = doNothing,
    onError: StorageFailure = doNothing,
  ): void {
    let connection: UserDatabaseConnection;
    // `connect` throws, but callers expect failures in their callback, so the error is passed on
    // there, before the call returns.
    try {
      connection = connect();
    } catch (error) {
      onError(error);
      return;
    }
    connection.use((database) => {
      const durability = UNSAVED_WORK.has(storeName) ? 'strict' : 'default';
      const transaction = database.transaction(storeName, mode, { durability });
      journal.trace('db operation started');
      let reason: Error | undefined;
      // `steps` has to issue its requests at once or from the handlers of earlier ones, since a
      // transaction with nothing pending commits by itself. What it returns is called after
      // completion, when the results are there.
      const readResult = steps(transaction.objectStore(storeName), (error) => {
        // Kept because an abort by our own call leaves `transaction.error` null, and the caller
        // would not learn why.
        reason = error;
        transaction.abort();
      });
      // Reached by an abort or by a closed connection. Whichever comes first removes the other
      // handlers, so `onError` is called once and `onDone` cannot follow it.
      const fail = () => {
        database.removeEventListener('close', fail);
        Object.assign(transaction, { onabort: null, oncomplete: null });
        journal.trace('db operation failed');
        // Our own reason comes first, then the browser's, such as an exceeded quota. A dropped
        // connection may leave neither.
        onError(reason ?? transaction.error ?? new Error('The browser has closed its database.'));
      };
      // Waits for the transaction and not for the single request, because a write that has
      // succeeded can still be undone by an abort.
      transaction.oncomplete = () => {
        // The connection outlives the operation. A listener left on it would report this finished
        // operation as failed when the connection closes.
        database.removeEventListener('close', fail);
        journal.trace('db operation completed');
        onDone(readResult());
      };
      // Failed requests need no handler of their own: an unhandled request error aborts the
      // transaction and so ends here.
      transaction.onabort = fail;
      // On a full disk the browser drops the connection, and what was under way neither completes nor aborts.
      database.addEventListener('close', fail);
    }, onError);
  }

  function save(type: StoreName, records: IndexedDbRecord[], onDone?: () => void, onError?: StorageFailure) {
    const put = (store: IDBObjectStore) => {
      // `put` replaces a record of the same id as a whole. One transaction for the list means that
      // a failing record takes the others back with it.
      for (const record of records) store.put(record);
      return doNothing;
    };
    inTransaction(type, 'readwrite', put, onDone, onError);
  }

  const operations: IndexedDbOperations = {
    saveIntoStorage: (item, onDone, onError) => save(item.type, [encodeRecord(item)], onDone, onError),

    saveIntoStorageWithRefId: (item, onDone, onError) =>
      save(item.type, [encodeRecordWithReference(item)], onDone, onError),

    changeInStorageWithRefId(item, change, onDone, onError) {
      const update = (store: IDBObjectStore) => {
        // Reading and writing share one read-write transaction, so no other window can write to
        // the store in between.
        const request: IDBRequest<IndexedDbRecord | undefined> = store.get(encodeKey(item.type, item.id));
        request.onsuccess = () => {
          // `change` gets undefined when nothing is stored. It has to answer at once, as a promise
          // cannot be stored, and an exception in it aborts the transaction. The record is built
          // anew from the item, so references the item does not name are dropped.
          store.put(encodeRecordWithReference({ ...item, data: change(request.result?.data) }));
        };
        return doNothing;
      };
      inTransaction(item.type, 'readwrite', update, onDone, onError);
    },

    // Keys are encoded with the type of each item, but written to the store named here, so the two
    // have to be the same.
    saveListWithRefIds: (type, items, onDone, onError) =>
      save(type, items.map(encodeRecordWithReference), onDone, onError),

    loadListFromStorage(type, onDone, onError) {
      const read = (store: IDBObjectStore) => {
        const request: IDBRequest<IndexedDbRecord[]> = store.getAll();
        return () => request.result.map((record) => decodeRecord(type, record));
      };
      inTransaction(type, 'readonly', read, onDone, onError);
    },

    getObjectFromStorageById(type, id, onDone, onError) {
      const read = (store: IDBObjectStore) => {
        const request: IDBRequest<IndexedDbRecord | undefined> = store.get(encodeKey(type, id));
        return () => decodeRecord(type, request.result);
      };
      // Read-write, so that it waits for the writes issued before it.
      inTransaction(type, 'readwrite', read, onDone, onError);
    },

    getObjectListByIds(type, ids, onDone, onError) {
      const read = (store: IDBObjectStore) => {
        // The gets are issued together, and their results keep the order of the ids, not that of
        // the store.
        const requests: IDBRequest<IndexedDbRecord | undefined>[] = ids.map((id) => store.get(encodeKey(type, id)));
        // Missing records are skipped, so positions may shift: for a, b, c without b the answer is
        // a, c.
        return () => requests.flatMap(({ result }) => (result ? decodeRecord(type, result) : []));
      };
      inTransaction(type, 'readonly', read, onDone, onError);
    },

    getObjectListByRefId(reference, onDone, onError) {
      const { type, refName, refId } = reference;
      const read = (store: IDBObjectStore) => {
        const index = findIndex(store, refName, refId);
        if (index) {
          // Records with the same reference come in the order of their ids, just as the walk below
          // finds them.
          const request: IDBRequest<IndexedDbRecord[]> = index.getAll(refId);
          return () => request.result.map((record) => decodeRecord(type, record));
        }
        const found: IndexedDbRecord[] = [];
        walk(store, reference, (cursor) => found.push(decodeRecord(type, cursor.value)));
        return () => found;
      };
      inTransaction(type, 'readonly', read, onDone, onError);
    },

    deleteMultipleFilesByIds(type, ids, onDone, onError) {
      const remove = (store: IDBObjectStore) => {
        // Deleting an id that is not there counts as success.
        for (const id of ids) store.delete(encodeKey(type, id));
        return doNothing;
      };
      inTransaction(type, 'readwrite', remove, onDone, onError);
    },

    deleteMultipleByRefId(reference, onDone, onError) {
      const remove = (store: IDBObjectStore) => {
        // Filled in by the handlers after this function has returned, which is why the count is
        // answered through a function and not as a value.
        let deleted = 0;
        const index = findIndex(store, reference.refName, reference.refId);
        if (index) {
          // Fetches the ids without loading the records. They are the stored keys already and must
          // not be encoded again.
          const request = index.getAllKeys(reference.refId);
          request.onsuccess = () => {
            deleted = request.result.length;
            for (const key of request.result) store.delete(key);
          };
        } else {
          walk(store, reference, (cursor) => {
            // A cursor can go on after its record has been deleted, so the walk does not skip the
            // next one.
            cursor.delete();
            deleted++;
          });
        }
        return () => deleted;
      };
      inTransaction(reference.type, 'readwrite', remove, onDone, onError);
    },

    renameById(type, { id, newName }, onDone, onError) {
      const rename = (store: IDBObjectStore, giveUp: (reason: Error) => void) => {
        const request: IDBRequest<IndexedDbRecord | undefined> = store.get(encodeKey(type, id));
        request.onsuccess = () => {
          const record = request.result;
          // Aborting carries this message to `onError`; merely returning would let the transaction
          // complete and report success.
          if (!record) return giveUp(new Error(`There is no "${String(id)}" in the store "${type}" to rename.`));
          // Other data stays as it is, and a record without data gets an object holding just the
          // name.
          record.data = Object.assign(record.data ?? {}, { name: newName });
          // The record was read without decoding, so its id is still the stored key. A decoded one
          // could land under a different key and leave the old record behind.
          store.put(record);
        };
        return doNothing;
      };
      inTransaction(type, 'readwrite', rename, onDone, onError);
    },

    deleteAllOfType(type, onDone, onError) {
      const clear = (store: IDBObjectStore) => {
        // Empties the store, which itself remains in the database.
        store.clear();
        return doNothing;
      };
      inTransaction(type, 'readwrite', clear, onDone, onError);
    },

    clearContentByType: (type, onDone, onError) => operations.deleteAllOfType(type, onDone, onError),

    getRecordsCountForType(type, onDone, onError) {
      const count = (store: IDBObjectStore) => {
        journal.trace(`getting count from store ${type}`);
        const request = store.count();
        return () => request.result;
      };
      inTransaction(type, 'readonly', count, onDone, onError);
    },
  };

  // Merely asks for the deletion and does not report its outcome. The browser holds it back while
  // a connection to that database is open.
  const destroyDatabase = (name: string) => void indexedDB.deleteDatabase(name);
  // A function that answers an object serves with and without "new".
  return Object.assign(
    function openStorage() {
      // A copy for each caller, so replacing a method on one object leaves the others alone.
      return { ...operations };
    },
    {
      destroyDatabase,
      destroyDatabaseForCurrentUser() {
        const userId = security.tryGetUserId();
        // Without a user this does nothing, whereas the operations above report an error.
        if (userId) destroyDatabase(databaseNameOf(userId));
      },
    },
  ) as unknown as IndexedDbStorage;
}

// No journal is passed, so the service uses the silent one.
Services.addFactory('IndexedDbStorage', ['securityContext', (security) => createIndexedDbStorage(security)]);
