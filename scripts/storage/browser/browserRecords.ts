/*
 * Wraps the callback operations of the browser database in promises. Each method names its result
 * type and passes its arguments on to one database operation, and ask supplies the two callbacks
 * that settle the promise. No state is kept between calls, and errors reach the caller as
 * rejections.
 */
import type {
  IndexedDbOperations,
  IndexedDbRecord,
  StoredItemWithReference,
  StoreName,
} from '../../core/database/IndexedDbStorage';
import { Services } from '../../core/services';

/**
 * A tuple, so that the methods below can take both callbacks as one rest parameter and spread them
 * at the end of the database call.
 */
type Callbacks<Result> = [onDone: (result: Result) => void, onError: (error: unknown) => void];

/** The user's database in this browser, with promises in place of callbacks. */
function ask<Result>(operation: (database: IndexedDbOperations, ...callbacks: Callbacks<Result>) => void) {
  return new Promise<Result>((resolve, reject) => {
    // A database object is made for each operation, so whichever one Services provides at that
    // moment is used. An error thrown right here rejects the promise too, as the Promise
    // constructor catches it.
    operation(new Services.IndexedDbStorage(), resolve, reject);
  });
}

export const browserRecords = {
  // The id is used as given. To IndexedDB the number 12 and the string '12' are different keys, so
  // callers must write and read with the same type.
  put: (type: StoreName, id: IDBValidKey, data: unknown) =>
    ask<void>((database, ...callbacks) => database.saveIntoStorage({ type, id, data }, ...callbacks)),

  putWithReference: (item: StoredItemWithReference) =>
    ask<void>((database, ...callbacks) => database.saveIntoStorageWithRefId(item, ...callbacks)),

  /** All or none. */
  putAllWithReference: (type: StoreName, items: readonly StoredItemWithReference[]) =>
    ask<void>((database, ...callbacks) => database.saveListWithRefIds(type, items, ...callbacks)),

  // A record that is not there gives undefined, not a rejection.
  get: (type: StoreName, id: IDBValidKey) =>
    ask<IndexedDbRecord | undefined>((database, ...callbacks) =>
      database.getObjectFromStorageById(type, id, ...callbacks),
    ),

  /** Those that are there. */
  getAll: (type: StoreName, ids: readonly IDBValidKey[]) =>
    ask<IndexedDbRecord[]>((database, ...callbacks) => database.getObjectListByIds(type, ids, ...callbacks)),

  list: (type: StoreName) =>
    ask<IndexedDbRecord[]>((database, ...callbacks) => database.loadListFromStorage(type, ...callbacks)),

  // Finds records by the reference they were saved with, so both refName and refId must match what
  // putWithReference was given.
  listByReference: (type: StoreName, refName: string, refId: IDBValidKey) =>
    ask<IndexedDbRecord[]>((database, ...callbacks) =>
      database.getObjectListByRefId({ type, refName, refId }, ...callbacks),
    ),

  delete: (type: StoreName, ids: readonly IDBValidKey[]) =>
    ask<void>((database, ...callbacks) => database.deleteMultipleFilesByIds(type, ids, ...callbacks)),

  // Unlike delete, this resolves with a number.
  deleteByReference: (type: StoreName, refName: string, refId: IDBValidKey) =>
    ask<number>((database, ...callbacks) => database.deleteMultipleByRefId({ type, refName, refId }, ...callbacks)),

  clear: (type: StoreName) => ask<void>((database, ...callbacks) => database.deleteAllOfType(type, ...callbacks)),

  count: (type: StoreName) =>
    ask<number>((database, ...callbacks) => database.getRecordsCountForType(type, ...callbacks)),
};
