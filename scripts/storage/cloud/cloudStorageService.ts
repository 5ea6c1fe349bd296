/*
 * Stores projects, saved objects and tool presets through a content service over HTTP. Addresses
 * are made from templates by the references manager, answers are checked to be records, and
 * results are built by the storage context, which must be attached before anything that returns a
 * StorageResult is called. Saving runs in steps: startContentTransaction gives an id, files and
 * metadata are sent under that id, and commitContentTransaction ends it. File uploads within a
 * transaction share a retry loop of their own, which stops early once the window is closing.
 */
import type { FileContent } from '../../../kernel/base/fileBytes';
import { isRecord } from '../../../kernel/base/isRecord';
import { delay } from '../../core/delay';
import type { HttpRequestOptions } from '../../core/network/HttpService';
import { type ServiceMap, Services } from '../../core/services';
import type {
  CommitResult,
  ContentStorageImplementation,
  NamedItemRecord,
  StartedTransaction,
  StorageContext,
  UploadResult,
} from '../contentStorage';
import { decodeDataUrl, encodeDataUrl } from '../fileContent';
import {
  type ContentMetadata,
  type ContentType,
  type ItemId,
  KnownContentTypes,
  type SecurityScope,
  type StorageResult,
  type VersionId,
} from '../storedContent';
import { joinFiles, splitFiles } from './filesTogether';
import { deserializeObjectPackage, type GeometryRecord, serializeGeometryPackage } from './geometryPackageText';
import {
  OBJECTS_PACKAGE_ON_WIRE,
  PROJECT_ON_WIRE,
  packMetadata,
  readObjects,
  unpackMetadata,
  type WireOptions,
} from './wireMetadata';

type Fields = Record<string, unknown>;

/** The storage in the maker's content service, or in the one that the desktop program runs itself. */
export interface CloudStorageService extends ContentStorageImplementation {
  downloadFileContentByUrl(url: string): Promise<Blob>;
  saveRelatedFileBlob(
    relatedTo: string,
    ignored: unknown,
    relationType: string,
    relationTag: string | undefined,
    blob: Blob,
  ): Promise<unknown>;
  serializeGeometryPackage(record: GeometryRecord): { geometryFileContent: string };
  deserializeObjectPackage(input: string | { geometryFileContent: string }): GeometryRecord;
  packProjectMetadata(metadata: ContentMetadata): Fields;
  packObjectsPackageMetadata(metadata: ContentMetadata): Fields;
  unpackProjectMetadata(wire: Fields): ContentMetadata;
  unpackObjectsPackageMetadata(wire: Fields): ContentMetadata;
}

/**
 * Makes the service known by name and type to code that reaches it through the service map.
 */
declare module '../../core/services' {
  interface ServiceMap {
    cloudStorageService: CloudStorageService;
  }
}

/**
 * uploadRelatedFileInTransaction refuses all other relation types before it sends anything.
 */
const UPLOADED_RELATIONS = [
  'objectGeometry',
  'texture',
  'referenceImage',
  'alphaBrush',
  'envMapImage',
  'preview',
  'guide',
];
/** Asking again would give the same answer. */
const FINAL_STATUSES = [400, 403, 404, 409, 501, 507];
const MAX_TRIES = 5;
/**
 * Multiplied by the number of tries so far: with five tries the pauses are 150, 300, 450 and 600,
 * and the fifth failure is final.
 */
const RETRY_PAUSE = 150;

/**
 * The host must be followed by a colon or slash, so a longer host name that merely begins with
 * 'localhost' does not count as this computer.
 */
const THIS_COMPUTER = /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])[:/]/;
const CONTENT = '~api/content/{securityScope}/{contentType}';
const RELATED_FILE = `${CONTENT}/related-file/{itemId}/{relationType}/{relationTag}`;
const TRANSACTION = '~api/content/transactions/{transactionId}';
const PRESETS = '~api/my/tools-presets/{scope}';

/** Answers are outside input: one that is no record is a failure of the service. */
function asRecord(answer: unknown): Fields {
  if (isRecord(answer)) return answer;
  throw new Error('The content service gave an answer that cannot be read.');
}

/**
 * Anything but an array counts as an empty list, and entries that are no records are dropped, so
 * one odd entry does not spoil the rest.
 */
const listOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : []);

/**
 * NaN when the error has no status, as with a broken connection. NaN equals no number, so tests
 * such as 'is it 404' fail and the upload loop treats the error as worth another try.
 */
export const statusOf = (error: unknown): number => (isRecord(error) ? Number(error['statusCode']) : Number.NaN);

/**
 * Shared by all uploads of this window.
 */
let isWindowClosing = false;
globalThis.addEventListener?.('pagehide', () => {
  isWindowClosing = true;
});
// A page may come back from the browser's back/forward cache without being loaded anew; without
// this reset its uploads would never be retried again.
globalThis.addEventListener?.('pageshow', () => {
  isWindowClosing = false;
});

/** Which fields a loaded item keeps. */
function loadingOptionsOf(type: ContentType): WireOptions {
  if (type === KnownContentTypes.Project) return PROJECT_ON_WIRE;
  if (type === KnownContentTypes.SavedObjects) return OBJECTS_PACKAGE_ON_WIRE;
  throw new Error(`getContentLoadingOptions - unknown content type ${type}`);
}

/**
 * The name is passed on its own because the answers carry it in different places: a list has it in
 * each item, while a save has it beside the item.
 */
const readNamedItem = (item: Fields, name: unknown, scopeId: string): NamedItemRecord => ({
  id: item['id'] as ItemId,
  scopeId,
  key: item['key'] as string,
  name: String(name ?? ''),
  content: isRecord(item['content']) ? item['content'] : {},
});

export function createCloudStorageService(
  http: ServiceMap['HttpService'],
  references: ServiceMap['referencesManager'],
  auth: ServiceMap['authClient'],
): CloudStorageService {
  // Empty until attachStorageContext is called; makeResult throws before that.
  let context: StorageContext | undefined;
  const resolve = (template: string, values: Fields) => references.resolvePrefixedUrlWithParameters(template, values);
  const signed = (): HttpRequestOptions => ({ auth });
  // Leaves the repeating to the HTTP service. The upload function takes signed() instead, since it
  // counts its own tries and the two would multiply.
  const retried = (): HttpRequestOptions => ({ auth, useRetry: true });
  // The options default is made anew for each call. An answer that is no record rejects the
  // promise.
  const post = async (template: string, values: Fields, body: unknown, options = retried()) =>
    asRecord(await http.postJSON(resolve(template, values), body, options));

  function makeResult(...fields: Parameters<StorageContext['createDataItemResult']>): StorageResult {
    if (!context) throw new Error('cloudStorageService was used before the storage service attached its context.');
    return context.createDataItemResult(...fields);
  }

  // Scope, type and id come from the request, the rest from the answer, so a rename shows the name
  // that the service has really stored.
  function describeChanged(scope: SecurityScope, type: ContentType, id: ItemId, answer: Fields): StorageResult {
    const pathOf = (relationTag: string) =>
      resolve(RELATED_FILE, {
        securityScope: scope,
        contentType: type,
        itemId: id,
        relationType: 'preview',
        relationTag,
      });
    const { key, name, created, updated } = answer as unknown as StorageResult;
    // Only packages of saved objects are given a large image; for other types it is null.
    const largeImage = type === KnownContentTypes.SavedObjects ? pathOf('HQ') : null;
    return makeResult(scope, id, key, name, pathOf('LQ'), largeImage, created, updated);
  }

  // Object 'a' with version 'v2' becomes 'a_v2'; without a version, or with an empty one, it stays
  // 'a'. Reading and writing must agree on this form, or a stored file is not found again.
  const tagOf = (objectId: string, versionId?: VersionId | null) => (versionId ? `${objectId}_${versionId}` : objectId);
  const addressOfFile = (
    scope: SecurityScope,
    type: ContentType,
    itemId: ItemId,
    relationType: string,
    relationTag: string,
  ) => resolve(RELATED_FILE, { securityScope: scope, contentType: type, itemId, relationType, relationTag });
  const loadFile = (...place: Parameters<typeof addressOfFile>) =>
    http.downloadBlob(addressOfFile(...place), retried());

  async function loadPreview(scope: SecurityScope, type: ContentType, id: ItemId): Promise<string | null> {
    try {
      return await encodeDataUrl(await loadFile(scope, type, id, 'preview', 'LQ'));
    } catch (error) {
      // A missing preview is no failure and gives null. Other errors are passed on and make the
      // loading of the whole content fail.
      if (statusOf(error) === 404 || (isRecord(error) && error['virtualError'] === true)) return null;
      throw error;
    }
  }

  async function loadContent(
    scope: SecurityScope,
    type: ContentType,
    itemId: ItemId,
    forEditing: boolean,
    options?: WireOptions,
  ): Promise<ContentMetadata> {
    const values = { securityScope: scope, contentType: type, itemId, forEditing };
    const url = resolve(`${CONTENT}/get/{itemId}?forEditing={forEditing}`, values);
    const answer = asRecord(await http.getJSON(url, retried()));
    // Asked for only after the content has arrived, so an item that cannot be loaded costs no
    // second request.
    const preview = loadPreview(scope, type, itemId);
    const { id, name, alias, key, gridSettings, alphaBrushes, updated, cameraSettings, materialSettings } = answer;
    const objects = readObjects(answer['objects']);
    for (const object of Object.values(objects)) object.useGeometrySnapshot = true;
    // An empty name falls back to the alias. Camera and material settings are kept only if the
    // options ask for them and the answer has them. The extensions are spread last and replace
    // fields of the same name; only imageUrl, added below, comes after them.
    const loaded = {
      id,
      storage: 'cloud',
      name: name || alias,
      key,
      gridSettings: gridSettings ?? null,
      alphaBrushes: alphaBrushes ?? {},
      objects,
      updated,
      ...(options?.includeCameraSettings && cameraSettings ? { cameraSettings } : {}),
      ...(options?.includeMaterialSettings && materialSettings ? { materialSettings } : {}),
      ...(isRecord(answer['extensions']) && answer['extensions']),
    };
    return { ...loaded, imageUrl: await preview } as ContentMetadata;
  }

  async function upload(url: string, file: FileContent, details: Fields): Promise<Fields> {
    // The loop has no end condition: it is left by the return or by one of the throws.
    for (let tries = 1; ; tries++) {
      try {
        // The answer is checked inside the try, so one that cannot be read counts as a failed
        // attempt and is retried too.
        return asRecord(await http.uploadBlob(url, file, signed()));
      } catch (error) {
        // Each failed attempt is reported, even if a later one succeeds.
        globalThis.reportAppError(error);
        // Comes before the test of the status: a page that is going away may not live through the
        // pause, so the loss is reported with its details at once.
        if (isWindowClosing) {
          globalThis.reportAppError('Uploading failed but retry not possible because window is closed', {
            ...details,
            userId: auth.tryGetUserId(),
            usageId: Services.usageMonitor.getUsageId(),
          });
          throw error;
        }
        if (FINAL_STATUSES.includes(statusOf(error)) || tries >= MAX_TRIES) throw error;
        await delay(RETRY_PAUSE * tries);
      }
    }
  }

  const service: CloudStorageService = {
    attachStorageContext(given) {
      context = given;
    },
    isContentSecurityScopeSupported: (scope) => Boolean(scope),

    async peekForContentItemsCount(securityScope, contentType) {
      const url = resolve(`${CONTENT}/count`, { securityScope, contentType });
      return Number(asRecord(await http.getJSON(url, retried()))['count']);
    },

    async loadContentListInformation(securityScope, contentType) {
      const url = resolve(`${CONTENT}/find`, { securityScope, contentType });
      const items = listOf(asRecord(await http.getJSON(url, retried()))['items']);
      const root = references.resolvePrefixedUrl('~api/content/');
      const token = encodeURIComponent(auth.tryGetAccessToken());
      const results = items.map((item) => {
        const { id, name, created, updated, openedCount, folderKey } = item as unknown as StorageResult;
        // An item without a key is given its creation time in milliseconds, so that the sorting
        // below has a number to work with.
        const key = (item['key'] as string) ?? Date.parse(String(created));
        const path = `${securityScope}/${contentType}/related-file/${id}/preview/LQ`;
        // A plain image address cannot carry request headers, so the token stands in the query.
        // Time and random number make each address new, which keeps the browser from showing a
        // cached older preview.
        const image = `${root}${path}?q${Date.now()}=${Math.random()}&access_token=${token}`;
        return makeResult(securityScope, id, key, name, image, image, created, updated, openedCount ?? 0, folderKey);
      });
      // Highest key first. The keys are compared as numbers, so 10 comes before 9, which a
      // comparison of texts would turn round.
      return results.sort((one, other) => Number(other.key) - Number(one.key));
    },

    // An unknown content type rejects here, before any request is sent.
    loadContentById: async (scope, type, id, forEditing = false) =>
      loadContent(scope, type, id, forEditing, loadingOptionsOf(type)),
    // Passes no options, so the result lacks camera and material settings.
    loadSceneMetadataById: (scope, id) => loadContent(scope, KnownContentTypes.Project, id, false),

    async renameContentById(securityScope, contentType, itemId, newName) {
      const answer = await post(`${CONTENT}/rename/{itemId}`, { securityScope, contentType, itemId }, { newName });
      return describeChanged(securityScope, contentType, itemId, answer);
    },
    async changeContentFolderById(securityScope, contentType, itemId, folderKey) {
      const values = { securityScope, contentType, itemId };
      return describeChanged(
        securityScope,
        contentType,
        itemId,
        await post(`${CONTENT}/change-folder/{itemId}`, values, { folderKey }),
      );
    },
    async recycleContentById(securityScope, contentType, itemId) {
      const url = resolve(`${CONTENT}/recycle/{itemId}`, { securityScope, contentType, itemId });
      return describeChanged(
        securityScope,
        contentType,
        itemId,
        asRecord(await http.makeDeleteRequest(url, retried())),
      );
    },

    getObjectsPackageGeometrySnapshot: (scope, itemId, objectId) =>
      loadFile(scope, KnownContentTypes.SavedObjects, itemId, 'objectGeometry', objectId),
    getObjectSceneSnapshot(scope, itemId, objectId, versionId) {
      return http.downloadFile(
        addressOfFile(scope, KnownContentTypes.Project, itemId, 'objectGeometry', tagOf(objectId, versionId)),
        retried(),
      );
    },
    // Fetches many geometries with one request. The service is asked by tag, but the result is
    // keyed by object id alone: a file under 'a_v1' is returned as 'a'. If one object is asked for
    // in two versions, the later entry replaces the earlier.
    async getSmallSceneSnapshots(securityScope, itemId, objects) {
      const values = { securityScope, contentType: KnownContentTypes.Project, itemId };
      const body = JSON.stringify({ tags: objects.map(({ objectId, versionId }) => tagOf(objectId, versionId)) });
      const answer = await http.makeAjaxRequest(
        {
          url: resolve(`${CONTENT}/small-geometries/{itemId}`, values),
          method: 'POST',
          body,
          headers: { 'Content-Type': 'application/json' },
          dataType: 'binary',
        },
        retried(),
      );
      const files = splitFiles(new Uint8Array(await (answer as Blob).arrayBuffer()));
      return new Map(
        objects.flatMap(({ objectId, versionId }) => {
          const file = files.get(tagOf(objectId, versionId));
          // Objects whose file is not in the answer are left out of the map, so callers must
          // expect gaps.
          return file ? [[objectId, file] as const] : [];
        }),
      );
    },
    loadRelatedFileAsBlob: (scope, itemId, type, relationType, fileId) =>
      loadFile(scope, type, itemId, relationType, fileId),

    saveRelatedFileBlob(relatedTo, _ignored, relationType, relationTag = 'related-file', blob) {
      const values = { relatedTo, relationType, relationTag };
      return http.uploadBlob(
        resolve('~api/related-files/{relatedTo}/{relationType}/{relationTag}', values),
        blob,
        signed(),
      );
    },

    async downloadFileContentByUrl(url) {
      if (url.startsWith('data:')) {
        // A data URL counts as whole only with exactly one comma. 'data:text/plain,a,b' has three
        // parts and gives an empty text blob, as does one that cannot be decoded; neither throws.
        const isWhole = url.split(',').length === 2;
        return (isWhole ? decodeDataUrl(url) : undefined) ?? new Blob([], { type: 'text/plain' });
      }
      const root = references.resolvePrefixedUrl('~api/');
      // Relative addresses are resolved against the page, or against the service root where there
      // is no page. Only requests to the service's own origin are signed, so other hosts are not
      // sent the user's credentials.
      const isOurs = new URL(url, globalThis.location?.href ?? root).origin === new URL(root).origin;
      return http.downloadBlob(url, isOurs ? signed() : {});
    },

    async startContentTransaction(securityScope, verb, itemType, itemId, metadata) {
      // Creating always asks for the item 'new', even if an id is given; other verbs do so only
      // without an id.
      const values = { securityScope, verb, itemType, itemId: verb === 'create' || !itemId ? 'new' : itemId };
      const answer = await post('~api/content/{securityScope}/{verb}/{itemType}/{itemId}', values, metadata);
      return answer as unknown as StartedTransaction;
    },

    isOnAnotherComputer: () => !THIS_COMPUTER.test(references.resolvePrefixedUrl('~api/')),
    async uploadRelatedFileInTransaction(transactionId, relationType, objectId, versionId, blob) {
      if (!UPLOADED_RELATIONS.includes(relationType)) throw new Error(`Unsupported relation type ${relationType}`);
      // Only geometry is stored by version. For other relations a given version is left out of the
      // address and appears just in the failure report.
      const hasVersion = relationType === 'objectGeometry' && versionId !== null && versionId !== undefined;
      const version = hasVersion ? `_${encodeURIComponent(versionId)}` : '';
      const values = { transactionId, relationType, objectId };
      // The version is appended after the template has been resolved, so it has to be encoded by
      // hand: 'v/1' ends the address as '_v%2F1'.
      const url = `${resolve(`${TRANSACTION}/upload/{relationType}/{objectId}`, values)}${version}`;
      const answer = await upload(url, blob, { ...values, versionId });
      return answer as unknown as UploadResult;
    },

    // Sends several files in one body. They succeed or fail as one request, and a retry sends all
    // of them again.
    async uploadSmallFilesInTransaction(transactionId, files) {
      const named = files.map(({ relationType, objectId, versionId, data }) => ({
        relation: relationType,
        tag: relationType === 'objectGeometry' ? tagOf(objectId, versionId) : objectId,
        content: data,
      }));
      const url = resolve(`${TRANSACTION}/upload-files`, { transactionId });
      return upload(url, await joinFiles(named), { transactionId, files: files.length });
    },

    updateMetadataInTransaction: (transactionId, metadata) =>
      post(`${TRANSACTION}/update-metadata`, { transactionId }, metadata) as Promise<CommitResult>,
    commitContentTransaction: (transactionId) =>
      post(`${TRANSACTION}/commit`, { transactionId }, {}) as Promise<CommitResult>,

    async getToolOrComponentNamedItemsList(scope) {
      const answer = asRecord(await http.getJSON(resolve(`${PRESETS}/list`, { scope }), retried()));
      return listOf(answer['items']).map((item) => readNamedItem(item, item['name'], scope));
    },
    // Changes of presets go out with signed(), so unlike the list request they do not ask the HTTP
    // service to retry.
    async addToolOrComponentNamedItem({ scope, name, key, content }) {
      const answer = await post(`${PRESETS}/save`, { scope }, { name, key, content }, signed());
      return readNamedItem(asRecord(answer['item']), answer['name'], scope);
    },
    async updateToolOrComponentNamedItemContent({ scope, id, name, newName, key, content }) {
      // newName counts only if name is null or undefined; an empty name is sent as it is.
      const body = { name: name ?? newName, key, content };
      const answer = await post(`${PRESETS}/save/{id}`, { scope, id }, body, signed());
      return readNamedItem(asRecord(answer['item']), answer['name'], scope);
    },
    async renameToolOrComponentNamedItem({ scope, id, newName }) {
      const answer = await post(`${PRESETS}/rename/{id}`, { scope, id }, { name: newName }, signed());
      // Here the fields of the record are read from the answer itself, and only the id is taken
      // from the item inside it.
      return readNamedItem({ ...answer, id: asRecord(answer['item'])['id'] }, answer['name'], scope);
    },
    deleteToolOrComponentNamedItemById: ({ contentScopeId, id }) =>
      http.makeDeleteRequest(resolve(`${PRESETS}/delete/{id}`, { scope: contentScopeId, id }), signed()),
    // Loads the whole list of the scope and searches it, so each call costs a full list request.
    // An unknown id gives null.
    async loadToolOrComponentNamedItemById(id, scope) {
      const items = await service.getToolOrComponentNamedItemsList(scope);
      const item = items.find((found) => found.id === id);
      return item ? { scope, name: item.name, key: item.key, content: item.content } : null;
    },

    serializeGeometryPackage,
    deserializeObjectPackage,
    // Packing and unpacking must use the same wire options, which are also the ones that
    // loadingOptionsOf picks for the type.
    packProjectMetadata: (metadata) => packMetadata(metadata, PROJECT_ON_WIRE),
    packObjectsPackageMetadata: (metadata) => packMetadata(metadata, OBJECTS_PACKAGE_ON_WIRE),
    unpackProjectMetadata: (wire) => unpackMetadata(wire, PROJECT_ON_WIRE),
    unpackObjectsPackageMetadata: (wire) => unpackMetadata(wire, OBJECTS_PACKAGE_ON_WIRE),
  };
  return service;
}

// The names stand in the order of the factory's parameters; changing one order means changing the
// other.
Services.addFactory('cloudStorageService', [
  'HttpService',
  'referencesManager',
  'authClient',
  createCloudStorageService,
]);
