import 'fake-indexeddb/auto';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type FileContent, toBlob } from '../../kernel/base/fileBytes';
import { ReferenceImage } from '../../kernel/scene/referenceImages';
import { ContentHarness } from '../../tests/contentHarness';
import { makeRandom } from '../../tests/kernel/random';
import { createIndexedDbStorage } from '../core/database/IndexedDbStorage';
import { createHttpService } from '../core/network/HttpService';
import { type ServiceMap, Services } from '../core/services';
import './cloudStorageService';
import './indexedDBStorageService';
import './unsavedSceneStorage';
import { browserRecords } from './browserRecords';
import { createCloudStorageService } from './cloudStorageService';
import type { DefaultStorageService } from './defaultStorageService';
import { SceneUpdateInformation } from './sceneUpdateInformation';
import { createStorageFront } from './storageFront';
import type { DataItemToken, ObjectRecord, PackedObject, ProgressOperation } from './storedContent';

const live = vi.hoisted(() => ({ windows: new Set(['first']), current: 'first' }));
/** What the window that saves shows of its objects. */
const scene = vi.hoisted(() => ({ shown: new Map<string, { geometry: string }>() }));
vi.mock('./sceneObjectFiles', () => ({
  findShownGeometry: async (_project: unknown, uuid: string) =>
    scene.shown.has(uuid) ? new Blob([JSON.stringify(scene.shown.get(uuid))]) : undefined,
}));
vi.mock('../core/browser/liveWindows', () => ({
  get windowId() {
    return live.current;
  },
  findLiveWindows: async () => new Set(live.windows),
}));

const PICTURE = 'data:image/png;base64,iVBORw==';

const harness = new ContentHarness();
const notices: string[] = [];
const progress = new Proxy({} as ProgressOperation, { get: () => () => {} });

const add = (name: string, service: unknown) => Services.addConstant(name as 'console', service as Console);

beforeAll(async () => {
  await harness.start();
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
    tryResolveTemplateString: (key: string, { name, names }: Record<string, string> = {}) => {
      if (key.endsWith('copyName')) return `${name} (copy)`;
      return names === undefined ? key : `${key.split('/').at(-1)}: ${names}`;
    },
  });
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

let front: DefaultStorageService;
let box: DataItemToken;

/** A new run of the editor; without `killed` the earlier window stays open beside it. */
function openWindow(name: string, killed = false): DefaultStorageService {
  if (killed) live.windows.clear();
  live.windows.add(name);
  live.current = name;
  return createStorageFront();
}

const record = (name: string, x = 0) => ({
  uuid: name,
  name,
  geometryTimestamp: 1,
  matrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, 0, 0, 1],
});

function edit(storage: DefaultStorageService, name: string, geometry?: string, x?: number) {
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
async function see(token = box) {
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

async function recover(storage: DefaultStorageService) {
  const found = await storage.checkForUnsavedTransactions();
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
  harness.requests.length = 0;
});
afterEach(async () => {
  await browserRecords.clear('contentChangeTransactions');
  await browserRecords.clear('contentChangeReadyUploads');
});

test('a save sends files and then the metadata; a change without files sends no commit', async () => {
  await edit(front, 'cube', 'first');
  expect(front.getStorageActivityLevel().unsavedChangesCount).toBe(1);
  const saving = front.initiateManualSaving();
  expect(await front.saveAllChanges()).toBe(true);
  expect(await saving).toBe(true);
  const paths = harness.requests.map(({ path }) => path.replace(/transactions\/[^/]+/, 'transactions/T'));
  expect(paths).toEqual([
    `/content/personal/update/project/${box.id}`,
    '/content/transactions/T/upload/objectGeometry/cube',
    '/content/transactions/T/update-metadata',
    '/content/transactions/T/commit',
  ]);
  expect(front.getStorageActivityLevel().unsavedChangesCount).toBe(0);

  harness.requests.length = 0;
  await edit(front, 'cube', undefined, 5);
  expect(await front.initiateManualSaving()).toBe(true);
  expect(harness.requests.some(({ path }) => /upload|commit/.test(path))).toBe(false);
  expect(await see()).toEqual(['cube:first:5']);
});

test('many small files go and come together, and once more when an answer is lost', async () => {
  const names = Array.from({ length: 300 }, (_, at) => `cube ${at}`);
  await Promise.all(names.map((name) => edit(front, name, `shape of ${name}`)));
  const countSent = () => harness.requests.filter(({ path }) => /upload/.test(path)).length;
  harness.loseAnswer = ({ path }) => /upload/.test(path) && countSent() === 1;
  expect(await front.initiateManualSaving()).toBe(true);
  expect(countSent()).toBe(3);
  const asked = [...names, 'a missing one'].map((objectId) => ({ objectId, versionId: null }));
  const found = await createStorageFront().loadSmallSceneSnapshots(box, asked);
  expect([...found]).toEqual(names.map((name) => [name, { geometry: `shape of ${name}` }]));
});

test('what is edited while a save runs is stored by the next', async () => {
  await edit(front, 'cube', 'first');
  const saving = front.initiateManualSaving();
  await edit(front, 'cube', 'second');
  expect(await Promise.all([saving, front.initiateManualSaving()])).toEqual([true, true]);
  expect(await see()).toEqual(['cube:second:0']);
  expect(front.hasActiveContentEditingTransaction()).toBe(false);
});

test('a save waits for the changes made before it, not for a user who never pauses', async () => {
  await edit(front, 'cube', 'first');
  const end = front.announceSceneUpdate(box);
  const saving = front.initiateManualSaving();
  front.announceSceneUpdate(box);
  setTimeout(end, 50);
  expect(await saving).toBe(true);
  expect(await see()).toEqual(['cube:first:0']);
});

test('two windows keep each other’s objects', async () => {
  const second = openWindow('second');
  await second.loadProjectMetadataByToken(box, true);
  await edit(front, 'cube', 'a');
  await edit(second, 'ball', 'b');
  expect([await front.initiateManualSaving(), await second.initiateManualSaving()]).toEqual([true, true]);
  await edit(front, 'cube', undefined, 7);
  expect(await front.initiateManualSaving()).toBe(true);
  expect((await see()).sort()).toEqual(['ball:b:0', 'cube:a:7']);
});

test('a save of nothing but the picture does not make a window forget what another has stored', async () => {
  const second = openWindow('second');
  await second.loadProjectMetadataByToken(box, true);
  await edit(second, 'ball', 'b');
  await second.initiateManualSaving();
  await front.scheduleSceneUpdate(new SceneUpdateInformation(box, { componentId: 'imageUrl' }, PICTURE));
  await front.initiateManualSaving();
  await edit(front, 'cube', 'a');
  await front.initiateManualSaving();
  expect((await see()).sort()).toEqual(['ball:b:0', 'cube:a:0']);
});

test('an object that one window deletes and another moves comes back with its geometry', async () => {
  await edit(front, 'cube', 'a');
  await front.initiateManualSaving();
  const second = openWindow('second');
  await second.loadProjectMetadataByToken(box, true);
  await second.scheduleSceneUpdate(new SceneUpdateInformation(box, { objectId: 'cube', isRemoval: true }));
  await second.initiateManualSaving();
  await edit(front, 'cube', undefined, 7);
  await front.initiateManualSaving();
  expect(await see()).toEqual(['cube:a:7']);
});

/** An object as a window shows it; every version of its geometry differs. */
interface Shown {
  uuid: string;
  name: string;
  x: number;
  version: number;
}

const geometryOf = ({ version }: Shown) => `v${version}`;

/** A window with a project open, whose changes are made and taken back as by a user. */
class ProjectWindow {
  readonly storage: DefaultStorageService;
  readonly shown = new Map<string, Shown>();
  readonly #steps: [uuid: string, before: Shown | undefined][] = [];

  constructor(name: string) {
    this.storage = openWindow(name);
  }

  async open(): Promise<this> {
    const project = await this.storage.loadProjectMetadataByToken(box, true);
    for (const { uuid, name, matrix, geometryTimestamp } of Object.values(project?.objects ?? {})) {
      this.shown.set(uuid, { uuid, name, x: matrix[12] ?? 0, version: Number(geometryTimestamp) });
    }
    return this;
  }

  async change(uuid: string, changes: Partial<Shown> | null): Promise<void> {
    const before = this.shown.get(uuid);
    this.#steps.push([uuid, before]);
    await this.#show(
      uuid,
      changes === null ? undefined : { uuid, name: uuid, x: 0, version: 0, ...before, ...changes },
    );
  }

  async undo(): Promise<void> {
    const step = this.#steps.pop();
    if (step) await this.#show(...step);
  }

  async #show(uuid: string, now: Shown | undefined): Promise<void> {
    const before = this.shown.get(uuid);
    if (now) this.shown.set(uuid, now);
    else this.shown.delete(uuid);
    this.#activate();
    const path = {
      objectId: uuid,
      ...(!now && { isRemoval: true as const }),
      ...(!before && { isAdding: true as const }),
    };
    const packed = now && now.version !== before?.version ? ({ geometry: geometryOf(now) } as PackedObject) : undefined;
    const values = now && { ...record(uuid, now.x), name: now.name, geometryTimestamp: now.version };
    await this.storage.scheduleSceneUpdate(new SceneUpdateInformation(box, path, values, packed));
  }

  #activate(): void {
    scene.shown = new Map([...this.shown].map(([id, object]) => [id, { geometry: geometryOf(object) }]));
  }

  async save(): Promise<void> {
    this.#activate();
    expect(await this.storage.initiateManualSaving()).toBe(true);
  }
}

const describe = ({ name, x, version }: Shown) => `${name} at ${x}, v${version}`;

async function readStored(): Promise<Shown[]> {
  const { shown } = await new ProjectWindow('reader').open();
  return [...shown.values()];
}

/** Two windows that show the same objects. */
async function openTwoWindows(...objects: string[]): Promise<[ProjectWindow, ProjectWindow]> {
  const first = new ProjectWindow('first');
  await first.open();
  for (const uuid of objects) await first.change(uuid, { version: 1 });
  await first.save();
  return [first, await new ProjectWindow('second').open()];
}

type Edits = Partial<Shown> | null;

test.each<[string, Edits, Edits, stored: string[], notices: string[]]>([
  ['a move and a new name', { x: 7 }, { name: 'Box' }, ['Box at 7, v1'], []],
  ['a new shape and a move', { version: 2 }, { x: 7 }, ['cube at 7, v2'], []],
  ['two shapes', { version: 2 }, { version: 3, x: 7 }, ['cube at 0, v2', 'cube (copy) at 7, v3'], ['bothKept: cube']],
  ['two places', { x: 5, version: 2 }, { x: 7 }, ['cube at 5, v2', 'cube (copy) at 7, v1'], ['bothKept: cube']],
  ['a deletion and a move', null, { x: 7 }, ['cube at 7, v1'], ['restored: cube']],
  ['a move and a deletion', { x: 7 }, null, ['cube at 7, v1'], ['notDeleted: cube']],
  ['two deletions', null, null, [], []],
])('what two windows do to one object is kept: %s', async (_, edits, others, stored, heard) => {
  const [first, second] = await openTwoWindows('cube');
  await first.change('cube', edits);
  await second.change('cube', others);
  await first.save();
  await second.save();
  expect((await readStored()).map(describe)).toEqual(stored);
  expect(notices).toEqual(heard);
  // The window that saved last goes on with what it shows, which is the copy where there is one.
  if (!others) return;
  await second.change('cube', { name: 'Last' });
  await second.save();
  expect((await readStored()).map(describe)).toEqual([
    ...stored.slice(0, -1),
    stored.at(-1)?.replace(/^.* at/, 'Last at'),
  ]);
  expect(notices).toEqual(heard);
});

async function storeRecord({ storage }: ProjectWindow, values: ObjectRecord): Promise<void> {
  await storage.scheduleSceneUpdate(new SceneUpdateInformation(box, { objectId: values.uuid }, values));
  expect(await storage.initiateManualSaving()).toBe(true);
}

test('a sketch that one window makes transparent and another moves stays transparent', async () => {
  const [first, second] = await openTwoWindows('sketch');
  await storeRecord(first, { ...record('sketch'), opacity: 0.3 });
  await storeRecord(second, { ...record('sketch', 7), opacity: 1 });
  const project = await createStorageFront().loadProjectMetadataByToken(box);
  expect(Object.values(project?.objects ?? {})).toMatchObject([{ opacity: 0.3, matrix: record('sketch', 7).matrix }]);
});

test('a group that one window moves while another takes it apart stays whole where it was moved', async () => {
  const [first] = await openTwoWindows('group');
  await storeRecord(first, { ...record('group'), partsCount: 2 });
  const second = await new ProjectWindow('second').open();
  await storeRecord(first, { ...record('group'), partsCount: 1, geometryTimestamp: 2 });
  await storeRecord(second, { ...record('group', 7), partsCount: 2 });
  expect((await readStored()).map(describe)).toEqual(['group at 0, v2', 'group (copy) at 7, v1']);
  expect(notices).toEqual(['bothKept: group']);
});

const listPictures = (...ids: string[]) => ({
  customTextures: Object.fromEntries(ids.map((id, customIndex) => [id, { id, customIndex }])),
});

test.each(['removes', 'uses'])(
  'a picture that one window removes and another uses stays: who %s it is last',
  async (last) => {
    const [first] = await openTwoWindows('cube');
    first.storage.updateSceneMaterialSettings(box, listPictures('wood', 'stone', 'brick'));
    await first.save();
    const second = await new ProjectWindow('second').open();
    const steps = {
      async removes() {
        first.storage.updateSceneMaterialSettings(box, listPictures('stone', 'brick'));
        await first.save();
      },
      uses: () => storeRecord(second, { ...record('cube'), geometryTimestamp: 2, userMediaIds: { 0: 'wood' } }),
    };
    await steps[last === 'uses' ? 'removes' : 'uses']();
    expect(notices).toEqual([]);
    await steps[last as keyof typeof steps]();
    expect(notices).toEqual(['pictureKept: cube']);
    const readPictures = async () =>
      Object.keys((await createStorageFront().loadProjectMetadataByToken(box))?.materialSettings?.customTextures ?? {});
    expect(await readPictures()).toEqual(['stone', 'brick', 'wood']);
    // Those behind a removed picture have moved up meanwhile, which is nobody's change of them.
    second.storage.updateSceneMaterialSettings(box, listPictures('wood', 'brick'));
    await second.save();
    expect([await readPictures(), notices.length]).toEqual([['brick', 'wood'], 1]);
  },
);

test('pictures that two windows add under one name are both kept, each on its own objects', async () => {
  const windows = await openTwoWindows('cube', 'ball');
  const lay = async ({ storage }: ProjectWindow, uuid: string, bytes: string) => {
    storage.updateSceneMaterialSettings(box, listPictures('wood'));
    storage.saveProjectTexture(box, 'wood', 'wood', {}, `data:image/png;base64,${bytes}`);
    await storage.scheduleSceneUpdate(
      new SceneUpdateInformation(box, { objectId: uuid }, { ...record(uuid), userMediaIds: { 0: 'wood' } }),
    );
  };
  await lay(windows[0], 'cube', 'AAE=');
  await lay(windows[1], 'ball', 'AAEC');
  for (const window of windows) await window.save();
  expect(notices).toEqual(['bothKept: wood']);
  await lay(windows[1], 'cube', 'AAECAw==');
  await windows[1].save();
  const reader = createStorageFront();
  const project = await reader.loadProjectMetadataByToken(box);
  const names = Object.values(project?.objects ?? {}).map(({ userMediaIds }) => userMediaIds?.[0]);
  expect([names, Object.keys(project?.materialSettings?.customTextures ?? {}), notices.length]).toEqual([
    ['wood (copy)', 'wood (copy)'],
    ['wood', 'wood (copy)'],
    1,
  ]);
  const pictures = await Promise.all(['wood', 'wood (copy)'].map((id) => reader.loadProjectTexture(box, id)));
  expect(pictures.map((picture) => picture?.size)).toEqual([2, 4]);
});

test('two windows keep each other’s settings, and who is later hears of what both have set', async () => {
  const textures = (...ids: string[]) => ({ customTextures: Object.fromEntries(ids.map((id) => [id, { id }])) });
  const [first, second] = await openTwoWindows();
  const set = ({ storage }: ProjectWindow, size: number, step: number, ...ids: string[]) => {
    storage.updateSceneGridSettings(box, { size, step });
    storage.updateSceneMaterialSettings(box, textures(...ids));
  };
  set(first, 700, 50);
  await first.save();
  await second.open();
  set(first, 300, 50, 'wood');
  set(second, 700, 10, 'stone');
  await first.save();
  await second.save();
  const readSettings = async () => {
    const project = await createStorageFront().loadProjectMetadataByToken(box);
    return [project?.gridSettings, Object.keys(project?.materialSettings?.customTextures ?? {})];
  };
  expect(await readSettings()).toEqual([{ size: 300, step: 10 }, ['wood', 'stone']]);
  expect(notices).toEqual([]);
  set(second, 500, 10, 'stone');
  await second.save();
  expect(await readSettings()).toEqual([{ size: 300, step: 10 }, ['wood', 'stone']]);
  expect(notices).toEqual([expect.stringContaining('settingsKept')]);
  set(second, 400, 10, 'stone');
  await second.save();
  expect(await readSettings()).toEqual([{ size: 400, step: 10 }, ['wood', 'stone']]);
});

test('pictures that come and go between saves are stored so, though the catalogue hands over its live records', async () => {
  const customTextures: Record<string, { id: string }> = {};
  const save = async () => {
    front.updateSceneMaterialSettings(box, { customTextures });
    expect(await front.initiateManualSaving()).toBe(true);
    const project = await createStorageFront().loadProjectMetadataByToken(box);
    return Object.keys(project?.materialSettings?.customTextures ?? {});
  };
  customTextures['wood'] = { id: 'wood' };
  expect(await save()).toEqual(['wood']);
  customTextures['stone'] = { id: 'stone' };
  expect(await save()).toEqual(['wood', 'stone']);
  delete customTextures['wood'];
  expect(await save()).toEqual(['stone']);
});

test.each([1, 2, 3])('200 random edits of two windows are stored, or their user hears of it: seed %i', async (seed) => {
  const random = makeRandom(seed);
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  const windows = await openTwoWindows('cube', 'ball', 'cone', 'ring');
  const opened = new Map(windows[0].shown);
  let latest = 1;
  for (let step = 0; step < 200; step++) {
    const window = pick(windows);
    const fresh = ++latest;
    const uuid = pick([...window.shown.keys(), `new ${fresh}`]);
    const edits = [{ x: fresh }, { name: `name ${fresh}` }, { version: fresh }, { x: fresh, version: fresh }];
    const action = random();
    if (action < 0.1) await window.save();
    else if (action < 0.25) await window.undo();
    else if (action < 0.35 && window.shown.has(uuid)) await window.change(uuid, null);
    else await window.change(uuid, window.shown.has(uuid) ? pick(edits) : { x: fresh, version: fresh });
  }
  for (const window of windows) await window.save();
  const stored = await readStored();
  const holds = (part: keyof Shown, value: unknown) =>
    stored.some((object) => object[part] === value || object[part] === `${value} (copy)`);
  for (const { shown } of windows) {
    for (const object of shown.values()) {
      const before = opened.get(object.uuid);
      const lost = (['name', 'x', 'version'] as const).filter(
        (part) => object[part] !== before?.[part] && !holds(part, object[part]),
      );
      expect([object, lost]).toEqual([object, []]);
    }
  }
  for (const uuid of opened.keys()) {
    const isStored = stored.some((object) => object.uuid === uuid);
    const isDeleted = windows.some(({ shown }) => !shown.has(uuid));
    expect(isStored && isDeleted && notices.length === 0).toBe(false);
  }
  expect(await see()).toEqual(stored.map(({ uuid, x, version }) => `${uuid}:v${version}:${x}`));
});

test('two windows that were killed together both get their work back', async () => {
  const second = openWindow('second');
  await second.loadProjectMetadataByToken(box, true);
  await edit(second, 'ball', 'b');
  live.current = 'first';
  await edit(front, 'cube', 'a');
  await recover(openWindow('next', true));
  expect((await see()).sort()).toEqual(['ball:b:0', 'cube:a:0']);
});

/** Each of the objects ends up in a transaction of its own, as when auto-save fails again and again. */
async function editWhileSavesFail(...names: string[]): Promise<void> {
  harness.failWith = () => 400;
  for (const name of names) {
    await edit(front, name, 'mine');
    await front.initiateManualSaving();
  }
  harness.failWith = () => undefined;
  notices.length = 0;
}

test.each(['cube', 'ball'])('work is replayed in its order over two starts when "%s" fails', async (failing) => {
  await editWhileSavesFail('cube', 'ball', 'cone');
  harness.failWith = ({ path }) => (path.endsWith(`/${failing}`) ? 400 : undefined);
  await recover(openWindow('next', true));
  harness.failWith = () => undefined;
  expect(await see()).toEqual(failing === 'cube' ? [] : ['cube:mine:0']);
  await recover(openWindow('later', true));
  expect(await see()).toEqual(['cube:mine:0', 'ball:mine:0', 'cone:mine:0']);
  expect(notices).toEqual([]);
});

const isUpload = ({ path }: { path: string }) => path.includes('/upload/');

test.each([
  ['the start', ({ path }: { path: string }) => path.includes('/update/project/')],
  ['an upload', isUpload],
  ['the metadata', ({ path }: { path: string }) => path.endsWith('update-metadata')],
  ['the commit', ({ path }: { path: string }) => path.endsWith('commit')],
])('a run killed after %s lost its answer: the next start stores the edit once', async (_, lost) => {
  await edit(front, 'cube', 'first');
  let isKilled = false;
  harness.loseAnswer = (request) => {
    isKilled ||= lost(request);
    return lost(request);
  };
  // Nothing else of the killed run reaches the service.
  harness.failWith = () => (isKilled ? 400 : undefined);
  expect(await front.initiateManualSaving()).toBe(false);
  harness.loseAnswer = () => false;
  harness.failWith = () => undefined;
  await harness.restart();
  const next = openWindow('next', true);
  expect((await recover(next)).count).toBe(1);
  expect(await see()).toEqual(['cube:first:0']);
  expect((await next.loadScenesList()).filter(({ name }) => name.startsWith('RECOVERED')).length).toBe(0);
  expect((await next.checkForUnsavedTransactions()).hasUnsavedTransactions).toBe(false);
});

test('a start leaves living windows alone and keeps what could not be sent', async () => {
  await edit(front, 'cube', 'first');
  const second = openWindow('second');
  expect((await second.checkForUnsavedTransactions()).hasUnsavedTransactions).toBe(false);

  const third = openWindow('third', true);
  harness.failWith = (request) => (isUpload(request) ? 400 : undefined);
  const { count, failure } = await recover(third);
  expect([count, failure]).toEqual([1, expect.any(Error)]);
  harness.failWith = () => undefined;
  await recover(openWindow('fourth', true));
  expect(await see()).toEqual(['cube:first:0']);
});

test('what the user discards at the start never comes back', async () => {
  await edit(front, 'cube', 'first');
  const next = openWindow('next', true);
  expect((await next.checkForUnsavedTransactions()).hasUnsavedTransactions).toBe(true);
  await next.clearUnsavedTransactionsBuffer();
  expect((await openWindow('later', true).checkForUnsavedTransactions()).hasUnsavedTransactions).toBe(false);
  expect(await see()).toEqual([]);
});

test('a picture taken after the last save is sent at the next start without a question', async () => {
  await edit(front, 'cube', 'first');
  await front.initiateManualSaving();
  await front.scheduleSceneUpdate(new SceneUpdateInformation(box, { componentId: 'imageUrl' }, PICTURE));
  const next = openWindow('next', true);
  expect((await next.checkForUnsavedTransactions()).hasUnsavedTransactions).toBe(false);
  await next.clearUnsavedTransactionsBuffer();
  await vi.waitFor(async () => expect(await browserRecords.count('contentChangeTransactions')).toBe(0));
  expect(harness.requests.at(-1)?.path).toMatch(/commit$/);
  expect(await see()).toEqual(['cube:first:0']);
});

test('a creation that failed before its files were ready leaves no half project', async () => {
  const half = { name: 'Half', objects: { cube: record('cube') } };
  await expect(front.saveNewProjectFromSnapshot(front.createUnsavedSceneToken(), half)).rejects.toThrow();
  const next = openWindow('next', true);
  expect((await next.checkForUnsavedTransactions()).hasUnsavedTransactions).toBe(false);
  expect((await next.loadScenesList()).map(({ name }) => name)).not.toContain('Half');
});

test('work on a project that somebody else saved meanwhile becomes a project of its own', async () => {
  await edit(front, 'cube', 'old');
  await front.initiateManualSaving();
  await editWhileSavesFail('ball', 'ring');
  const other = openWindow('other', true);
  await other.loadProjectMetadataByToken(box, true);
  await edit(other, 'cone', 'theirs');
  await other.initiateManualSaving();
  await recover(other);
  const copy = (await other.loadScenesList()).find(({ name }) => name === 'RECOVERED-Box');
  expect((await see(copy?.token)).sort()).toEqual(['ball:mine:0', 'cube:old:0', 'ring:mine:0']);
  expect((await see()).sort()).toEqual(['cone:theirs:0', 'cube:old:0']);
  expect(notices).toEqual(['messages/storage/recoveredAsOwnProject']);
});

test('who edits a project that was deleted in another window is told so until it has a new name', async () => {
  await edit(front, 'cube', 'mine');
  await openWindow('other').recycleMultipleProjectsByTokens([box]);
  expect(await front.initiateManualSaving()).toBe(false);
  expect(notices).toEqual(['messages/storage/deletedElsewhere']);
  await front.saveNewProjectFromSnapshot(box, { name: 'Rescued', objects: {} });
  expect(await front.initiateManualSaving()).toBe(true);
});

test('a full disk at the service keeps the edits unsaved until there is space', async () => {
  await edit(front, 'cube', 'first');
  harness.isDiskFull = true;
  expect(await front.initiateManualSaving()).toBe(false);
  expect(notices).toEqual(['messages/storage/notSaved']);
  expect(front.getStorageActivityLevel().unsavedChangesCount).toBe(1);
  harness.isDiskFull = false;
  expect(await see()).toEqual([]);
  expect(await front.initiateManualSaving()).toBe(true);
  expect(await see()).toEqual(['cube:first:0']);
});

test('a browser database that refuses to write warns once, and saving still sends the edits', async () => {
  const put = vi.spyOn(browserRecords, 'putWithReference').mockRejectedValue(new Error('full'));
  await edit(front, 'cube', 'first');
  await edit(front, 'ball', 'second');
  expect(notices).toEqual(['messages/storage/bufferIsFull']);
  expect(await front.initiateManualSaving()).toBe(true);
  put.mockRestore();
  expect(await see()).toEqual(['cube:first:0', 'ball:second:0']);
});

test('projects move between the storages with every file', async () => {
  await edit(front, 'cube', 'first');
  front.saveProjectTexture(box, 'wood', 'Wood', {}, 'data:image/png;base64,AAEC');
  const local = await front.copyProjectToStorage(box, 'local');
  const back = await front.ensureProjectIsSavedAtCloud(local.token);
  if (!back) throw new Error('The copy is missing.');
  expect(await see(back.sceneToken)).toEqual(['cube:first:0']);
  const texture = await createStorageFront().loadProjectTexture(back.sceneToken, 'wood');
  expect([texture?.type, texture?.size]).toEqual(['image/png', 3]);
});

test('a scene that becomes a project takes its reference images along', async () => {
  const plan = { id: 'plan', src: 'data:image/png;base64,AAEC' };
  const images = { children: [Object.assign(Object.create(ReferenceImage.prototype), { _data: plan })] };
  add('mainService', { getReferenceImages: () => ({ images }) });
  const gridSettings = { referenceImages: { plan: { id: 'plan' } } };
  const metadata = { name: 'House', objects: {}, gridSettings };
  const { token } = await front.saveNewProjectFromSnapshot(front.createUnsavedSceneToken(), metadata);
  expect((await createStorageFront().loadProjectReferenceImage(token, 'plan'))?.size).toBe(3);
});

test('presets of one millisecond stay two, and an empty new name keeps the old one', async () => {
  for (const storage of ['cloud', 'local'] as const) {
    const presets = front.getNamedDataItemsCollectionForToolOrComponent(`tools/${storage}`, 'macro');
    const [one, other] = await Promise.all([
      presets.addNewItem({ r: 1 }, 'One', storage),
      presets.addNewItem({ r: 2 }, 'Other', storage),
    ]);
    await presets.updateItemByToken(one.token, { r: 3 }, ' ');
    await presets.renameItemByToken(other.token, 'Second');
    const loaded = await presets.loadItems();
    expect(loaded.map(({ name, content }) => [name, content])).toEqual([
      ['One', { r: 3 }],
      ['Second', { r: 2 }],
    ]);
  }
});
