import { Services } from '../core/services';
import type { StorageId } from '../storage/storedContent';
import {
  changePreference,
  EFFECTS,
  LEAST_HISTORY,
  type Preferences,
  readPreferences,
  showTheme,
} from './preferenceEffects';
import { SettingsPanel } from './settingsPanel';

/** Keeps the user's preferences, and shows them in a panel of the left sidebar. */
interface PreferencesService {
  openUserPreferencePanel(): Promise<void>;
  openPreferenceDialog(): Promise<void>;
  /** How many steps can be undone. */
  getMaxHistoryLogLimit(): number;
  /** Where new content goes. */
  defaultStorage(): StorageId;
  setDefaultStorage(storage?: unknown): void;
  /** Changes between the dark and the light theme, the view included. */
  toggleLightMode(): void;
  setDarkGrid(isDark: boolean): void;
  /** Keeps the theme that shows for the next start, and none of the other preferences that are being tried. */
  storeTheme(): void;
  applicationSettingsLoaded(): Promise<void>;
  performUnsavedDataRecoveryOnStartup(): boolean;
  /** Takes over the theme of a new project. */
  loadNewProjects(units: string | undefined, themeMode: string | undefined): Promise<void>;
  /** None before they are loaded. */
  getPreferencesSettings(): Readonly<Preferences> | undefined;
  closePanel(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    preferencesService: PreferencesService;
  }
}

const PANEL = 'preferences';
const SAVING = 'saveSettings';
const SUBSCRIBER = 'services/preferencesService';
const HISTORY_DEPTHS = [20, 40, 60, 80, 100, 120];
const SAVE_INTERVAL = { min: 1, max: 60 };

interface SaveSettings extends Record<string, unknown> {
  autoSaveEnabled: boolean;
  autoSaveTime: number;
}

function createPanelModel(preferences: Preferences, saving: SaveSettings, panel: PreferencesPanel) {
  const take =
    <Name extends keyof Preferences>(name: Name) =>
    () =>
      panel.take(name, model[name]);
  const takeColor = (name: 'selectionColor' | 'highlightColor' | 'wireframeColor' | 'backFaceColor') => () =>
    panel.take(name, model[name].replace(/^#/, ''));
  const takeTheme = () => {
    panel.take('applyThemeModeToGrid', model.applyThemeModeToGrid);
    panel.take('applyThemeModeToBackground', model.applyThemeModeToBackground);
    panel.take('themeMode', model.themeMode);
  };
  const model = {
    ...showable(preferences),
    maxHistoryLogCountOptions: HISTORY_DEPTHS.map((value) => ({ value, label: String(value) })),
    saveSettings: {
      autoSaveEnabled: {
        value: saving.autoSaveEnabled,
        valueChenged: () => panel.takeSaving({ autoSaveEnabled: model.saveSettings.autoSaveEnabled.value }),
      },
      autoSaveTime: {
        ...SAVE_INTERVAL,
        value: saving.autoSaveTime,
        valueChanged() {
          const minutes = Math.round(Number(model.saveSettings.autoSaveTime.value));
          panel.takeSaving({ autoSaveTime: minutes, customValue: minutes, selectedOption: 'custom' });
        },
      },
    },
    maxHistoryLogChanged: () => panel.take('maxHistoryLogCount', Number(model.maxHistoryLogCount)),
    recoverUnsavedDataChanged: take('recoverUnsavedDataOnStartup'),
    changeHotkeySettings: take('enableMultipleObjectsHotkey'),
    gizmoSizeChanged: take('changeGizmoSize'),
    helperSizeChanged: take('changeHelperSize'),
    showPositionAndSizeChanged: take('showPositionAndSize'),
    inverseMouseclickBehavioreChanged: take('inverseMouseclickBehavior'),
    changeThemeMode: takeTheme,
    applyDarkThemeModeToGrid: take('applyThemeModeToGrid'),
    applyDarkThemeModeToBackground: take('applyThemeModeToBackground'),
    changeSelectionColor: takeColor('selectionColor'),
    changeHighlightColor: takeColor('highlightColor'),
    changeWireframeColor: takeColor('wireframeColor'),
    changeBackFaceColor: takeColor('backFaceColor'),
    restoreDefaultValues: () => panel.restoreDefaults(),
    applyPanelChanges: () => panel.apply(),
    finalizeCallback() {
      panel.apply();
      return Promise.resolve();
    },
    closeCallback: () => panel.close(),
  };
  return model;
}

/** Colour fields show codes with their sign. */
const showable = (preferences: Preferences) => ({
  ...preferences,
  isDarkModeOn: preferences.themeMode === 'dark',
  selectionColor: `#${preferences.selectionColor}`,
  highlightColor: `#${preferences.highlightColor}`,
  wireframeColor: `#${preferences.wireframeColor}`,
  backFaceColor: `#${preferences.backFaceColor}`,
});

type PanelModel = ReturnType<typeof createPanelModel>;

class PreferencesPanel {
  readonly #panel = new SettingsPanel<PanelModel, Preferences>(
    PANEL,
    'tools/file/preferences/text',
    'preferences.html',
    () => this.#keep(),
  );
  #preferences: Preferences;
  #saving = readSaving();
  /** What a discard gives back. */
  #savingBefore = this.#saving;
  #isSavingChanged = false;

  constructor(preferences: Preferences) {
    this.#preferences = preferences;
    const { SaveSettingsChanged } = Services.eventManagerService.Central;
    SaveSettingsChanged.subscribe(() => this.#followSaving(), SUBSCRIBER);
  }

  open(): Promise<void> {
    return this.#panel.open(this.#preferences, () => {
      this.#saving = this.#savingBefore = readSaving();
      this.#isSavingChanged = false;
      Services.mainService.getGrid().keepColors();
      return createPanelModel(this.#preferences, this.#saving, this);
    });
  }

  hide(): void {
    this.#panel.hide();
  }

  take<Name extends keyof Preferences>(name: Name, value: Preferences[Name]): void {
    changePreference(this.#preferences, name, value);
    this.#panel.markChanged();
    if (this.#panel.model) this.#panel.model.isDarkModeOn = this.#preferences.themeMode === 'dark';
  }

  takeSaving(changes: Partial<SaveSettings>): void {
    this.#saving = { ...this.#saving, ...changes };
    this.#isSavingChanged = true;
    this.#panel.markChanged();
  }

  /** The open panel follows what was changed elsewhere, such as by the button in the header. */
  showChanges(changes: Partial<Preferences>): void {
    this.#panel.accept(changes);
    this.#showPreferences();
  }

  #showPreferences(): void {
    if (this.#panel.model) Object.assign(this.#panel.model, showable(this.#preferences));
  }

  apply(): void {
    this.#keep();
    this.#panel.hide();
  }

  #keep(): boolean {
    const { corvanePluginService, defaultStorageService, eventManagerService, mainService } = Services;
    try {
      corvanePluginService.setPanelSettings(PANEL, { ...this.#preferences });
      eventManagerService.defaultContentStorageChanged(this.#preferences.storage);
      eventManagerService.workspaceSettingsApplied(mainService.getGridSettings());
      if (this.#isSavingChanged) {
        const { autoSaveEnabled, autoSaveTime } = this.#saving;
        corvanePluginService.setPanelSettings(SAVING, this.#saving);
        defaultStorageService.setAutoSaveEnabled(autoSaveEnabled, !autoSaveEnabled);
        defaultStorageService.setAutoSaveInterval(autoSaveTime);
        this.#isSavingChanged = false;
        eventManagerService.saveSettingsChanged();
      }
      return true;
    } catch (error) {
      globalThis.reportAppError(error);
      const { notificationsManager, localizationService } = Services;
      notificationsManager.error(localizationService.tryResolveString('messages/settingsNotStored'));
      return false;
    }
  }

  restoreDefaults(): void {
    const { corvanePluginService, mainService } = Services;
    const defaults = readPreferences(corvanePluginService.getPluginDefaultSettings(PANEL) ?? {});
    this.#giveBack(defaults);
    showTheme(this.#preferences, true);
    mainService.initSelectionColors(defaults);
    this.#saving = { ...corvanePluginService.getPluginDefaultSettings(SAVING) } as SaveSettings;
    this.#isSavingChanged = true;
    this.#panel.markChanged();
    this.#showPreferences();
    this.#showSaving();
  }

  close(): Promise<void> {
    return this.#panel.close((before) => {
      this.#giveBack(before);
      Services.mainService.getGrid().giveBackColors();
      if (!this.#panel.isKept) return;
      this.#isSavingChanged = this.#saving !== this.#savingBefore;
      this.#saving = this.#savingBefore;
      this.#keep();
    });
  }

  #giveBack(values: Preferences): void {
    for (const name of Object.keys(EFFECTS) as (keyof Preferences)[]) {
      if (this.#preferences[name] !== values[name]) changePreference(this.#preferences, name, values[name]);
    }
  }

  #followSaving(): void {
    const { autoSaveEnabled, autoSaveTime } = this.#saving;
    this.#saving = readSaving();
    // What a save has kept is still an edit of this panel.
    const isOwnEdit = this.#saving.autoSaveEnabled === autoSaveEnabled && this.#saving.autoSaveTime === autoSaveTime;
    if (!isOwnEdit) this.#savingBefore = this.#saving;
    this.#isSavingChanged = false;
    this.#showSaving();
  }

  #showSaving(): void {
    const shown = this.#panel.model?.saveSettings;
    if (!shown) return;
    shown.autoSaveEnabled.value = this.#saving.autoSaveEnabled;
    shown.autoSaveTime.value = this.#saving.autoSaveTime;
  }
}

const readSaving = () => Services.corvanePluginService.getPanelSettings(SAVING) as SaveSettings;

Services.addFactory('preferencesService', () => {
  let preferences: Preferences | undefined;
  let panel: PreferencesPanel | undefined;

  const load = (): Preferences => {
    if (preferences) return preferences;
    preferences = readPreferences(Services.corvanePluginService.getPanelSettings(PANEL));
    Services.eventManagerService.defaultContentStorageChanged(preferences.storage);
    Services.undoRedoLogService.notifyOnUndoRedoLimitChange();
    return preferences;
  };
  const takeTheme = (themeMode: string) => {
    const loaded = load();
    const isDark = themeMode === 'dark';
    const theme = { themeMode, applyThemeModeToGrid: isDark, applyThemeModeToBackground: isDark };
    Object.assign(loaded, theme);
    showTheme(loaded);
    panel?.showChanges(theme);
  };

  const service: PreferencesService = {
    async openUserPreferencePanel() {
      panel ??= new PreferencesPanel(load());
      await panel.open();
    },
    openPreferenceDialog: () => service.openUserPreferencePanel(),
    getMaxHistoryLogLimit: () => preferences?.maxHistoryLogCount ?? LEAST_HISTORY,
    defaultStorage: () => preferences?.storage ?? 'local',
    setDefaultStorage(storage) {
      load().storage = readPreferences({ storage }).storage;
      Services.eventManagerService.defaultContentStorageChanged(service.defaultStorage());
      panel?.showChanges({ storage: service.defaultStorage() });
    },
    toggleLightMode: () => takeTheme(load().themeMode === 'dark' ? 'light' : 'dark'),
    setDarkGrid(isDark) {
      changePreference(load(), 'applyThemeModeToGrid', isDark);
      panel?.showChanges({ applyThemeModeToGrid: isDark });
    },
    storeTheme() {
      const { corvanePluginService: settings } = Services;
      const { themeMode, applyThemeModeToGrid, applyThemeModeToBackground } = load();
      const theme = { themeMode, applyThemeModeToGrid, applyThemeModeToBackground };
      settings.setPanelSettings(PANEL, { ...settings.getPanelSettings(PANEL), ...theme });
    },
    async applicationSettingsLoaded() {
      showTheme(load());
    },
    performUnsavedDataRecoveryOnStartup: () => preferences?.recoverUnsavedDataOnStartup ?? true,
    async loadNewProjects(_units, themeMode) {
      if (themeMode !== 'light' && themeMode !== 'dark') return;
      takeTheme(themeMode);
      service.storeTheme();
    },
    getPreferencesSettings: () => preferences,
    closePanel: () => panel?.hide(),
  };
  return service;
});
