import { expect, onTestFinished, test, vi } from 'vitest';
import {
  box,
  edit,
  front,
  harness,
  live,
  notices,
  openWindow,
  PICTURE,
  record,
  recover,
  see,
} from '../../tests/savingRun';
import { browserRecords } from './browser/browserRecords';
import { SceneUpdateInformation } from './changes/sceneUpdateInformation';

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

test('work is replayed in its order when the clock is set back meanwhile', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  harness.failWith = () => 400;
  for (const x of [1, 2, 3]) {
    await edit(front, 'cube', 'mine', x);
    await front.initiateManualSaving();
    vi.setSystemTime(Date.now() - 3_600_000);
  }
  harness.failWith = () => undefined;
  await recover(openWindow('next', true));
  expect(await see()).toEqual(['cube:mine:3']);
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
  await expect.poll(() => browserRecords.count('contentChangeTransactions')).toBe(0);
  expect(harness.requests.at(-1)?.path).toMatch(/commit$/);
  expect(await see()).toEqual(['cube:first:0']);
});

test('an object that was to be stored beside the version of another window comes back whole after a kill', async () => {
  for (const name of ['ball', 'cube']) await edit(front, name, name);
  await front.initiateManualSaving();
  const second = openWindow('second');
  await second.loadProjectMetadataByToken(box, true);
  await edit(second, 'cube', undefined, 5);
  await second.initiateManualSaving();
  await edit(front, 'ball', undefined, 3);
  const saving = front.initiateManualSaving();
  await edit(front, 'cube', undefined, 7);
  await saving;
  await recover(openWindow('next', true));
  const seen = await see();
  expect(seen.map((object) => object.replace(/^[^:]{36}/, 'copy'))).toEqual([
    'ball:ball:3',
    'cube:cube:5',
    'copy:cube:7',
  ]);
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

test('an object that only the killed window still showed goes whole into the project of its own', async () => {
  const known = new Set((await front.loadScenesList()).map(({ token }) => `${token}`));
  await edit(front, 'cube', 'mine');
  await front.initiateManualSaving();
  const second = openWindow('second');
  await second.loadProjectMetadataByToken(box, true);
  await second.scheduleSceneUpdate(new SceneUpdateInformation(box, { objectId: 'cube', isRemoval: true }));
  await second.initiateManualSaving();
  await edit(front, 'ring', 'mine');
  await front.initiateManualSaving();
  await editWhileSavesFail('ball');
  await edit(front, 'cube', undefined, 7);
  await edit(second, 'cone', 'theirs');
  await second.initiateManualSaving();
  const next = openWindow('next', true);
  await recover(next);
  const copy = (await next.loadScenesList()).find(
    ({ name, token }) => name === 'RECOVERED-Box' && !known.has(`${token}`),
  );
  expect((await see(copy?.token)).sort()).toEqual(['ball:mine:0', 'cube:mine:7', 'ring:mine:0']);
});
