import type { CorvanePluginService } from '../../core/loading/corvanePluginService';
import type { Tool } from '../tool';
import { type SkipNotificationToken, skipNotification } from '../toolEnumerations';

interface Loading {
  state: 'loading' | 'loaded' | 'failed';
  promise: Promise<Tool>;
}

/** Keeps what the user last set in each tool, from one run of the editor to the next. */
export class ToolSettings {
  readonly #store: Pick<
    CorvanePluginService,
    'getPanelSettings' | 'setPanelSettings' | 'hasCachedValueForPanel' | 'restorePanelSettings'
  >;
  readonly #loadings = new Map<string, Loading>();

  constructor(store: CorvanePluginService) {
    this.#store = store;
  }

  /** Saved settings are found by this text for ever. */
  keyOf = ({ typeId, id }: Pick<Tool, 'typeId' | 'id'>): string => `tool/${typeId}/${id}`;

  /** Applies the stored values once per page; later the tool keeps what it has in memory. */
  async load(tool: Tool): Promise<Tool> {
    const key = this.keyOf(tool);
    const known = this.#loadings.get(key);
    if (known?.state === 'loaded') {
      globalThis.skipAppLog(`reusing preloaded settings for tool by key ${key}`);
      return tool;
    }
    if (known?.state === 'loading') {
      globalThis.skipAppLog('tool parameters requested again by key %s during loading, waiting', key);
      await known.promise;
      return tool;
    }
    const loading: Loading = { state: 'loading', promise: this.#apply(tool, key) };
    this.#loadings.set(key, loading);
    try {
      await loading.promise;
      loading.state = 'loaded';
      return tool;
    } catch (error) {
      loading.state = 'failed';
      throw error;
    }
  }

  async save(tool: Tool): Promise<void> {
    const values = tool.getAllParameters();
    if (values) this.#store.setPanelSettings(this.keyOf(tool), values);
  }

  async reset(tool: Tool, skip?: SkipNotificationToken): Promise<Tool> {
    tool.setAllParameters(tool.getParametersDefaults(), skip);
    await this.save(tool);
    return tool;
  }

  async restore(tool: Tool): Promise<Tool> {
    this.#store.restorePanelSettings(this.keyOf(tool));
    return tool.setAllParameters(tool.getParametersDefaults(), skipNotification);
  }

  async #apply(tool: Tool, key: string): Promise<Tool> {
    const defaults = structuredClone(tool.getParametersDefaults());
    if (this.#store.hasCachedValueForPanel(key)) {
      return tool.setAllParameters({ ...defaults, ...this.#store.getPanelSettings(key) }, skipNotification);
    }
    globalThis.skipAppLog(
      'No cached values for tool by key %s - using defaults. User activated a tool first time ever',
      key,
    );
    if (tool.hasParameters()) this.#store.setPanelSettings(key, defaults);
    return tool.setAllParameters(defaults, skipNotification);
  }
}
