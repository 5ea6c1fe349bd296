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

export type StoreReference = Pick<StoredItemWithReference, 'type' | 'refName' | 'refId'>;
export type StorageFailure = (error: unknown) => void;

/** The signed-in user's database in this browser. Each operation is a transaction of its own. */
export interface IndexedDbOperations {
  saveIntoStorage(item: StoredItem, onDone?: () => void, onError?: StorageFailure): void;
  saveIntoStorageWithRefId(item: StoredItemWithReference, onDone?: () => void, onError?: StorageFailure): void;
  loadListFromStorage(store: StoreName, onDone?: (records: IndexedDbRecord[]) => void, onError?: StorageFailure): void;
  getObjectFromStorageById(
    store: StoreName,
    id: IDBValidKey,
    onDone?: (record: IndexedDbRecord | undefined) => void,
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

declare module './services' {
  interface ServiceMap {
    IndexedDbStorage: IndexedDbStorage;
  }
}

declare module './root' {
  interface RootMembers {
    /** Awaited before the browser's databases are deleted: closes what would block that. */
    beforeDatabasesErasure?: () => Promise<void>;
  }
}

declare global {
  var IndexedDbStorage: IndexedDbStorage;
  var openIndexedDbStorage: () => IndexedDbOperations;
}
