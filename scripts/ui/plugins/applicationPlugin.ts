import { Services } from '../../core/services';
import type { CodeReference } from '../code/codeService';
import { type PluginMetadata, type PluginSections, SECTION_READERS, type SectionName } from './pluginManifest';

const PLUGINS_FOLDER = '~currentDeployment/plugins/';

interface Section<Name extends SectionName> {
  $loaded: boolean;
  $failure?: unknown;
  $isEmpty: boolean;
  content?: PluginSections[Name];
}

function resolvePluginUrl(pluginId: string, path = ''): string {
  return Services.siteLoader.resolveDeploymentUrl(`${PLUGINS_FOLDER}${pluginId}/${path.replace(/^\/+/, '')}`);
}

/** Fails with the file's address: a damaged plugin has to be found. */
export async function readPluginFile(pluginId: string, path: string): Promise<unknown> {
  const url = resolvePluginUrl(pluginId, path);
  try {
    const content = await Services.HttpService.getJSON(url);
    // A damaged file arrives as the text that it is.
    if (typeof content !== 'object' || content === null) throw new Error('it is no valid JSON');
    return content;
  } catch (error) {
    const reason = (error as Error | undefined)?.message ?? error;
    throw new Error(`The file ${path} of the plugin "${pluginId}" can't be read: ${reason}`, { cause: error });
  }
}

/** One plugin at run time: its sections, and how far its installation has come. */
export class ApplicationPlugin {
  readonly id: string;
  loaded = false;
  installed = false;
  installationError: unknown;
  installCallback: CodeReference | undefined;
  readonly dependencies: ApplicationPlugin[] = [];
  /** What is installed already, so that a second attempt goes on after it. */
  readonly finishedWork = new Set<string>();
  readonly #sections = new Map<SectionName, Section<SectionName>>();
  readonly #install: (plugin: ApplicationPlugin) => Promise<void>;
  #installation: Promise<this> | undefined;

  constructor(id: string, install: (plugin: ApplicationPlugin) => Promise<void>) {
    this.id = id;
    this.#install = install;
    for (const name of Object.keys(SECTION_READERS) as SectionName[]) {
      this.#sections.set(name, { $loaded: false, $isEmpty: true });
    }
  }

  getBasePath(): string {
    return resolvePluginUrl(this.id);
  }

  getPluginFilePath(path: string): string {
    return resolvePluginUrl(this.id, path);
  }

  getMetadata(): PluginMetadata | undefined {
    return this.getContent('metadata');
  }

  isCorePlugin(): boolean {
    return this.getMetadata()?.id === 'core';
  }

  isPreInstalled(): boolean {
    return this.isCorePlugin() || this.getMetadata()?.preInstalled === true;
  }

  isSectionLoaded(name: SectionName): boolean {
    return this.#sections.get(name)?.$loaded ?? false;
  }

  isSectionEmpty(name: SectionName): boolean {
    return this.#sections.get(name)?.$isEmpty ?? true;
  }

  isSectionBroken(name: SectionName): boolean {
    const section = this.#sections.get(name);
    return !section || section.$failure !== undefined;
  }

  getContent<Name extends SectionName>(name: Name): PluginSections[Name] | undefined {
    return this.#sections.get(name)?.content as PluginSections[Name] | undefined;
  }

  /** A text in place of the section is the path of its file. */
  async loadSection(name: SectionName, value: unknown): Promise<this> {
    const section = this.#sections.get(name);
    if (!section) throw new Error(`Unknown plugin settings section: ${name}`);
    if (section.$loaded) return this;
    if (section.$failure !== undefined) throw section.$failure;
    try {
      if (value) {
        const content = typeof value === 'string' ? await readPluginFile(this.id, value) : value;
        section.content = SECTION_READERS[name](content);
        section.$isEmpty = false;
      }
      section.$loaded = true;
      return this;
    } catch (error) {
      section.$failure = error;
      throw error;
    }
  }

  readonly loadMetadata = (value: unknown) => this.loadSection('metadata', value);
  readonly loadDictionariesInformation = (value: unknown) => this.loadSection('dictionaries', value);
  readonly loadLibrariesList = (value: unknown) => this.loadSection('libraries', value);
  readonly loadServicesMap = (value: unknown) => this.loadSection('services', value);
  readonly loadStylesList = (value: unknown) => this.loadSection('styles', value);
  readonly loadUIVariables = (value: unknown) => this.loadSection('UIVariables', value);
  readonly loadCommandsDefinitions = (value: unknown) => this.loadSection('commands', value);
  readonly loadMenuItems = (value: unknown) => this.loadSection('menus', value);
  readonly loadHotKeys = (value: unknown) => this.loadSection('hotKeys', value);
  readonly loadToolbars = (value: unknown) => this.loadSection('toolbars', value);

  /** Several plugins may need this one at the same time: they share its installation. */
  ensurePluginIsInstalled(): Promise<this> {
    this.#installation ??= this.#runInstallation().finally(() => {
      this.#installation = undefined;
    });
    return this.#installation;
  }

  async #runInstallation(): Promise<this> {
    if (this.installed) return this;
    if (!this.loaded) throw new Error('Only loaded plugin can be installed');
    try {
      await Promise.all(this.dependencies.map((dependency) => dependency.ensurePluginIsInstalled()));
      await this.#install(this);
      this.installed = true;
      return this;
    } catch (error) {
      this.installationError = error;
      const reason = (error as Error | undefined)?.message ?? error;
      globalThis.reportAppError(`Unable to install plugin due to error. ${reason}`);
      throw error;
    }
  }

  /** Runs the work unless an earlier attempt has done it. */
  async doOnce(work: string, action: () => unknown): Promise<void> {
    if (this.finishedWork.has(work)) return;
    await action();
    this.finishedWork.add(work);
  }
}
