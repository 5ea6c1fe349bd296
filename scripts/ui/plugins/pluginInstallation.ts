/*
 * Installs one plugin by turning its sections into an ordered list of named steps and awaiting
 * them one after another: dictionaries, libraries, service scripts, styles, UI variables,
 * commands, hot keys, menus, toolbars and last the plugin's own callback. Every step runs through
 * `plugin.doOnce` under its name. Commands, menu items and toolbars go through it a second time
 * under keys of their own, so that a step which fails halfway has its finished parts recorded
 * separately. A failing step is reported with its name and rethrown, which keeps the later steps
 * from starting.
 */
import { Services } from '../../core/services';
import { resolveFunction } from '../code/codeReferences';
import { type ApplicationPlugin, readPluginFile } from './applicationPlugin';
import { loadLibraries, loadServiceScript, loadStyles } from './pluginFiles';
import { installHotKeys } from './pluginHotKeys';
import {
  type DictionaryEntry,
  findCommandDefinitions,
  type MenuExtension,
  type PluginSections,
  type PluginVariableDefinition,
} from './pluginManifest';

/** One step of an installation; its name tells where a failure happened. */
interface PluginInstallStep {
  /**
   * Serves as the `doOnce` key of the step too, so changing the text changes the key.
   */
  name: string;
  install(): unknown;
}

/**
 * Accepted spellings, in order of precedence: a definition with both `updateOn` and `refreshOn` is
 * registered with the value of `updateOn`.
 */
const REFRESH_RULES = ['updatedOn', 'updateOn', 'refreshedOn', 'refreshOn', 'generateOn', 'generatedOn'];
const UPDATERS = ['updater', 'refresher', 'generator'];

async function installDictionaries(plugin: ApplicationPlugin, entries: readonly DictionaryEntry[]): Promise<void> {
  const { beginDataLoading, integrateValuesTree } = Services.localizationService;
  // All files are read before data loading begins, so a file that can't be read rejects here with
  // nothing integrated yet.
  const trees = await Promise.all(
    entries.map(({ source }) => (typeof source === 'string' ? readPluginFile(plugin.id, source) : source)),
  );
  const endDataLoading = beginDataLoading();
  try {
    for (const [index, { localeId, interfaceId }] of entries.entries()) {
      // `Promise.all` keeps the order of the entries, which is why the index pairs each tree with
      // its own locale and interface.
      integrateValuesTree(localeId, interfaceId, trees[index]);
    }
  } finally {
    // Runs even when a tree can't be integrated, so the loading phase opened above is closed in
    // either case.
    endDataLoading();
  }
}

/**
 * Only `undefined` counts as missing; a `null`, `false` or empty text under an earlier name still
 * wins over a later name.
 */
function pickFirst(definition: PluginVariableDefinition, names: readonly string[]): unknown {
  return names.map((name) => definition[name]).find((value) => value !== undefined);
}

function installVariables(plugin: ApplicationPlugin, variables: PluginSections['UIVariables']): void {
  const { uiContext } = Services;
  // In a list the definition names itself, by `name` before `id`. In a record the key is the name,
  // and a `name` inside the definition is ignored.
  const named: [string, PluginVariableDefinition][] = Array.isArray(variables)
    ? variables.map((definition: PluginVariableDefinition) => [definition.name ?? definition.id ?? '', definition])
    : Object.entries(variables);
  for (const [name, definition] of named) {
    const updater = pickFirst(definition, UPDATERS);
    const refreshRule = pickFirst(definition, REFRESH_RULES);
    uiContext.registerPluginVariable(plugin.id, name, definition.value, updater as never, refreshRule as never);
  }
}

async function installCommands(plugin: ApplicationPlugin, commands: readonly unknown[]): Promise<void> {
  for (const definition of findCommandDefinitions(commands)) {
    // Each command is awaited before the next, so they are registered in the order in which they
    // are found.
    await plugin.doOnce(`command ${definition.id}`, () => Services.commandsManager.registerCommand(definition));
  }
}

function makeMenuSteps(plugin: ApplicationPlugin, menus: PluginSections['menus']): PluginInstallStep[] {
  const isComplete = (extension: Partial<MenuExtension>): extension is MenuExtension => {
    // An empty path passes, since it stands for the root menu; only a path that isn't text or
    // items that aren't a list rule an extension out.
    if (typeof extension.path === 'string' && Array.isArray(extension.items)) return true;
    globalThis.reportAppWarning('Skipping invalid menu extension configuration %o', extension);
    return false;
  };
  // `extension` is the index after filtering: if the second of three extensions is invalid, the
  // third gets number 1 and its first item the key `menu 1/0`.
  return menus.filter(isComplete).map(({ path, items }, extension) => ({
    name: `Installing items to at menu path ${path || '[[root menu]]'}`,
    async install() {
      for (const [index, item] of items.entries()) {
        await plugin.doOnce(`menu ${extension}/${index}`, () => Services.uiManager.createMenuItemAt(path, item));
      }
    },
  }));
}

async function installToolbars(plugin: ApplicationPlugin, toolbars: PluginSections['toolbars']): Promise<void> {
  for (const [id, definition] of Object.entries(toolbars)) {
    await plugin.doOnce(`toolbar ${id}`, () => Services.toolbarsManager.applyLoadedJSON(id, definition as never));
  }
}

/**
 * Building the list installs nothing. Sections that decide whether a step exists are read here,
 * while variables, commands and hot keys are read when their step runs and get a step even if they
 * are empty.
 */
function makeSteps(plugin: ApplicationPlugin): PluginInstallStep[] {
  const steps: PluginInstallStep[] = [];
  const add = (name: string, install: () => unknown) => steps.push({ name, install });
  const dictionaries = plugin.getContent('dictionaries') ?? [];
  const libraries = plugin.getContent('libraries') ?? [];
  const styles = plugin.getContent('styles') ?? [];
  const toolbars = plugin.getContent('toolbars') ?? {};
  const { installCallback } = plugin;

  if (dictionaries.length > 0) add('loading the dictionaries', () => installDictionaries(plugin, dictionaries));
  if (libraries.length > 0) add('loading script libraries', () => loadLibraries(plugin, libraries));
  for (const [serviceId, path] of Object.entries(plugin.getContent('services') ?? {})) {
    // The section reader drops empty paths but doesn't check that the others are texts, so that is
    // done here.
    if (typeof path !== 'string') continue;
    add(`Loading script for service ${serviceId}`, () => loadServiceScript(plugin, serviceId, path));
  }
  if (styles.length > 0) add(`loading CSS styles for plugin ${plugin.id}`, () => loadStyles(plugin, styles));
  add('Installing dynamic variables into UI context', () =>
    installVariables(plugin, plugin.getContent('UIVariables') ?? []),
  );
  add('Installing known UI commands', () => installCommands(plugin, plugin.getContent('commands') ?? []));
  // Before the menus, which show the keys of their commands.
  add('Installing the global hotkeys bindings', () =>
    installHotKeys(plugin, plugin.getContent('hotKeys') ?? new Map()),
  );
  steps.push(...makeMenuSteps(plugin, plugin.getContent('menus') ?? []));
  if (Object.keys(toolbars).length > 0) add('Installing toolbars', () => installToolbars(plugin, toolbars));
  // Last, so the callback finds the other sections installed. The reference is resolved when the
  // step runs, by which time the libraries and service scripts have been loaded.
  if (installCallback) {
    add(`Invoking post-installation callback for plugin ${plugin.id}`, () => resolveFunction(installCallback)(plugin));
  }
  return steps;
}

async function runPluginInstallAction(plugin: ApplicationPlugin, { name, install }: PluginInstallStep): Promise<void> {
  try {
    await plugin.doOnce(name, install);
  } catch (error) {
    globalThis.reportAppError(`Error happened during plugin ${plugin.id} installation step ${name}`, error);
    // Rethrown to end the loop in `installPlugin`; swallowing it would let later steps run without
    // what this one provides.
    throw error;
  }
}

/** Hands each section to the service that owns it. A second attempt goes on where the first one failed. */
export async function installPlugin(plugin: ApplicationPlugin): Promise<void> {
  for (const step of makeSteps(plugin)) await runPluginInstallAction(plugin, step);
}
