/*
 * Keeps one namespace of variables per plugin, and lists of updaters that compute them anew.
 * `register` stores the first value, exposes it through an accessor and files an updater under the
 * lists that its rule names. `refresh` later runs one list and overwrites the stored values, which
 * readers then see through the same accessor.
 */
import type { CodeReference } from '../../ui/code/codeService';
import type { PluginVariables, RefreshListName, RefreshRule } from './uiContext';

interface Updater {
  pluginId: string;
  variableName: string;
  update(): void;
}

const EVENT_LISTS = ['sceneUpdated', 'selectionUpdated', 'refreshSceneGraph', 'networkConnectivity'] as const;

/** Variables that plugins add to the context, and when each is computed anew. */
export class PluginVariableTable {
  readonly plugins: Record<string, PluginVariables> = {};
  readonly #resolve: (refresher: CodeReference) => () => unknown;
  readonly #lists: Record<RefreshListName, Updater[]> = {
    sceneUpdated: [],
    selectionUpdated: [],
    refreshSceneGraph: [],
    networkConnectivity: [],
    all: [],
  };

  constructor(resolve: (refresher: CodeReference) => () => unknown) {
    this.#resolve = resolve;
    this.namespaceOf('core');
  }

  namespaceOf(pluginId: string): PluginVariables {
    this.plugins[pluginId] ??= { _values: {} };
    return this.plugins[pluginId];
  }

  register(
    pluginId: string,
    variableName: string,
    value: unknown,
    refresher?: CodeReference,
    refreshRule: RefreshRule = {},
  ): void {
    if (!pluginId) throw new Error('pluginId parameter is required');
    if (!variableName) throw new Error('variableName parameter is required');
    const variables = this.namespaceOf(pluginId);
    // The first registration wins: a repeated name is ignored together with its value and
    // refresher.
    if (variableName in variables) return;
    const { _values: values } = variables;
    values[variableName] = value;
    const rule = refreshRule === false ? { never: true } : refreshRule;
    if (!rule.never && refresher) {
      const read = this.#resolve(refresher);
      const update = () => {
        values[variableName] = read();
      };
      // A rule with `all` goes into that list alone, so `{ all: true, sceneUpdated: true }` files
      // one updater, not two.
      for (const list of rule.all ? (['all'] as const) : EVENT_LISTS.filter((name) => rule[name])) {
        this.#lists[list].push({ pluginId, variableName, update });
      }
      if (rule.onGet || rule.get) {
        // Computed at each read and without a setter, so the value given at registration is not
        // what readers get.
        Object.defineProperty(variables, variableName, { enumerable: true, get: read });
        return;
      }
    }
    Object.defineProperty(variables, variableName, {
      enumerable: true,
      get: () => values[variableName],
      set: (newValue: unknown) => {
        values[variableName] = newValue;
      },
    });
  }

  refresh(list: RefreshListName | readonly Updater[] = 'all'): void {
    const updaters = typeof list === 'string' ? this.#lists[list] : list;
    if (!updaters) throw new Error(`Unknown variables refresh list: ${list}`);
    for (const { pluginId, variableName, update } of updaters) {
      // A failing updater is reported and leaves the old value in place, and the rest of the list
      // still runs.
      try {
        update();
      } catch (error) {
        const name = `(${pluginId}) variable (${variableName})`;
        globalThis.reportAppError(`Unable to refresh plugin-specific ${name} due to error. `, error);
      }
    }
  }
}
