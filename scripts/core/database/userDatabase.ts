import { delay } from '../delay';
import { Corvane } from '../root';
import { Services } from '../services';
import type { DatabaseJournal } from './databaseJournal';
import type { StoreName } from './IndexedDbStorage';

const VERSION = 25;
/** How long a closed connection may take to let go. */
const CLOSING_TIME = 300;

interface StoreSchema {
  name: StoreName;
  indexes: string[];
  /** Databases up to this version lack the store. */
  missingUpTo: number;
}

const STORES: StoreSchema[] = [
  { name: 'object', indexes: [], missingUpTo: 1 },
  { name: 'scene', indexes: [], missingUpTo: 1 },
  { name: 'sceneObjects', indexes: ['sceneId'], missingUpTo: 2 },
  { name: 'attrib', indexes: ['objectId', 'sceneId'], missingUpTo: 3 },
  { name: 'undoRedoLog', indexes: ['sceneId'], missingUpTo: 4 },
  { name: 'macro', indexes: [], missingUpTo: 5 },
  { name: 'referenceImage', indexes: [], missingUpTo: 6 },
  { name: 'texture', indexes: [], missingUpTo: 6 },
  { name: 'alpha', indexes: [], missingUpTo: 6 },
  { name: 'unsavedScene', indexes: [], missingUpTo: 9 },
  { name: 'undoRedoStrokes', indexes: ['strokesSessionId'], missingUpTo: 10 },
  { name: 'undoRedoAtomsData', indexes: ['sceneToken'], missingUpTo: 11 },
  { name: 'componentsAndToolsNamedItems', indexes: ['scope'], missingUpTo: 14 },
  { name: 'userSettings', indexes: ['collection'], missingUpTo: 23 },
  { name: 'contentChangeTransactions', indexes: ['targetId'], missingUpTo: 24 },
  { name: 'contentChangeReadyUploads', indexes: ['transactionId', 'targetContainerId'], missingUpTo: 24 },
];

export const databaseNameOf = (userId: string) => `corvaneLocalStorage_${userId}`;

function upgrade(database: IDBDatabase, reportedVersion: number): void {
  const { siteLoader } = Services;
  // Some browsers name a huge version for a database that is new.
  const isNew =
    siteLoader.peekForIndexedDbSupportAspect('broken-initial-database-version') &&
    reportedVersion >= siteLoader.oldSafariInitialDatabaseVersion;
  const previousVersion = isNew ? 0 : reportedVersion;
  for (const { name, indexes, missingUpTo } of STORES) {
    if (previousVersion > missingUpTo || database.objectStoreNames.contains(name)) continue;
    const store = database.createObjectStore(name, { keyPath: 'id' });
    for (const index of indexes) store.createIndex(index, index, { unique: false });
  }
}

/** Deleting a database waits for its connections, so whoever deletes asks them to close first. */
function closeBeforeErasure(database: IDBDatabase): void {
  const earlier = Corvane.beforeDatabasesErasure;
  Corvane.beforeDatabasesErasure = async () => {
    await earlier?.();
    database.close();
    await delay(CLOSING_TIME);
  };
}

function requestDatabase(name: string, version: number, { trace }: DatabaseJournal): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name, version);
    request.onupgradeneeded = ({ oldVersion }) => {
      trace('database upgrade requested');
      upgrade(request.result, oldVersion);
      trace('database upgrade completed');
    };
    request.onsuccess = () => {
      trace('database ready');
      resolve(request.result);
    };
    request.onerror = () => reject(request.error);
  });
}

/** One user's connection, opened at the first operation and kept for the life of the page. */
export class UserDatabaseConnection {
  readonly userId: string;
  readonly databaseName: string;
  dbVersion = VERSION;
  dbConnection: IDBDatabase | undefined;
  readonly #journal: DatabaseJournal;
  #opening: Promise<IDBDatabase> | undefined;

  constructor(userId: string, journal: DatabaseJournal) {
    this.userId = userId;
    this.#journal = journal;
    this.databaseName = databaseNameOf(userId);
  }

  /** Runs at once when the database is open: what the caller hands over may change afterwards. */
  use(operation: (database: IDBDatabase) => void, onError: (error: unknown) => void): void {
    const run = (database: IDBDatabase) => {
      try {
        operation(database);
      } catch (error) {
        onError(error);
      }
    };
    if (this.dbConnection) {
      run(this.dbConnection);
      return;
    }
    this.#opening ??= this.#open().catch((error) => {
      // A full disk may have room by the next time.
      this.#opening = undefined;
      throw error;
    });
    this.#opening.then(run, onError);
  }

  async #open(): Promise<IDBDatabase> {
    for (;;) {
      try {
        this.#journal.trace(`database requested for user ${this.userId} with version ${this.dbVersion}`);
        const database = await requestDatabase(this.databaseName, this.dbVersion, this.#journal);
        closeBeforeErasure(database);
        // Only the browser itself ends a connection so, after a fault of the disk: the next operation opens it anew.
        database.onclose = () => {
          this.dbConnection = undefined;
          this.#opening = undefined;
        };
        this.dbConnection = database;
        this.#journal.trace(`database ready for user ${this.userId}`);
        return database;
      } catch (error) {
        if (!(error instanceof DOMException) || error.name !== 'VersionError') {
          this.#journal.fail(error);
          throw error;
        }
        // A newer editor has been here: its database holds everything that ours does.
        this.dbVersion++;
      }
    }
  }
}
