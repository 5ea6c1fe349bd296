import { toBlob } from '../../../kernel/base/fileBytes';
import { findLiveWindows, windowId } from '../../core/browser/liveWindows';
import type { IndexedDbRecord } from '../../core/database/IndexedDbStorage';
import { Services } from '../../core/services';
import type { ContentStorageImplementation } from '../contentStorage';
import { type ContentMetadata, RELATION_TYPES, type RelationType, type VersionId } from '../storedContent';
import { browserRecords } from './browserRecords';

/** Where the changes of a scene go that is no project yet. Its content does not outlive the page. */
export interface UnsavedSceneStorage {
  tryLoadSceneSnapshot(): Promise<ContentMetadata | null>;
  tryUpdateSceneSnapshot(snapshot: ContentMetadata): Promise<void>;
  tryLoadGeometryData(objectId: string, versionId: VersionId | null): Promise<Blob | null>;
  trySaveSceneObjectGeometry(objectId: string, versionId: VersionId | null, data: Blob): Promise<void>;
  trySavePreview(objectId: string, data: Blob): Promise<void>;
  tryLoadRelatedFile(relationType: RelationType, fileId: string): Promise<Blob | null>;
  discardContent(): Promise<void>;
  checkHasContent(): Promise<boolean>;
  getStorageContent(): Promise<IndexedDbRecord[]>;
  getDataStorageInterfaceAdapter(): ContentStorageImplementation;
}

declare module '../../core/services' {
  interface ServiceMap {
    unsavedSceneStorage: UnsavedSceneStorage;
  }
}

const STORE = 'unsavedScene';
const SNAPSHOT = 'unsavedScene';

const save = (id: string, data: unknown) =>
  browserRecords.putWithReference({ type: STORE, id, data, refName: 'windowId', refId: windowId });

const load = async <Data>(id: string) => ((await browserRecords.get(STORE, id))?.data as Data | undefined) ?? null;

const geometryId = (objectId: string, versionId: VersionId | null) => `${objectId}/${versionId ?? null}`;

/** A storage whose transactions are done at once, on the page. */
function createAdapter(storage: UnsavedSceneStorage): ContentStorageImplementation {
  let transactionsCount = 0;
  const refuse = async (): Promise<never> => {
    throw new Error('The unsaved scene is no stored item.');
  };
  return {
    attachStorageContext: () => {},
    isContentSecurityScopeSupported: () => true,
    peekForContentItemsCount: async () => 0,
    loadContentListInformation: async () => [],
    loadContentById: () => storage.tryLoadSceneSnapshot(),
    loadSceneMetadataById: () => storage.tryLoadSceneSnapshot(),
    renameContentById: refuse,
    recycleContentById: refuse,
    getObjectSceneSnapshot: (_scope, _project, objectId, versionId) =>
      storage.tryLoadGeometryData(objectId, versionId ?? null),
    getObjectsPackageGeometrySnapshot: async () => null,
    putSceneGeometrySnapshot: (_project, objectId, versionId, data) =>
      storage.trySaveSceneObjectGeometry(objectId, versionId ?? null, data),
    loadRelatedFileAsBlob: (_scope, _item, _type, relationType, fileId) =>
      storage.tryLoadRelatedFile(relationType, fileId),
    getToolOrComponentNamedItemsList: async () => [],
    addToolOrComponentNamedItem: refuse,
    updateToolOrComponentNamedItemContent: refuse,
    renameToolOrComponentNamedItem: refuse,
    deleteToolOrComponentNamedItemById: refuse,
    loadToolOrComponentNamedItemById: async () => null,

    async startContentTransaction(securityScope, verb, itemType, itemId) {
      const number = (++transactionsCount).toString(36).padStart(10, '0');
      const transactionId = `local-transaction-${number}`;
      return { transactionId, securityScope, verb, itemType, itemId, targetId: SNAPSHOT };
    },
    async uploadRelatedFileInTransaction(transactionId, relationType, objectId, versionId, content) {
      if (!RELATION_TYPES.includes(relationType)) throw new Error(`Unknown file type ${relationType}`);
      const data = toBlob(content);
      const answer = { transactionId, relationType, objectId, contentType: data.type, contentSize: data.size };
      if (relationType === 'objectGeometry') await storage.trySaveSceneObjectGeometry(objectId, versionId, data);
      else if (relationType === 'preview') await storage.trySavePreview(objectId, data);
      else await save(`${relationType}/${objectId}`, data);
      return { ...answer, versionId: versionId ?? (relationType === 'preview' ? 'latest' : null) };
    },
    updateMetadataInTransaction: async (transactionId) => ({ transactionId }),
    commitContentTransaction: async (transactionId) => ({ transactionId }),
  };
}

export function createUnsavedSceneStorage(): UnsavedSceneStorage {
  const storage: UnsavedSceneStorage = {
    tryLoadSceneSnapshot: () => load<ContentMetadata>(SNAPSHOT),
    tryUpdateSceneSnapshot: (snapshot) => save(SNAPSHOT, snapshot),
    tryLoadGeometryData: (objectId, versionId) => load<Blob>(geometryId(objectId, versionId)),
    trySaveSceneObjectGeometry: (objectId, versionId, data) => save(geometryId(objectId, versionId), data),
    trySavePreview: (objectId, data) => save(`preview/${objectId}`, data),
    tryLoadRelatedFile: (relationType, fileId) => load<Blob>(`${relationType}/${fileId}`),
    /** Leaves what other open windows keep here. */
    async discardContent() {
      const others = await findLiveWindows();
      const records = await browserRecords.list(STORE);
      const ours = records.filter(
        (record) => record['windowId'] === windowId || !others.has(String(record['windowId'])),
      );
      await browserRecords.delete(
        STORE,
        ours.map(({ id }) => id),
      );
    },
    checkHasContent: async () => (await browserRecords.count(STORE)) > 0,
    getStorageContent: () => browserRecords.list(STORE),
    getDataStorageInterfaceAdapter: () => createAdapter(storage),
  };
  return storage;
}

Services.addFactory('unsavedSceneStorage', createUnsavedSceneStorage);
