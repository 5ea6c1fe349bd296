/*
 * Stores projects, object packages, textures, alphas and named items in the browser database
 * behind the same interface as other storages. Items live in a store for their type under numeric
 * ids, while their files share the store 'sceneObjects' and are found by ids composed from kind,
 * container and file. Saving runs as a transaction: start fixes the id, uploads write files or
 * hold previews, and commit writes the item. A set of callback operations works on the same
 * records. The storage context must be attached before anything that returns a described item is
 * called.
 */
import { toBlob } from '../../../kernel/base/fileBytes';
import type { IndexedDbRecord, StoreName } from '../../core/database/IndexedDbStorage';
import { Services } from '../../core/services';
import type { ContentStorageImplementation, NamedItemRecord, StorageContext } from '../contentStorage';
import { encodeDataUrl } from '../fileContent';
import {
  type ContentMetadata,
  type ContentType,
  type ItemId,
  KnownContentTypes,
  KnownSecurityScopes,
  type RelationType,
  type StorageResult,
  type VersionId,
} from '../storedContent';
import { browserRecords } from './browserRecords';

interface RecordToStore {
  type: StoreName;
  id: IDBValidKey;
  data: unknown;
}
interface RecordWithReference extends RecordToStore {
  refName: string;
  refId: IDBValidKey;
  refName2?: string;
  refId2?: IDBValidKey;
}
type Done<Result = void> = (result: Result) => void;
type Failed = (error: unknown) => void;

/** Record operations that other services use directly. */
interface RecordOperations {
  /**
   * In these operations both callbacks are optional.
   */
  saveIntoStorage(record: RecordToStore, onDone?: Done, onError?: Failed): void;
  saveIntoStorageWithRefId(record: RecordWithReference, onDone?: Done, onError?: Failed): void;
  getObjectFromStorageById(
    store: StoreName,
    id: IDBValidKey,
    onDone?: Done<IndexedDbRecord | undefined>,
    onError?: Failed,
  ): void;
  loadFromStorageByFileId: RecordOperations['getObjectFromStorageById'];
  loadListFromStorage(
    store: StoreName,
    onDone?: (records: IndexedDbRecord[], done: true) => void,
    onError?: Failed,
  ): void;
  deleteMultipleItemsByIds(store: StoreName, ids: readonly IDBValidKey[], onDone?: Done, onError?: Failed): void;
  discardContentOfType(store: StoreName, onDone?: Done, onError?: Failed): void;
  renameById(store: StoreName, id: IDBValidKey, newName: string, onDone?: Done, onError?: Failed): void;
  /**
   * onDone receives no arguments when there was no item to store, and 'dataReturn' with true after
   * one was stored.
   */
  saveScenesOrObject(
    store: StoreName,
    item: (Partial<ContentMetadata> & object) | undefined,
    onDone?: (word?: 'dataReturn', done?: true) => void,
    onError?: Failed,
  ): void;
  saveImage(record: RecordToStore, ignored: unknown, onDone?: Done): void;
  deleteImage(record: Pick<RecordToStore, 'type' | 'id'>): Promise<void>;
  deleteSceneById(projectId: ItemId): Promise<void>;
  deleteObjectsPackageById(packageId: ItemId): Promise<void>;
  deleteRefObjectForScene(projectIds: readonly ItemId[], onDone?: Done, onError?: Failed): void;
  setUploadQueue(): void;
  saveReferenceImage(): void;
}

/** The storage in this browser. Nothing here is recycled: what is deleted is gone. */
export interface IndexedDBStorageService extends ContentStorageImplementation, RecordOperations {
  putSceneGeometrySnapshot: NonNullable<ContentStorageImplementation['putSceneGeometrySnapshot']>;
  saveNewObjectsPackage(
    objectsPackage: ContentMetadata,
  ): Promise<Pick<StorageResult, 'id' | 'name' | 'imageUrl' | 'imageUrlHQ'>>;
  restoreContentById(): never;
}

declare module '../../core/services' {
  interface ServiceMap {
    indexedDBStorageService: IndexedDBStorageService;
  }
}

const STORES: Partial<Record<string, StoreName>> = {
  [KnownContentTypes.Project]: 'scene',
  [KnownContentTypes.SavedObjects]: 'object',
  [KnownContentTypes.Texture]: 'texture',
  [KnownContentTypes.Alpha]: 'alpha',
};
const NAMED_ITEMS = 'componentsAndToolsNamedItems';

type Kind = 'scene' | 'object';
/**
 * Whatever is not a project counts as 'object', so this is less strict than storeOf, which throws
 * for a type without a store.
 */
const kindOf = (type: ContentType): Kind => (type === KnownContentTypes.Project ? 'scene' : 'object');

function storeOf(type: ContentType): StoreName {
  const store = STORES[type];
  if (!store) throw new Error(`Content tye does not have corresponding storage: ${type}`);
  return store;
}

/**
 * Ids may arrive as strings, but items are stored under numbers, and IndexedDB treats '12' and 12
 * as different keys. Lookups therefore go through here.
 */
const asNumber = (id: ItemId) => Number.parseInt(String(id), 10);
/**
 * Reads a key as milliseconds since the epoch. A key that is no number makes toISOString throw a
 * RangeError.
 */
const timeOf = (key: unknown) => new Date(Number.parseInt(String(key), 10)).toISOString();

/**
 * Object a of project 12 gives scene(12)/object(a), and with version 3
 * scene(12)/object(a)/version(3). Writing and reading must both build ids here, or geometry is not
 * found again.
 */
const geometryId = (kind: Kind, containerId: ItemId, objectId: string, versionId?: VersionId | null) =>
  `${kind}(${containerId})/object(${objectId})${versionId ? `/version(${versionId})` : ''}`;

/**
 * The reference, such as scene::12, ties the file to its container, so that deleting the project
 * or package can find all its files.
 */
const saveFile = (kind: Kind, containerId: ItemId, id: string, data: Blob) =>
  browserRecords.putWithReference({
    type: 'sceneObjects',
    id,
    data,
    refName: 'sceneId',
    refId: `${kind}::${containerId}`,
  });

/**
 * A missing file gives null, where browserRecords.get gives undefined.
 */
const loadFile = async (id: string) =>
  ((await browserRecords.get('sceneObjects', id))?.data as Blob | undefined) ?? null;

let lastId = 0;
/** Ids are times; two items of one millisecond get different ones, also from two windows. */
async function takeFreeId(store: StoreName): Promise<number> {
  for (;;) {
    // The id is claimed before the await, so calls that overlap in this window differ. If the
    // clock shows 1000 and lastId is 1000 as well, the next id is 1001.
    lastId = Math.max(Date.now(), lastId + 1);
    const id = lastId;
    // An id already in the store, perhaps from elsewhere, sends the loop on to the next one.
    if (!(await browserRecords.get(store, id))) return id;
  }
}

/** The operations of a storage call back in the way of the browser database. */
function settle<Result>(operation: Promise<Result>, onDone?: Done<Result>, onError?: Failed): void {
  // Both handlers go into one then, so an error thrown by onDone does not reach onError. Without
  // an onError, a failed operation is reported for the whole app.
  operation.then(onDone, onError ?? globalThis.reportAppError);
}

const recordOperations: RecordOperations = {
  saveIntoStorage: ({ type, id, data }, onDone, onError) => settle(browserRecords.put(type, id, data), onDone, onError),
  saveIntoStorageWithRefId: (record, onDone, onError) =>
    settle(browserRecords.putWithReference(record), onDone, onError),
  getObjectFromStorageById: (store, id, onDone, onError) => settle(browserRecords.get(store, id), onDone, onError),
  loadFromStorageByFileId: (store, id, onDone, onError) => settle(browserRecords.get(store, id), onDone, onError),
  loadListFromStorage: (store, onDone, onError) =>
    settle(browserRecords.list(store), (records) => onDone?.(records, true), onError),
  deleteMultipleItemsByIds: (store, ids, onDone, onError) => settle(browserRecords.delete(store, ids), onDone, onError),
  discardContentOfType: (store, onDone, onError) => settle(browserRecords.clear(store), onDone, onError),
  // Goes to the database without a promise in between, so the callbacks are handed over just as
  // the caller gave them, with no default for onError.
  renameById: (store, id, newName, onDone, onError) =>
    new Services.IndexedDbStorage().renameById(store, { id, newName }, onDone, onError),
  saveScenesOrObject(store, item, onDone, onError) {
    if (!item) return onDone?.();
    // The key takes precedence over the id when an item has both.
    const id = asNumber(item.key ?? item.id ?? '');
    settle(browserRecords.put(store, id, item), () => onDone?.('dataReturn', true), onError);
  },
  saveImage: ({ type, id, data }, _ignored, onDone) => settle(browserRecords.put(type, id, data), onDone),
  deleteImage: ({ type, id }) => browserRecords.delete(type, [id]),
  async deleteSceneById(projectId) {
    // The item goes first and its files after it, so a failure in between leaves files without an
    // item and not an item without files.
    await browserRecords.delete('scene', [asNumber(projectId)]);
    await browserRecords.deleteByReference('sceneObjects', 'sceneId', `scene::${projectId}`);
  },
  async deleteObjectsPackageById(packageId) {
    await browserRecords.delete('object', [asNumber(packageId)]);
    await browserRecords.deleteByReference('sceneObjects', 'sceneId', `object::${packageId}`);
  },
  deleteRefObjectForScene(projectIds, onDone, onError) {
    // Each project takes one deletion in each of three stores, so two projects make six. They run
    // together, and onDone is called once all have succeeded; the first failure goes to onError.
    const deletions = projectIds.flatMap((id) =>
      (['sceneObjects', 'undoRedoLog', 'attrib'] as const).map((store) =>
        browserRecords.deleteByReference(store, 'sceneId', id),
      ),
    );
    settle(Promise.all(deletions), () => onDone?.(), onError);
  },
  setUploadQueue: () => {},
  saveReferenceImage: () => {},
};

/**
 * What is gathered between start and commit. It lives in memory, whereas the files of a
 * transaction are written to the database as they arrive.
 */
interface LocalTransaction {
  type: ContentType;
  id: ItemId;
  metadata: ContentMetadata;
  /**
   * Data URLs under 'LQ' and 'HQ', held back until commit because they become fields of the item.
   */
  previews: Partial<Record<string, string>>;
}

/** Projects and packages are stored like those of other storages: files first, the item itself last. */
function createTransactionOperations() {
  const transactions = new Map<string, LocalTransaction>();
  const find = (id: string) => {
    const transaction = transactions.get(id);
    // The error bears a status code like an answer from a server, so callers can treat it the same
    // way.
    if (!transaction) throw Object.assign(new Error('This transaction is unknown.'), { statusCode: 404 });
    return transaction;
  };
  const operations: Pick<
    ContentStorageImplementation,
    | 'startContentTransaction'
    | 'uploadRelatedFileInTransaction'
    | 'updateMetadataInTransaction'
    | 'commitContentTransaction'
  > = {
    async startContentTransaction(_scope, verb, type, itemId, metadata) {
      // A new id is taken for a creation and also when no id was given. Otherwise the existing
      // item keeps its number.
      const id = verb === 'create' || itemId === null ? await takeFreeId(storeOf(type)) : asNumber(itemId);
      // Entries stay in the map after the commit, so size + 1 is a new number each time. Two
      // updates of project 12 get scene-12-1 and, if nothing came between, scene-12-2. Removing
      // entries would need another way of counting.
      const transactionId = `${storeOf(type)}-${id}-${transactions.size + 1}`;
      transactions.set(transactionId, { type, id, metadata, previews: {} });
      return { transactionId, targetId: id };
    },
    async uploadRelatedFileInTransaction(transactionId, relationType, objectId, versionId, content) {
      const data = toBlob(content);
      const { type, id, previews } = find(transactionId);
      const kind = kindOf(type);
      // These two previews are encoded into the item itself; a preview with another id is stored
      // as a file like the rest.
      if (relationType === 'preview' && (objectId === 'LQ' || objectId === 'HQ')) {
        previews[objectId] = await encodeDataUrl(data);
      } else if (relationType === 'objectGeometry') {
        // Geometry is the one relation whose version becomes part of the id, so versions of an
        // object lie side by side.
        await saveFile(kind, id, geometryId(kind, id, objectId, versionId), data);
      } else {
        // An attachment f of package 7 would get object(7)/attachment(f), the form that
        // loadRelatedFileAsBlob builds when reading. The version is left out.
        await saveFile(kind, id, `${kind}(${id})/${relationType}(${objectId})`, data);
      }
      return { transactionId, relationType, objectId, versionId, contentType: data.type, contentSize: data.size };
    },
    async updateMetadataInTransaction(transactionId, metadata) {
      // Replaces the metadata given at the start as a whole, then commits, so fields missing from
      // the new one are not carried over.
      find(transactionId).metadata = metadata;
      return operations.commitContentTransaction(transactionId);
    },
    async commitContentTransaction(transactionId) {
      const { type, id, metadata, previews } = find(transactionId);
      // The stored item is read first because the write below replaces it entirely; the creation
      // time and the pictures are taken over from it.
      const stored = (await browserRecords.get(storeOf(type), id))?.data as ContentMetadata | undefined;
      const updated = new Date().toISOString();
      // A first save has nothing stored, so both times are the same moment.
      const created = stored?.created ?? updated;
      // The id is the key of the record and is not repeated inside its data.
      const { id: _id, ...data } = metadata;
      // Pictures come from this transaction if it had any, else from the stored item, else they
      // are null. An update without previews thus keeps the old ones.
      await browserRecords.put(storeOf(type), id, {
        ...data,
        key: data.key ?? id,
        imageUrl: previews['LQ'] ?? stored?.imageUrl ?? null,
        imageUrlHQ: previews['HQ'] ?? stored?.imageUrlHQ ?? null,
        created,
        updated,
      });
      return { created, updated };
    },
  };
  return operations;
}

/**
 * The scope is read from the record itself and not from its data, since saveNamedItem stores it as
 * the reference.
 */
const readNamedItem = ({ id, scope, data }: IndexedDbRecord): NamedItemRecord => {
  const { key, name, content } = data as Pick<NamedItemRecord, 'key' | 'name' | 'content'>;
  return { id: id as ItemId, key, name, scopeId: String(scope), content };
};

async function getNamedItem(id: ItemId): Promise<NamedItemRecord> {
  const record = await browserRecords.get(NAMED_ITEMS, asNumber(id));
  // For changes that need the item to exist; loadToolOrComponentNamedItemById answers null in the
  // same case.
  if (!record) throw new Error(`There is no item ${id} in this browser.`);
  return readNamedItem(record);
}

async function saveNamedItem({ id, scopeId, ...data }: NamedItemRecord): Promise<NamedItemRecord> {
  // Picks the three fields by name, so anything else the caller passed stays out of the database.
  const { key, name, content } = data;
  await browserRecords.putWithReference({
    type: NAMED_ITEMS,
    id,
    data: { key, name, content },
    refName: 'scope',
    refId: scopeId,
  });
  return { id, scopeId, ...data };
}

export function createIndexedDBStorageService(): IndexedDBStorageService {
  // Set by attachStorageContext and read by describe at each call. Loading single items and files
  // works without it; lists, renaming and moving do not.
  let context: StorageContext | undefined;
  const { Personal } = KnownSecurityScopes;

  function describe(id: ItemId, data: ContentMetadata): StorageResult {
    if (!context) throw new Error('indexedDBStorageService was used before the storage service attached its context.');
    const { key, name, imageUrl, imageUrlHQ, folderKey } = data;
    // Items without times of their own get them from the key, which by default is the id and thus
    // the time of creation. The key is parsed only when a time is missing, so other keys do no
    // harm to items that have both.
    const created = data.created ?? timeOf(key);
    const updated = data.updated ?? timeOf(key);
    return context.createDataItemResult(
      Personal,
      id,
      key,
      name,
      imageUrl,
      imageUrlHQ,
      created,
      updated,
      undefined,
      folderKey,
    );
  }

  const loadItem = async (type: ContentType, id: ItemId) =>
    ((await browserRecords.get(storeOf(type), asNumber(id)))?.data as ContentMetadata | undefined) ?? null;

  // Reads the item, lays the changes over it and writes it back whole, so fields not named in the
  // changes stay as they were. An item that isn't there is an error and is not created.
  async function changeItem(type: ContentType, id: ItemId, changes: Partial<ContentMetadata>): Promise<StorageResult> {
    const stored = await loadItem(type, id);
    if (!stored) throw new Error(`There is no ${type} ${id} in this browser.`);
    const changed = { ...stored, ...changes };
    await browserRecords.put(storeOf(type), asNumber(id), changed);
    return describe(id, changed);
  }

  const refuse = (): never => {
    // Thrown at the call itself and not through a rejected promise, so a catch on the returned
    // value would not see it.
    throw new Error('Recycle operation is not implemented for browser storage');
  };

  return {
    ...recordOperations,
    ...createTransactionOperations(),
    attachStorageContext(given) {
      context = given;
    },
    isContentSecurityScopeSupported: (scope) => scope === Personal,
    // Scopes other than the personal one count as empty, without a look at the database.
    peekForContentItemsCount: async (scope, type) => (scope === Personal ? browserRecords.count(storeOf(type)) : 0),
    // The scope is ignored here and in the operations below that name it _scope, as there is a
    // single personal store.
    async loadContentListInformation(_scope, type) {
      // Reads whole records, data included; for the number alone peekForContentItemsCount asks for
      // a count.
      const records = await browserRecords.list(storeOf(type));
      return records.map(({ id, data }) => describe(id as ItemId, data as ContentMetadata));
    },
    loadContentById: (_scope, type, id) => loadItem(type, id),
    loadSceneMetadataById: (_scope, id) => loadItem(KnownContentTypes.Project, id),
    async renameContentById(_scope, type, id, newName) {
      // An empty new name keeps the current one. If the item doesn't exist, the name stays
      // undefined and changeItem throws.
      const name = newName || (await loadItem(type, id))?.name;
      return changeItem(type, id, { name, updated: new Date().toISOString() });
    },
    // Moving to another folder leaves the time of the last update alone, unlike renaming.
    changeContentFolderById: (_scope, type, id, folderKey) => changeItem(type, id, { folderKey }),
    recycleContentById: refuse,
    restoreContentById: refuse,

    // Writes under the same id as an 'objectGeometry' upload in a transaction, so
    // getObjectSceneSnapshot finds geometry saved either way.
    putSceneGeometrySnapshot: (projectId, objectId, versionId, data) =>
      saveFile('scene', projectId, geometryId('scene', projectId, objectId, versionId), data),
    getObjectSceneSnapshot: (_scope, projectId, objectId, versionId) =>
      loadFile(geometryId('scene', projectId, objectId, versionId)),
    // Asks without a version, so it finds package geometry that was uploaded without one.
    getObjectsPackageGeometrySnapshot: (_scope, packageId, objectId) =>
      loadFile(geometryId('object', packageId, objectId)),
    loadRelatedFileAsBlob: (_scope, itemId, type, relationType: RelationType, fileId) =>
      loadFile(`${kindOf(type)}(${itemId})/${relationType}(${fileId})`),

    async saveNewObjectsPackage({ id, ...objectsPackage }) {
      // A given id is used as it is, without conversion, so it should be a number for loadItem to
      // find the package later.
      const storedId = id ?? (await takeFreeId('object'));
      // The id was split off above and survives as the record's key; the data gets a key of its
      // own only if it had none.
      const data = { ...objectsPackage, key: objectsPackage['key'] ?? storedId } as ContentMetadata;
      await browserRecords.put('object', storedId, data);
      return { id: storedId, name: data.name, imageUrl: data.imageUrl, imageUrlHQ: data.imageUrlHQ };
    },

    getToolOrComponentNamedItemsList: async (scope) =>
      (await browserRecords.listByReference(NAMED_ITEMS, 'scope', scope)).map(readNamedItem),
    async addToolOrComponentNamedItem({ scope, name, key, content }) {
      const id = await takeFreeId(NAMED_ITEMS);
      // An item without a key gets its id as the key, so the key is set from the first save on.
      return saveNamedItem({ id, scopeId: scope, key: key ?? id, name, content });
    },
    async updateToolOrComponentNamedItemContent({ id, newName, content }) {
      const item = await getNamedItem(id);
      // Key and scope are taken from the stored item. The content is replaced, and an empty new
      // name keeps the old one.
      return saveNamedItem({ ...item, name: newName || item.name, content });
    },
    async renameToolOrComponentNamedItem({ id, newName }) {
      const item = await getNamedItem(id);
      // The stored content is written back unchanged along with the new name.
      return saveNamedItem({ ...item, name: newName || item.name });
    },
    // Doesn't load the item first, so this adds no error of its own for an unknown id.
    deleteToolOrComponentNamedItemById: ({ id }) => browserRecords.delete(NAMED_ITEMS, [asNumber(id)]),
    async loadToolOrComponentNamedItemById(id) {
      const record = await browserRecords.get(NAMED_ITEMS, asNumber(id));
      // A missing item is an ordinary answer here, in contrast to getNamedItem.
      if (!record) return null;
      const { scopeId, name, key, content } = readNamedItem(record);
      return { scope: scopeId, name, key, content };
    },
  };
}

Services.addFactory('indexedDBStorageService', createIndexedDBStorageService);
