/*
 * Registers the service that starts the editor. It loads the script bundles, installs the hot keys
 * and then works through a fixed chain of services, showing progress on the startup dialog. Steps
 * run strictly one after another: one that fails rejects `loadApplication`, and those after it do
 * not run.
 */
import { Services } from './services';

/** Brings the editor up once the first bundles are there and a user is signed in. */
export interface CorvaneLoaderService {
  loadApplication(mode: string): Promise<void>;
  isRemoteServer(): boolean;
}

declare module './services' {
  interface ServiceMap {
    corvaneLoaderService: CorvaneLoaderService;
  }
}

const APPLICATION_BUNDLES = ['libs', 'threekv', 'scripts'];

Services.addFactory('corvaneLoaderService', [
  'Services',
  'siteLoader',
  'dialogsHelper',
  (services, siteLoader, dialogsHelper) => {
    let mode = '';

    // Services are looked up when their turn comes, not when the factory runs, since the bundles
    // are loaded in between.
    async function runStartupChain(): Promise<void> {
      await services.getService('preferencesService').applicationSettingsLoaded();
      await services.getService('extendedPluginsLoader').ensureCorePluginInstalled();
      await services.getService('desktopIntegrationService').init();
      // `THREEkv` is a global and not an import, so whatever defines it has to be loaded before
      // this step.
      await THREEkv.ImageMaps.loadTexturesMedia(dialogsHelper.getApplicationStartupOperation());
      await services.getService('featuresManager').integrateFeaturesDataToDictionaries();
      await services.getService('workspaceService').reloadWorkspaceSettings();
      await services.getService('sceneService').captureInitialSceneStateOnStartup();
      await services.getService('userStateManagementService').applicationStarted();
      services.getService('defaultStorageService').rescheduleChangesSaving();
    }

    return {
      isRemoteServer: () => mode === 'remote',
      async loadApplication(requestedMode) {
        // Set before the first wait, so that `isRemoteServer` already answers for this mode while
        // the bundles load.
        mode = requestedMode;
        const operation = dialogsHelper.getApplicationStartupOperation();
        operation.updateInfiniteProgress('Starting up...');
        for (const bundle of APPLICATION_BUNDLES) {
          await siteLoader.embedScriptByUrl(siteLoader.resolveDeploymentUrl(`scripts/${bundle}.js.gzip`));
        }
        services.getService('PredefinedHotKeysProvider').installDefaultHandlers(services.getService('hotKeysService'));
        await runStartupChain();
        // Reached only when the whole chain has succeeded.
        operation.markAsCompleted();
      },
    };
  },
]);
