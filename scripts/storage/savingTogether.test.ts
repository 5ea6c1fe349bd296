import { expect, test } from 'vitest';
import { makeRandom } from '../../tests/kernel/random';
import { box, edit, front, notices, openWindow, PICTURE, record, scene, see } from '../../tests/savingRun';
import { SceneUpdateInformation } from './changes/sceneUpdateInformation';
import type { DefaultStorageService } from './defaultStorageService';
import { createStorageFront } from './storageFront';
import type { ObjectRecord, PackedObject } from './storedContent';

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

test('both versions of an object that two windows have changed keep its drawing sheet', async () => {
  const [first, second] = await openTwoWindows('cube');
  await storeRecord(first, { ...record('cube'), geometryTimestamp: 2 });
  for (const geometryTimestamp of [3, 4]) await storeRecord(second, { ...record('cube'), geometryTimestamp });
  const project = await createStorageFront().loadProjectMetadataByToken(box);
  const drawn = Object.values(project?.objects ?? {}).map(({ uuid, drawingId = uuid }) => drawingId);
  expect(drawn).toEqual(['cube', 'cube']);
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

test('a project that two windows rename has the name that is stored last, also once another edit follows', async () => {
  const [first, second] = await openTwoWindows();
  await first.storage.renameSceneByToken(box, 'Crate');
  await first.save();
  await second.storage.renameSceneByToken(box, 'Chest');
  await second.save();
  first.storage.updateSceneGridSettings(box, { size: 300 });
  await first.save();
  const readName = async () => (await createStorageFront().loadProjectMetadataByToken(box))?.name;
  expect(await readName()).toBe('Chest');
  await first.storage.renameSceneByToken(box, 'Crate');
  await first.save();
  expect(await readName()).toBe('Crate');
  expect(notices).toEqual([]);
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
