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
}

declare module './services' {
  interface ServiceMap {
    corvanePluginService: CorvanePluginService;
  }
}
