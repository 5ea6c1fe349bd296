import type { FileContent } from '../../kernel/base/fileBytes';
import type {
  ContentMetadata,
  ContentType,
  ItemId,
  KnownContentTypes,
  KnownSecurityScopes,
  ProgressOperation,
  RelationType,
  SecurityScope,
  StorageResult,
  VersionId,
} from './storedContent';

/** What a storage needs of the service that drives it. */
export interface StorageContext {
  readonly KnownContentTypes: typeof KnownContentTypes;
  readonly KnownSecurityScopes: typeof KnownSecurityScopes;
  createDataItemResult(
    securityScope: SecurityScope,
    id: ItemId,
    key: string | number | undefined,
    name: string,
    imageUrl?: string | null,
    imageUrlHQ?: string | null,
    created?: string | Date,
    updated?: string | Date,
    openedCount?: number,
    folderKey?: string,
  ): StorageResult;
}

/** One running storage operation; open ones raise the activity level that the header shows. */
export interface StorageActivity {
  /** Outlives the operation that was given it, which then neither completes nor fails it. */
  readonly isLongTerm: boolean;
  complete(result?: unknown): void;
  registerFailure(error: unknown): void;
}

/** A preset, a font or another named thing that a tool keeps. */
export interface NamedItemRecord {
  id: ItemId;
  key: string | number;
  name: string;
  scopeId: string;
  content: Record<string, unknown>;
}

export type TransactionVerb = 'create' | 'update';

export interface StartedTransaction {
  transactionId: string;
  targetId: ItemId;
}

export interface UploadResult {
  transactionId: string;
  relationType: RelationType;
  objectId: string;
  versionId: VersionId | null;
  contentType: string;
  contentSize: number;
}

export interface CommitResult {
  transactionId?: string;
  created?: string;
  updated?: string;
}

/** What a storage offers. A storage leaves out what it cannot do. */
export interface ContentStorageImplementation {
  attachStorageContext(context: StorageContext): void;
  isContentSecurityScopeSupported(scope: SecurityScope): boolean;
  peekForContentItemsCount(scope: SecurityScope, type: ContentType): Promise<number>;
  loadContentListInformation(
    scope: SecurityScope,
    type: ContentType,
    progress?: ProgressOperation,
  ): Promise<StorageResult[]>;
  loadContentById(
    scope: SecurityScope,
    type: ContentType,
    id: ItemId,
    forEditing?: boolean,
  ): Promise<ContentMetadata | null>;
  renameContentById(
    scope: SecurityScope,
    type: ContentType,
    id: ItemId,
    newName: string,
    activity?: StorageActivity,
  ): Promise<StorageResult>;
  changeContentFolderById?(
    scope: SecurityScope,
    type: ContentType,
    id: ItemId,
    folderKey: string,
    activity?: StorageActivity,
  ): Promise<StorageResult>;
  recycleContentById(
    scope: SecurityScope,
    type: ContentType,
    id: ItemId,
    activity?: StorageActivity,
  ): Promise<StorageResult>;
  loadSceneMetadataById(scope: SecurityScope, id: ItemId): Promise<ContentMetadata | null>;
  getObjectSceneSnapshot(
    scope: SecurityScope,
    projectId: ItemId,
    objectId: string,
    versionId?: VersionId | null,
  ): Promise<FileContent | null>;
  /** The small ones among the files of these objects, by object; the others are asked for one by one. */
  getSmallSceneSnapshots?(
    scope: SecurityScope,
    projectId: ItemId,
    objects: readonly { objectId: string; versionId: VersionId | null }[],
  ): Promise<ReadonlyMap<string, FileContent>>;
  getObjectsPackageGeometrySnapshot(scope: SecurityScope, packageId: ItemId, objectId: string): Promise<Blob | null>;
  putSceneGeometrySnapshot?(
    projectId: ItemId,
    objectId: string,
    versionId: VersionId | null | undefined,
    data: Blob,
  ): Promise<void>;
  loadRelatedFileAsBlob(
    scope: SecurityScope,
    itemId: ItemId,
    type: ContentType,
    relationType: RelationType,
    fileId: string,
  ): Promise<Blob | null>;

  getToolOrComponentNamedItemsList(scope: string, itemType?: string): Promise<NamedItemRecord[]>;
  addToolOrComponentNamedItem(
    item: { scope: string; name: string; key?: string | number; content: Record<string, unknown> },
    activity?: StorageActivity,
  ): Promise<NamedItemRecord>;
  updateToolOrComponentNamedItemContent(
    item: {
      scope: string;
      id: ItemId;
      key?: string | number;
      name?: string;
      newName: string;
      content: Record<string, unknown>;
    },
    activity?: StorageActivity,
  ): Promise<NamedItemRecord>;
  renameToolOrComponentNamedItem(
    item: { scope: string; id: ItemId; newName: string },
    activity?: StorageActivity,
  ): Promise<NamedItemRecord>;
  deleteToolOrComponentNamedItemById(
    item: { contentScopeId: string; id: ItemId },
    activity?: StorageActivity,
  ): Promise<unknown>;
  loadToolOrComponentNamedItemById(
    id: ItemId,
    scope: string,
  ): Promise<{ scope: string; name: string; key: string | number; content?: Record<string, unknown> } | null>;

  startContentTransaction(
    scope: SecurityScope,
    verb: TransactionVerb,
    type: ContentType,
    itemId: ItemId | null,
    metadata: ContentMetadata,
  ): Promise<StartedTransaction>;
  /** Uploads to such a storage are spread out. */
  isOnAnotherComputer?(): boolean;
  uploadRelatedFileInTransaction(
    transactionId: string,
    relationType: RelationType,
    objectId: string,
    versionId: VersionId | null,
    data: FileContent,
  ): Promise<UploadResult>;
  /** Sends small files together. */
  uploadSmallFilesInTransaction?(
    transactionId: string,
    files: readonly { relationType: RelationType; objectId: string; versionId: VersionId | null; data: FileContent }[],
  ): Promise<unknown>;
  updateMetadataInTransaction(transactionId: string, metadata: ContentMetadata): Promise<CommitResult>;
  commitContentTransaction(transactionId: string): Promise<CommitResult>;
}
