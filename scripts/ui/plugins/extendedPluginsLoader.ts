import { isRecord } from '../../../kernel/base/isRecord';
import { Services } from '../../core/services';
import { ApplicationPlugin, readPluginFile } from './applicationPlugin';
import { installPlugin } from './pluginInstallation';

/** Loads plugins with what they depend on, and installs their commands, menus, hot keys, toolbars and texts. */
interface ExtendedPluginsLoader {
  ensurePluginLoaded(id: string): Promise<ApplicationPlugin>;
  ensurePluginInstalled(id: string): Promise<ApplicationPlugin>;
  ensureCorePluginInstalled(): Promise<ApplicationPlugin>;
}

declare module '../../core/services' {
  interface ServiceMap {
    extendedPluginsLoader: ExtendedPluginsLoader;
  }
}

async function readDescriptor(id: string): Promise<Readonly<Record<string, unknown>>> {
  try {
    const descriptor = await readPluginFile(id, 'plugin.json');
    if (isRecord(descriptor)) return descriptor;
    throw new Error(`The file plugin.json of the plugin "${id}" holds no record.`);
  } catch (error) {
    globalThis.reportAppError(
      `can't locate application plugin descriptor file ('plugin.json') for plugin ${id}`,
      error,
    );
    throw error;
  }
}

function createLoader(): ExtendedPluginsLoader {
  const plugins = new Map<string, ApplicationPlugin | false>();
  const running = new Map<string, Promise<ApplicationPlugin>>();
  /** Which plugins a loading one waits for. */
  const awaited = new Map<string, readonly string[]>();

  function waitsFor(id: string, other: string): boolean {
    return id === other || (awaited.get(id) ?? []).some((dependency) => waitsFor(dependency, other));
  }

  async function loadDependencies(plugin: ApplicationPlugin, value: unknown): Promise<void> {
    await plugin.loadSection('dependencies', value);
    const ids = plugin.getContent('dependencies') ?? [];
    const repeated = ids.find((id) => waitsFor(id, plugin.id));
    if (repeated) {
      const message = `Recursive dependency detected: ${repeated} for plugin ${plugin.id}`;
      globalThis.reportAppError(message);
      throw new Error(message);
    }
    awaited.set(plugin.id, ids);
    const loadDependency = (id: string) => {
      if (plugins.get(id) === false) throw new Error(`Plugin ${id} is not available`);
      return ensurePluginLoaded(id);
    };
    plugin.dependencies.push(...(await Promise.all(ids.map(loadDependency))));
  }

  async function loadSections(plugin: ApplicationPlugin, descriptor: Readonly<Record<string, unknown>>): Promise<void> {
    await plugin.loadMetadata(descriptor['metadata']);
    if (plugin.getMetadata()?.id !== plugin.id) {
      throw new Error(
        'plugin id mismatch in plugin.json descriptor. Make sure your plugin folder name matches the plugin id in the descriptor.',
      );
    }
    await loadDependencies(plugin, descriptor['dependencies']);
    await Promise.all([
      plugin.loadDictionariesInformation(descriptor['dictionaries']),
      plugin.loadLibrariesList(descriptor['libraries']),
      plugin.loadServicesMap(descriptor['services']),
      plugin.loadStylesList(descriptor['styles']),
      plugin.loadUIVariables(descriptor['UIVariables'] ?? descriptor['variables']),
      plugin.loadCommandsDefinitions(descriptor['commands'] ?? descriptor['UICommands']),
      plugin.loadMenuItems(descriptor['menus']),
      plugin.loadHotKeys(descriptor['hot-keys'] ?? descriptor['hotkeys']),
      plugin.loadToolbars(descriptor['toolbars']),
    ]);
  }

  async function loadPlugin(id: string): Promise<ApplicationPlugin> {
    const descriptor = await readDescriptor(id);
    const plugin = new ApplicationPlugin(id, installPlugin);
    try {
      await loadSections(plugin, descriptor);
    } catch (error) {
      plugins.set(id, false);
      throw error;
    }
    plugin.loaded = true;
    plugin.installCallback = (descriptor['installCallback'] ??
      descriptor['installationCallback'] ??
      descriptor['postInstallCallback']) as ApplicationPlugin['installCallback'];
    plugins.set(id, plugin);
    return plugin;
  }

  async function ensurePluginLoaded(id: string): Promise<ApplicationPlugin> {
    const known = plugins.get(id);
    if (known === false) throw new Error(`Plugin is not available, review earlier errors in console: ${id}`);
    if (known) return known;
    const begun = running.get(id);
    if (begun) return begun;
    const loading = loadPlugin(id).finally(() => {
      running.delete(id);
      awaited.delete(id);
    });
    running.set(id, loading);
    return loading;
  }

  const loader: ExtendedPluginsLoader = {
    ensurePluginLoaded,
    ensurePluginInstalled: async (id) => (await ensurePluginLoaded(id)).ensurePluginIsInstalled(),
    ensureCorePluginInstalled: () => loader.ensurePluginInstalled('core'),
  };
  return loader;
}

Services.addFactory('extendedPluginsLoader', createLoader);
