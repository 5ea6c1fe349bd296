import 'fake-indexeddb/auto';
import { afterAll, afterEach, beforeAll, beforeEach, vi } from 'vitest';
import { type FileContent, toBlob } from '../kernel/base/fileBytes';
import { createIndexedDbStorage } from '../scripts/core/database/IndexedDbStorage';
import { createHttpService } from '../scripts/core/network/HttpService';
import { type ServiceMap, Services } from '../scripts/core/services';
import { ContentHarness } from './contentHarness';
import '../scripts/storage/cloud/cloudStorageService';
import '../scripts/storage/browser/indexedDBStorageService';
import '../scripts/storage/browser/unsavedSceneStorage';
import { browserRecords } from '../scripts/storage/browser/browserRecords';
import { SceneUpdateInformation } from '../scripts/storage/changes/sceneUpdateInformation';
import { createCloudStorageService } from '../scripts/storage/cloud/cloudStorageService';
import type { DefaultStorageService } from '../scripts/storage/defaultStorageService';
import { createStorageFront } from '../scripts/storage/storageFront';
import type { DataItemToken, PackedObject, ProgressOperation } from '../scripts/storage/storedContent';

export const live = { windows: new Set(['first']), current: 'first' };
/** What the window that saves shows of its objects. */
export const scene: { shown: Map<string, { geometry: string }>; project?: DataItemToken } = { shown: new Map() };
// An object that `scene.shown` does not hold has no geometry here: the answer is undefined, not an
// empty file.
vi.mock('../scripts/storage/sceneObjectFiles', () => ({
  findShownGeometry: async (_project: unknown, uuid: string) =>
    scene.shown.has(uuid) ? new Blob([JSON.stringify(scene.shown.get(uuid))]) : undefined,
}));
// Vitest lifts this call above the imports, so the factory can run before `live` has its value.
// The getter and the function read it when they are asked, which also lets them follow
// `openWindow`.
vi.mock('../scripts/core/browser/liveWindows', () => ({
  get windowId() {
    return live.current;
  },
  findLiveWindows: async () => new Set(live.windows),
}));

export const PICTURE = 'data:image/png;base64,iVBORw==';

export const harness = new ContentHarness();
export const notices: string[] = [];
/**
 * Answers every property with a function that does nothing, so that the upload can report progress
 * through whichever method it likes.
 */
const progress = new Proxy({} as ProgressOperation, { get: () => () => {} });

export const add = (name: string, service: unknown) => Services.addConstant(name as 'console', service as Console);

beforeAll(async () => {
  await harness.start();
  // The harness must have started by now, since its address is read here.
  vi.stubGlobal('location', { href: harness.address, search: '', hash: '', protocol: 'http:' });
  vi.stubGlobal('reportAppError', () => {});
  vi.stubGlobal('reportAppWarning', () => {});
  vi.stubGlobal(
    'FileReader',
    class {
      result = '';
      onload = () => {};
      async readAsDataURL(file: Blob) {
        const bytes = Buffer.from(await file.arrayBuffer()).toString('base64');
        this.result = `data:${file.type};base64,${bytes}`;
        this.onload();
      }
    },
  );
  add('siteLoader', { peekForIndexedDbSupportAspect: () => false, oldSafariInitialDatabaseVersion: 2 ** 63 });
  add('IndexedDbStorage', createIndexedDbStorage({ tryGetUserId: () => 'ann' }));
  add('localizationService', {
    // With the name 'Box' a key ending in 'copyName' gives 'Box (copy)'. The key 'a/lost' with the
    // names 'Ball' gives 'lost: Ball', and without names the key itself comes back.
    tryResolveTemplateString: (key: string, { name, names }: Record<string, string> = {}) => {
      if (key.endsWith('copyName')) return `${name} (copy)`;
      return names === undefined ? key : `${key.split('/').at(-1)}: ${names}`;
    },
  });
  // `box` is set anew before each test, so it is read at the call and not here.
  add('sceneService', { getCurrentSceneToken: () => scene.project ?? box });
  add('usageMonitor', { getUsageId: () => '' });
  const notice = (text: string) => notices.push(text);
  add('notificationsManager', { error: notice, warning: notice });
  add('objectSerializer', {
    packObjectFile: async (packages: object) =>
      new Blob([JSON.stringify(packages)], { type: 'application/octet-stream' }),
    deserializeObjectPackage: async (file: FileContent | null) => file && JSON.parse(await toBlob(file).text()),
  });
  add('codeService', {
    resolveFunction: () => () => Services.unsavedSceneStorage.getDataStorageInterfaceAdapter(),
    processListInChunks: (items: unknown[], run: (item: unknown) => unknown) => Promise.all(items.map(run)),
  });
  const http = createHttpService(globalThis, { addAntiCacheTagToUrl: (url) => url });
  // '~api/items/{id}' with the id 'a b' becomes the harness address followed by 'items/a%20b'. A
  // value that is not given is written as 'undefined'.
  const fill = (template: string, values: Record<string, unknown> = {}) =>
    template
      .replace('~api/', harness.address)
      .replace(/\{(\w+)\}/g, (_, name: string) => encodeURIComponent(String(values[name])));
  const references = { resolvePrefixedUrl: fill, resolvePrefixedUrlWithParameters: fill };
  const auth = { tryGetAccessToken: () => 'ann', tryGetUserId: () => 'ann' };
  add(
    'cloudStorageService',
    createCloudStorageService(
      http,
      references as unknown as ServiceMap['referencesManager'],
      auth as unknown as ServiceMap['authClient'],
    ),
  );
});
afterAll(() => harness.remove());

export let front: DefaultStorageService;
/** The project that is open. */
export let box: DataItemToken;

/** A new run of the editor; without `killed` the earlier window stays open beside it. */
export function openWindow(name: string, killed = false): DefaultStorageService {
  // With 'first' open, 'second' makes the set first and second; if killed, second alone. The
  // window id changes for older storage fronts too, as they read the same `live`.
  if (killed) live.windows.clear();
  live.windows.add(name);
  live.current = name;
  return createStorageFront();
}

/**
 * The matrix is stored by columns, so `x` lands at index 12, where `see` reads it.
 */
export const record = (name: string, x = 0) => ({
  uuid: name,
  name,
  geometryTimestamp: 1,
  matrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, 0, 0, 1],
});

export function edit(storage: DefaultStorageService, name: string, geometry?: string, x?: number) {
  // Without a geometry only the record changes, such as its place. An empty text still counts as a
  // geometry.
  const packed = geometry === undefined ? undefined : ({ geometry } as PackedObject);
  return storage.scheduleSceneUpdate(
    new SceneUpdateInformation(box, { objectId: name, ...(packed && { isAdding: true }) }, record(name, x), packed),
  );
}

async function createProject(storage: DefaultStorageService, name: string) {
  const metadata = { name, objects: {} };
  return (await storage.saveNewProjectFromSnapshot(storage.createUnsavedSceneToken(), metadata)).token;
}

/** What somebody sees who opens the project now. */
export async function see(token = box) {
  // Reads through a new front and not through the one under test. An object 'ball' with the
  // geometry 'round' at x 5 is told as 'ball:round:5'; a project that is not found gives an empty
  // list.
  const storage = createStorageFront();
  const project = await storage.loadProjectMetadataByToken(token);
  const objects = Object.values(project?.objects ?? {});
  return Promise.all(
    objects.map(async ({ uuid, matrix, geometryTimestamp, overrideGeometryVersions }) => {
      const version = overrideGeometryVersions ? null : geometryTimestamp;
      const geometry = (await storage.loadObjectsSceneSnapshot(token, uuid, version)) as { geometry?: string } | null;
      return `${uuid}:${geometry?.geometry}:${matrix[12]}`;
    }),
  );
}

export async function recover(storage: DefaultStorageService) {
  const found = await storage.checkForUnsavedTransactions();
  // A failed upload becomes a value, so that the buffer is cleared in that case as well. After a
  // success `failure` holds whatever the upload resolved to.
  const upload = storage.uploadBufferedTransactions(found, progress).catch((error: unknown) => error);
  const failure = await upload;
  await storage.clearUnsavedTransactionsBuffer();
  return { count: found.unsavedTransactionsCount, failure };
}

beforeEach(async () => {
  notices.length = 0;
  harness.failWith = () => undefined;
  harness.loseAnswer = () => false;
  harness.isDiskFull = false;
  live.windows.clear();
  front = openWindow('first');
  box = await createProject(front, 'Box');
  // Comes last, so that a test does not count the requests that saved its project.
  harness.requests.length = 0;
});
// What one test leaves in these two stores would be found as unsaved work by the next.
afterEach(async () => {
  await browserRecords.clear('contentChangeTransactions');
  await browserRecords.clear('contentChangeReadyUploads');
});
