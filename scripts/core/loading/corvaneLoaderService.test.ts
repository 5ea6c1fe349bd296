// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ServiceMap } from '../services';
import { createLoader } from './corvaneLoaderService';

const shown: string[] = [];
let skip: (() => void) | undefined;
const operation = {
  completed: false,
  updateInfiniteProgress: (text: string) => shown.push(text),
  startFiniteOperation: () => {},
  updateFiniteProgress: () => {},
  enableSkip: (callback: () => void, text: string) => {
    skip = callback;
    shown.push(`[${text}]`);
  },
  disableSkip: () => {
    skip = undefined;
  },
  markAsCompleted: vi.fn(),
  markAsCanceled: vi.fn(),
};

const nothing = async () => {};
const storage = {
  checkForUnsavedTransactions: async () => ({ hasUnsavedTransactions: true, unsavedTransactionsCount: 1 }),
  uploadBufferedTransactions: vi.fn(nothing),
  clearUnsavedTransactionsBuffer: vi.fn(nothing),
  rescheduleChangesSaving: vi.fn(),
};
const warning = vi.fn();
const embedScriptByUrl = vi.fn(nothing);

function makeLoader(preferences: Record<string, unknown> = {}, texts: unknown = null) {
  const services = {
    siteLoader: { resolveDeploymentUrl: (url: string) => url, embedScriptByUrl },
    referencesManager: { resolvePrefixedUrl: (url: string) => url },
    PredefinedHotKeysProvider: { installDefaultHandlers: () => {} },
    preferencesService: { applicationSettingsLoaded: nothing },
    extendedPluginsLoader: { ensureCorePluginInstalled: nothing },
    desktopIntegrationService: { init: nothing },
    exceptionHandlerService: { init: nothing },
    collaborationService: { initialize: nothing },
    featuresManager: { integrateFeaturesDataToDictionaries: nothing },
    workspaceService: { reloadWorkspaceSettings: nothing },
    sceneService: { captureInitialSceneStateOnStartup: nothing },
    threejsService: { getAllRealObjects: () => [{}] },
    notificationsManager: { warning },
    defaultStorageService: storage,
  };
  return createLoader(
    services as unknown as ServiceMap['Services'],
    { init: nothing, getPanelSettings: () => preferences },
    { getJSON: async () => texts },
    {
      initialize: async () => true,
      addValuesMap: () => expect.unreachable('there are no texts to add'),
      tryResolveString: (key) => key,
    },
    {
      getApplicationStartupOperation: () =>
        operation as unknown as ReturnType<ServiceMap['dialogsHelper']['getApplicationStartupOperation']>,
    },
    { isLocal: false, ignoreCachingIssues: false },
  );
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  vi.stubGlobal('THREEkv', { ImageMaps: { loadTexturesMedia: nothing } });
  vi.stubGlobal('reportAppError', vi.fn());
  shown.length = 0;
});
afterEach(() => vi.useRealTimers());

test('uploads what was left unsaved after a countdown', async () => {
  const loaded = makeLoader().loadApplication('production');
  await vi.advanceTimersByTimeAsync(9700);
  expect(shown).toEqual(
    expect.arrayContaining(['[Discard unsaved changes]', 'Will upload unsaved changes in  10 seconds']),
  );
  expect(storage.uploadBufferedTransactions).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(50);
  expect(storage.uploadBufferedTransactions).toHaveBeenCalledTimes(1);
  await loaded;
  expect(storage.clearUnsavedTransactionsBuffer).toHaveBeenCalledTimes(1);
  expect(embedScriptByUrl.mock.calls).toEqual(
    ['libs', 'threekv', 'scripts'].map((name) => [`~currentDeployment/scripts/${name}.js.gzip`]),
  );
  expect(operation.markAsCompleted).toHaveBeenCalledTimes(1);
});

test('keeps what could not be uploaded, says so and goes on', async () => {
  storage.uploadBufferedTransactions.mockRejectedValueOnce(new Error('no line'));
  const loaded = makeLoader().loadApplication('production');
  await vi.advanceTimersByTimeAsync(10_000);
  await loaded;
  expect(storage.clearUnsavedTransactionsBuffer).not.toHaveBeenCalled();
  expect(warning).toHaveBeenCalledTimes(1);
});

test('drops what the user discards, or never wants back', async () => {
  const loaded = makeLoader().loadApplication('production');
  await vi.advanceTimersByTimeAsync(2000);
  skip?.();
  await vi.advanceTimersByTimeAsync(250);
  await loaded;
  await makeLoader({ recoverUnsavedDataOnStartup: false }).loadApplication('production');
  expect(storage.uploadBufferedTransactions).not.toHaveBeenCalled();
  expect(storage.clearUnsavedTransactionsBuffer).toHaveBeenCalledTimes(2);
});

test('a failing step ends the start with its error', async () => {
  const failure = new Error('broken texture');
  vi.stubGlobal('THREEkv', { ImageMaps: { loadTexturesMedia: () => Promise.reject(failure) } });
  await expect(makeLoader().loadApplication('production')).rejects.toBe(failure);
  expect(operation.markAsCanceled).toHaveBeenCalledWith(failure);
});
