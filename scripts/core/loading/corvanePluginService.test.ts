import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { createIndexedDbStorage } from '../database/IndexedDbStorage';
import { type ServiceMap, Services } from '../services';
import { createPluginService } from './corvanePluginService';

Services.addConstant('siteLoader', {
  peekForIndexedDbSupportAspect: () => false,
} as unknown as ServiceMap['siteLoader']);
Services.addConstant('dialogsHelper', {
  getApplicationStartupOperation: () => ({ updateInfiniteProgress: () => {} }),
} as unknown as ServiceMap['dialogsHelper']);
Services.addConstant('localizationService', {
  tryResolveString: () => '',
} as unknown as ServiceMap['localizationService']);

const defaults = { grid: { size: 700, colors: { line: 'blue', plane: 'grey' } }, brush: { radius: 5 } };
const marks = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => marks.get(key) ?? null,
  setItem: (key: string, value: string) => marks.set(key, value),
});

vi.spyOn(console, 'time').mockReturnValue();
vi.spyOn(console, 'timeEnd').mockReturnValue();

let user = 'ann';
async function start(offline = false) {
  const userId = user;
  const service = createPluginService(
    { getJSON: async () => structuredClone(defaults) },
    { tryGetUserId: () => userId },
    { resolvePrefixedUrl: (url) => url },
    createIndexedDbStorage({ tryGetUserId: () => userId }),
    { isOffline: () => offline },
  );
  await service.init();
  return service;
}

beforeEach(() => {
  user += 'x';
});

test('settings survive a restart, missing members fall back to their defaults', async () => {
  const service = await start();
  service.setPanelSettings('grid', { size: 300 });
  const given = service.setPanelSettings('grid', { colors: { line: 'red' } });
  expect(given).toEqual({ size: 700, colors: { line: 'red', plane: 'grey' } });
  Object.assign(given, { size: 1 });
  expect((await start()).getPanelSettings('grid')).toEqual({ size: 700, colors: { line: 'red', plane: 'grey' } });
});

test('windows that are open together keep what each other has changed', async () => {
  const [one, other] = [await start(), await start()];
  one.setPanelSettings('grid', { size: 300 });
  other.setPanelSettings('grid', { colors: { line: 'red' } });
  one.restorePanelSettings('grid');
  expect((await start()).getPanelSettings('grid')).toEqual({ size: 300, colors: { line: 'red', plane: 'grey' } });
  one.setPanelSettings('grid', { colors: { plane: 'white' } });
  expect((await start()).getPanelSettings('grid')).toEqual({ size: 700, colors: { line: 'red', plane: 'white' } });
});

test('the first online start writes defaults, but never over what the user has set', async () => {
  (await start(true)).setPanelSettings('brush', { radius: 9 });
  expect(marks.get(`CORVANE.MIGRATIONS.LOCAL-SETTINGS(${user})`)).toBeUndefined();
  expect((await start()).getPanelSettings('brush')).toEqual({ radius: 9 });
  expect(marks.get(`CORVANE.MIGRATIONS.LOCAL-SETTINGS(${user})`)).toBe('true');
  expect((await start()).hasCachedValueForPanel('grid')).toBe(true);
});

test('what a full disk has refused is stored with the next change that it takes', async () => {
  const service = await start();
  vi.stubGlobal('reportAppError', vi.fn());
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  service.setPanelSettings('grid', { size: 300 });
  await expect.poll(service.areSettingsStored).toBe(false);
  put.mockRestore();
  service.setPanelSettings('brush', { radius: 9 });
  await expect.poll(async () => (await start()).getPanelSettings('grid')).toMatchObject({ size: 300 });
  expect(service.areSettingsStored()).toBe(true);
});

test('restoring lasts until the restart, resetting for good', async () => {
  const service = await start();
  service.setPanelSettings('brush', { radius: 9 });
  expect(service.restorePanelSettings('brush')).toEqual({ radius: 5 });
  expect((await start()).getPanelSettings('brush')).toEqual({ radius: 9 });
  await service.resetPanelSettingsAsync('brush');
  expect((await start()).getPanelSettings('brush')).toEqual({ radius: 5 });
  expect(service.getPanelSettings('unheard')).toEqual({});
});
