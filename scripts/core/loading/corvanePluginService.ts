import type { IndexedDbRecord, IndexedDbStorage } from '../database/IndexedDbStorage';
import type { AuthClient } from '../network/authClient';
import type { HttpService } from '../network/HttpService';
import type { NetworkMonitor } from '../network/networkMonitor';
import { addChanges, isPlainRecord, mergeDeep } from '../plainData';
import type { ReferencesManager } from '../referencesManager';
import { Services } from '../services';

/** The settings of one panel or tool, as its defaults file shapes them. Stored values are outside input. */
export type PanelSettings = Record<string, unknown>;

/** The settings of every panel and tool, kept per user. Answers are copies. */
export interface CorvanePluginService {
  init(loader?: unknown): Promise<void>;
  /** The defaults themselves, not a copy: read only. */
  getPluginDefaultSettings(settingsId: string): Readonly<PanelSettings> | undefined;
  hasCachedValueForPanel(settingsId: string): boolean;
  getPanelSettings(settingsId: string): PanelSettings;
  /** What the values leave out falls back to its default. */
  setPanelSettings(settingsId: string, values: Readonly<PanelSettings>): PanelSettings;
  /** Back to the defaults, in memory only. */
  restorePanelSettings(settingsId: string): PanelSettings;
  resetPanelSettingsAsync(settingsId: string): Promise<void>;
  /** False while the browser's database refuses some, as on a full disk. */
  areSettingsStored(): boolean;
  storeRefusedSettings(): void;
}

declare module '../services' {
  interface ServiceMap {
    corvanePluginService: CorvanePluginService;
  }
}

interface PanelSettingsEntry {
  id: string;
  /** When the values last changed. */
  LCT: Date;
  values: PanelSettings | undefined;
  /** As this window last read or stored them. */
  stored: PanelSettings;
}

const DEFAULTS_FILE = '~currentDeployment/data/panel-default-settings.json';
const TIMER = 'Pre-loading all settings';

function asSettings(value: unknown): PanelSettings {
  return isPlainRecord(value) ? value : {};
}

export function createPluginService(
  http: Pick<HttpService, 'getJSON'>,
  authClient: Pick<AuthClient, 'tryGetUserId'>,
  references: Pick<ReferencesManager, 'resolvePrefixedUrl'>,
  Storage: IndexedDbStorage,
  network: Pick<NetworkMonitor, 'isOffline'>,
): CorvanePluginService {
  const storage = new Storage();
  const entries = new Map<string, PanelSettingsEntry>();
  /** What a full disk has refused goes along once it takes something again. */
  const refused = new Set<PanelSettingsEntry>();
  let defaults: Record<string, unknown> = {};

  const hasDefaults = (id: string) => Object.hasOwn(defaults, id);
  const copyDefaults = (id: string) => asSettings(structuredClone(hasDefaults(id) ? defaults[id] : {}));
  const mergeWithDefaults = (id: string, values: unknown) =>
    asSettings(mergeDeep(copyDefaults(id), asSettings(values)));

  function ensureEntry(id: string): PanelSettingsEntry {
    let entry = entries.get(id);
    if (!entry) {
      entry = { id, LCT: new Date(), values: copyDefaults(id), stored: copyDefaults(id) };
      entries.set(id, entry);
    }
    return entry;
  }

  function storeAndWait(entry: PanelSettingsEntry): Promise<void> {
    const { id, LCT, values, stored: before } = entry;
    const started = Date.now();
    entry.stored = values ?? {};
    refused.delete(entry);
    return new Promise((resolve, reject) => {
      const item = { type: 'userSettings', id, refName: 'collection', refId: 'settings' } as const;
      const change = (data: unknown) => {
        const stored = isPlainRecord(data) ? data['values'] : undefined;
        return { LCT, values: values && isPlainRecord(stored) ? addChanges(stored, before, values) : values };
      };
      const done = () => {
        service.storeRefusedSettings();
        resolve();
      };
      storage.changeInStorageWithRefId(item, change, done, (error) => {
        // All of it is written the next time.
        entry.stored = {};
        refused.add(entry);
        globalThis.reportAppError(
          'Failed ot save new values for %s after time %d wirg values to error %s ',
          id,
          Date.now() - started,
          values,
          error,
        );
        reject(error);
      });
    });
  }

  /** The failure has been reported; the values in memory stay. */
  const store = (entry: PanelSettingsEntry) => void storeAndWait(entry).catch(() => {});

  function takeStored({ id, data }: IndexedDbRecord): void {
    const { LCT, values } = isPlainRecord(data) ? data : {};
    // A damaged record counts as absent.
    if (typeof id !== 'string' || (values !== undefined && !isPlainRecord(values))) return;
    const changed = LCT instanceof Date ? LCT : new Date();
    const known = entries.get(id);
    const stored = mergeWithDefaults(id, values);
    if (known) Object.assign(known, { LCT: changed, values, stored });
    else entries.set(id, { id, LCT: changed, values: stored, stored });
  }

  /** Once per user: writes the defaults of every panel that has no record of its own yet. */
  function writeMissingDefaults(stored: ReadonlySet<IDBValidKey>): void {
    const marker = `CORVANE.MIGRATIONS.LOCAL-SETTINGS(${authClient.tryGetUserId()})`;
    if (localStorage.getItem(marker) === 'true') return;
    const LCT = new Date();
    for (const id of Object.keys(defaults).filter((id) => !stored.has(id))) {
      const entry = { id, LCT, values: copyDefaults(id), stored: {} };
      entries.set(id, entry);
      store(entry);
    }
    localStorage.setItem(marker, 'true');
  }

  const showProgress = (key: string, instead: string) =>
    Services.dialogsHelper
      .getApplicationStartupOperation()
      .updateInfiniteProgress(Services.localizationService.tryResolveString(key) || instead);

  const service: CorvanePluginService = {
    async init() {
      showProgress('messages/startup/loadingSettings', 'Loading settings from cloud');
      console.time(TIMER);
      defaults = asSettings(await http.getJSON(references.resolvePrefixedUrl(DEFAULTS_FILE)));
      const records = await new Promise<IndexedDbRecord[]>((resolve, reject) =>
        storage.loadListFromStorage('userSettings', resolve, reject),
      );
      for (const record of records) takeStored(record);
      if (network.isOffline()) return;
      try {
        writeMissingDefaults(new Set(records.map(({ id }) => id)));
      } catch (error) {
        globalThis.reportAppError(error);
      }
      console.timeEnd(TIMER);
      showProgress('messages/startup/staringUp', 'Starting up..');
    },

    getPluginDefaultSettings: (id) => (hasDefaults(id) ? asSettings(defaults[id]) : undefined),
    hasCachedValueForPanel: (id) => entries.has(id),
    getPanelSettings: (id) => structuredClone(ensureEntry(id).values ?? copyDefaults(id)),

    setPanelSettings(id, values) {
      const entry = ensureEntry(id);
      entry.values = mergeWithDefaults(id, values);
      entry.LCT = new Date();
      store(entry);
      return structuredClone(entry.values);
    },

    restorePanelSettings(id) {
      const entry = ensureEntry(id);
      entry.values = copyDefaults(id);
      return structuredClone(entry.values);
    },

    async resetPanelSettingsAsync(id) {
      const entry = entries.get(id);
      if (!entry) return;
      service.restorePanelSettings(id);
      await storeAndWait(entry);
    },

    areSettingsStored: () => refused.size === 0,
    storeRefusedSettings() {
      for (const entry of [...refused]) store(entry);
    },
  };
  return service;
}

Services.addFactory('corvanePluginService', [
  'HttpService',
  'authClient',
  'referencesManager',
  'IndexedDbStorage',
  'networkMonitor',
  createPluginService,
]);
