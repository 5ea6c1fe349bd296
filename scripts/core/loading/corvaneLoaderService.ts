import type { LongOperationState } from '../../ui/dialogs/longOperationState';
import { countDown } from '../countdown';
import { storeText } from '../localStore';
import { isPlainRecord } from '../plainData';
import { type ServiceMap, Services } from '../services';

type BufferedTransactions = Awaited<ReturnType<ServiceMap['defaultStorageService']['checkForUnsavedTransactions']>>;

/** Brings the editor up once the first bundles are there and a user is signed in. */
interface CorvaneLoaderService {
  loadApplication(mode: string): Promise<void>;
  isRemoteServer(): boolean;
}

declare module '../services' {
  interface ServiceMap {
    corvaneLoaderService: CorvaneLoaderService;
  }
}

const BUNDLES = ['libs', 'threekv', 'scripts'];
const LOCALE = 'en-us';
const LEVEL = 'newbie';

type TextOrKey = string | { stringId: string } | undefined;

/** Runs a step whose failure has to be told apart in the reports. */
async function reported<Result>(message: string, step: () => Promise<Result>): Promise<Result> {
  try {
    return await step();
  } catch (error) {
    globalThis.reportAppError(message, error);
    throw error;
  }
}

/** The next start shows its first screens in the theme that this one ends with. */
function applyTheme(theme: unknown): void {
  const { classList } = document.body;
  classList.toggle('dark-mode', theme === 'dark');
  addEventListener('pagehide', () => {
    storeText('corvane_theme', classList.contains('dark-mode') ? 'dark' : 'light', 'theme');
  });
}

export function createLoader(
  services: ServiceMap['Services'],
  panelSettings: Pick<ServiceMap['corvanePluginService'], 'init' | 'getPanelSettings'>,
  http: Pick<ServiceMap['HttpService'], 'getJSON'>,
  localization: Pick<ServiceMap['localizationService'], 'initialize' | 'addValuesMap' | 'tryResolveString'>,
  dialogs: Pick<ServiceMap['dialogsHelper'], 'getApplicationStartupOperation'>,
  browser: Pick<ServiceMap['browserDetector'], 'isLocal' | 'ignoreCachingIssues'>,
): CorvaneLoaderService {
  const { siteLoader } = services;
  let mode = '';

  const operation = (): LongOperationState => dialogs.getApplicationStartupOperation();
  function show(text: string): void {
    const startup = operation();
    if (!startup.completed) startup.updateInfiniteProgress(text);
  }

  function resolveText(text: TextOrKey): string {
    if (!text) return 'Loading scripts...';
    if (typeof text !== 'string') return localization.tryResolveString(text.stringId);
    return text.indexOf('/') > 0 ? localization.tryResolveString(text) : text;
  }

  async function loadScripts(addresses: readonly string[], text: TextOrKey): Promise<void> {
    const scripts = addresses.filter(Boolean);
    const startup = operation();
    if (!startup.completed) startup.startFiniteOperation(resolveText(text), scripts.length);
    // One after the other: a bundle relies on those before it.
    for (const [index, script] of scripts.entries()) {
      const address = siteLoader.resolveDeploymentUrl(script);
      const isFresh = browser.isLocal && !browser.ignoreCachingIssues;
      await siteLoader.embedScriptByUrl(isFresh ? siteLoader.applyLocalAntiCacheTokenIfNeed(address) : address);
      if (!startup.completed) startup.updateFiniteProgress(index + 1);
    }
    show('Starting up..');
  }

  /** A development run names its scripts in files, so that each can be loaded by itself. */
  async function loadScriptsOfList(name: string): Promise<void> {
    const list = await http.getJSON(siteLoader.resolveDeploymentUrl(`data/${name}.json`));
    const { scripts, message } = isPlainRecord(list) ? list : {};
    const addresses = Object.values(isPlainRecord(scripts) ? scripts : {}).map(String);
    await loadScripts(addresses, message as TextOrKey).catch((failure: { url?: string }) => {
      const text = `An error happened during loading of ${failure.url}`;
      globalThis.reportAppError(text, { file: failure.url, line: '' });
      throw new Error(text, { cause: failure });
    });
  }

  async function loadBundles(): Promise<void> {
    if (mode === 'local') {
      for (const name of BUNDLES) await loadScriptsOfList(name);
      return;
    }
    const addresses = BUNDLES.map((name) => `~currentDeployment/scripts/${name}.js.gzip`);
    await loadScripts(addresses, 'messages/loadingAppScripts');
  }

  async function addMakersTexts(): Promise<void> {
    const address = services.referencesManager.resolvePrefixedUrl(`~api/dictionaries/${LOCALE}/${LEVEL}/load`);
    const texts = await http.getJSON(address, { auth: services.authClient });
    if (isPlainRecord(texts) && Object.keys(texts).length > 0) localization.addValuesMap(LOCALE, LEVEL, texts);
  }

  /** Answers whether nothing is left to lose, so that the buffer may be cleared. */
  async function uploadUnsaved(found: BufferedTransactions): Promise<boolean> {
    show('Uploading cached changes..');
    try {
      await services.defaultStorageService.uploadBufferedTransactions(found, operation());
      return true;
    } catch (error) {
      globalThis.reportAppError(error);
      const text = localization.tryResolveString('messages/startup/changesNotUploaded');
      // The start goes on for some seconds, and the projects are shown without this work.
      services.notificationsManager.warning(text, 15_000);
      return false;
    }
  }

  async function recoverUnsavedChanges(): Promise<void> {
    const storage = services.defaultStorageService;
    const found = await storage.checkForUnsavedTransactions();
    const isWanted = panelSettings.getPanelSettings('preferences')['recoverUnsavedDataOnStartup'] !== false;
    const template = 'Will upload unsaved changes in  {count} seconds';
    const isConfirmed =
      found.hasUnsavedTransactions && isWanted && (await countDown(operation(), template, 'Discard unsaved changes'));
    // What could not be uploaded stays, and is offered again at the next start.
    if (!isConfirmed || (await uploadUnsaved(found))) {
      show('Preparing local changes cache for use');
      await storage.clearUnsavedTransactionsBuffer();
    }
    show('Starting up...');
  }

  async function prepareScene(): Promise<void> {
    show('Preparing scene and related data');
    await services.sceneService.captureInitialSceneStateOnStartup();
    const isEmpty = services.threejsService.getAllRealObjects().length === 0;
    if (isEmpty) await services.userStateManagementService.applicationStarted();
  }

  async function runStartupChain(): Promise<void> {
    await services.preferencesService.applicationSettingsLoaded();
    await services.extendedPluginsLoader.ensureCorePluginInstalled();
    await services.desktopIntegrationService.init();
    services.exceptionHandlerService.init();
    services.collaborationService.initialize();
    await THREEkv.ImageMaps.loadTexturesMedia(operation());
    await reported('The texts of the maker could not be loaded', addMakersTexts);
    await reported('The texts of the features could not be loaded', () =>
      services.featuresManager.integrateFeaturesDataToDictionaries(),
    );
    await services.workspaceService.reloadWorkspaceSettings();
    await recoverUnsavedChanges();
    await prepareScene();
  }

  const loader: CorvaneLoaderService = {
    isRemoteServer: () => mode === 'remote',

    async loadApplication(requestedMode) {
      mode = requestedMode;
      show('Loading dictionaries for your language...');
      await reported('Failed to load dictionaries and localization data %o', localization.initialize);
      show('Starting up...');
      await panelSettings.init(loader);
      applyTheme(panelSettings.getPanelSettings('preferences')['themeMode']);
      await loadBundles();
      services.PredefinedHotKeysProvider.installDefaultHandlers(services.hotKeysService);
      show('Starting up...');
      try {
        await runStartupChain();
      } catch (error) {
        globalThis.reportAppError(error);
        operation().markAsCanceled(error);
        throw error;
      }
      operation().markAsCompleted();
      services.defaultStorageService.rescheduleChangesSaving();
    },
  };
  return loader;
}

Services.addFactory('corvaneLoaderService', [
  'Services',
  'corvanePluginService',
  'HttpService',
  'localizationService',
  'dialogsHelper',
  'browserDetector',
  createLoader,
]);
