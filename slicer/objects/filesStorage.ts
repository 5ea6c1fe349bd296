import type { FileMap } from '../../libs/assimp/contracts';

export enum FileSource {
  CORVANE_WITH_EXPORT = 0,
  LOCAL_FILE = 2,
}

/** One batch of model files. */
export interface SlicerFileRecord {
  id: string;
  files: FileMap;
  /** Without it, the record came from the editor. */
  source?: FileSource;
  /** Is reported in place of an import. */
  error: string | null;
}

const DATABASE = 'Slicer3';
const STORE = 'files';

const DISK_FULL = 'The disk is full. Free some space and try again.';

let database: Promise<IDBDatabase> | undefined;

/** After a full disk the next operation opens it anew. */
function forget(): void {
  database = undefined;
}

function open(): Promise<IDBDatabase> {
  database ??= new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(STORE, { keyPath: 'id' });
    request.onerror = () => {
      forget();
      reject(request.error?.name === 'QuotaExceededError' ? new Error(DISK_FULL) : request.error);
    };
    request.onsuccess = () => {
      request.result.onclose = forget;
      // Every editor holds it open; that must not keep anybody from clearing the browser's data.
      request.result.onversionchange = () => {
        request.result.close();
        forget();
      };
      resolve(request.result);
    };
  });
  return database;
}

/** Waits for the whole transaction: a full disk shows only at its end. */
async function run<Result>(
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const transaction = (await open()).transaction(STORE, mode);
  const request = ask(transaction.objectStore(STORE));
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve(request.result);
    transaction.onabort = () => reject(transaction.error);
  });
}

/** The files that all slicer windows and the editor's hand-over page share. */
export const filesStorage = {
  open,
  /** Fails when the id is taken. */
  write: (record: SlicerFileRecord) => run('readwrite', (store) => store.add(record)),
  read: (id: string) => run<SlicerFileRecord | undefined>('readonly', (store) => store.get(id)),
  delete: (id: string) => run('readwrite', (store) => store.delete(id)),
  deleteAll: () => run('readwrite', (store) => store.clear()),
  ls: async () => (await run('readonly', (store) => store.getAllKeys())).map(String),
};
