import { type ServiceMap, Services } from '../core/services';
import { text } from '../core/texts';
import type { StorageActivityLevel } from '../storage/defaultStorageService';
import { type DataItemToken, KnownStorageIdentifiers } from '../storage/storedContent';
import { findLeftOut } from './pageGuard';

const HOUR = 3_600_000;
const MINUTE = 60_000;
const SECOND = 1000;
const REFRESH_INTERVAL = 500;
const LISTENERS = ['defaultStorageService', 'storage-activity-monitor'] as const;

/** What the header shows of how the current project stands with its storage. */
interface ActivityIndicatorModel {
  online: boolean;
  offline: boolean;
  haveScene: boolean;
  sceneSavedBefore: boolean;
  hasUnsavedChanges: boolean;
  savingChangesNow: boolean;
  hasPendingChanges: boolean;
  showAutoSaveTimer: boolean;
  showManualSaveButton: boolean;
  showSavedChanges: boolean;
  showAutoSaveDisabled: boolean;
  /** The last activity level. */
  level: number;
  storageStateText: string;
  currentProject: string;
  readonly activityLevels: { level: number; reached: boolean }[];
  saveChangesManually(): Promise<unknown>;
  afterShown(): void;
  beforeHide(): void;
}

interface StorageActivityMonitor {
  getActivityIndicatorModel(): ActivityIndicatorModel;
}

declare module '../core/services' {
  interface ServiceMap {
    storageActivityMonitor: StorageActivityMonitor;
  }
}

const count = (number: number, unit: string) => `${number} ${unit}${number === 1 ? '' : 's'}`;

export function describeTimeLeft(milliseconds: number): string {
  const [hours, minutes, seconds] = [HOUR, MINUTE, SECOND].map((unit) => Math.trunc(milliseconds / unit)) as [
    number,
    number,
    number,
  ];
  if (hours > 0) return `Auto-save in about ${count(hours, 'hour')}`;
  if (minutes > 0) return `Auto-save in about ${count(minutes, 'minute')}`;
  if (seconds > 0) return `Auto-save in ${count(seconds, 'second')}`;
  return 'Auto-save in a moment';
}

/** The desktop program may keep projects on this computer: then no network is needed to save them. */
function isStorageHere(references: ServiceMap['referencesManager']): boolean {
  const { hostname } = new URL(references.resolvePrefixedUrl('~api/'), globalThis.location.href);
  return /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname);
}

function nameLeftOut(): string | undefined {
  const areSettingsStored = Services.corvanePluginService.areSettingsStored();
  return findLeftOut()?.name ?? (areSettingsStored ? undefined : text('ui/saving-indicator/settings'));
}

function createModel(): ActivityIndicatorModel {
  const { defaultStorageService, networkMonitor, localizationService, undoRedoLogService, referencesManager } =
    Services;
  let interval: ReturnType<typeof setInterval> | undefined;

  function setOnline(online: boolean): void {
    model.online = online || isStorageHere(referencesManager);
    model.offline = !model.online;
  }

  function chooseText({ nextAutoSaveTime }: StorageActivityLevel, hasPending: boolean, leftOut?: string): string {
    const { offline, savingChangesNow, hasUnsavedChanges, showAutoSaveDisabled, showAutoSaveTimer } = model;
    if (offline) return text('ui/saving-indicator/offline');
    if (savingChangesNow || (hasPending && hasUnsavedChanges)) return text('ui/saving-indicator/saving-changes-now');
    if (hasPending) return text('ui/saving-indicator/preparing-changes');
    if (!hasUnsavedChanges) {
      return leftOut
        ? text('ui/saving-indicator/allElseSaved', { name: leftOut })
        : text('ui/saving-indicator/all-changes-saved');
    }
    if (showAutoSaveDisabled) return text('ui/saving-indicator/autoSaveDisabled');
    if (!showAutoSaveTimer) return model.storageStateText;
    if (!nextAutoSaveTime) return 'Load or save project first';
    return describeTimeLeft(nextAutoSaveTime.getTime() - Date.now());
  }

  function refresh(level: StorageActivityLevel): void {
    const { activityLevel, pendingChangesCount, unsavedChangesCount, autoSaveEnabled } = level;
    if (activityLevel !== model.level) {
      model.level = activityLevel;
      for (const step of model.activityLevels) step.reached = activityLevel >= step.level;
    }
    const isSaving = activityLevel > 0;
    const isUnsaved = model.sceneSavedBefore && unsavedChangesCount > 0;
    const hasPending = pendingChangesCount > 0;
    const leftOut = model.sceneSavedBefore ? nameLeftOut() : undefined;
    model.savingChangesNow = isSaving;
    model.hasUnsavedChanges = isUnsaved;
    model.showAutoSaveTimer = model.sceneSavedBefore && !isSaving;
    model.showAutoSaveDisabled = !autoSaveEnabled && !isSaving && isUnsaved;
    model.showManualSaveButton = isUnsaved && !isSaving && !model.offline;
    model.showSavedChanges = !isUnsaved && !isSaving && !model.offline && !leftOut;
    if (hasPending !== model.hasPendingChanges) model.hasPendingChanges = hasPending && !isSaving;
    model.storageStateText = chooseText(level, hasPending, leftOut);
  }

  function refreshNow(): void {
    setOnline(networkMonitor.isOnline());
    refresh(defaultStorageService.getStorageActivityLevel());
  }

  function followScene(token: DataItemToken | null): void {
    model.haveScene = Boolean(token);
    model.sceneSavedBefore = Boolean(token) && token?.storage !== KnownStorageIdentifiers.UnsavedScene;
    refreshNow();
  }

  const model: ActivityIndicatorModel = {
    online: true,
    offline: false,
    haveScene: false,
    sceneSavedBefore: false,
    hasUnsavedChanges: false,
    savingChangesNow: false,
    hasPendingChanges: false,
    showAutoSaveTimer: false,
    showManualSaveButton: false,
    showSavedChanges: false,
    showAutoSaveDisabled: false,
    level: 0,
    storageStateText: '',
    currentProject: localizationService.tryResolveString('messages/currentProject'),
    activityLevels: [1, 2, 3, 4, 5].map((level) => ({ level, reached: false })),
    saveChangesManually: () => Services.sceneService.saveProject(),
    afterShown() {
      undoRedoLogService.getCurrentSceneChangeCallbacks().add(followScene);
      followScene(undoRedoLogService.getCurrentSceneToken());
      defaultStorageService.monitorStorageActivity(refresh);
      networkMonitor.addOnlineStateChangeListener(LISTENERS[1], setOnline);
      interval ??= setInterval(refreshNow, REFRESH_INTERVAL);
    },
    beforeHide() {
      for (const name of LISTENERS) networkMonitor.removeOnlineStateChangeListener(name, setOnline);
      defaultStorageService.stopStorageActivityMonitoring(refresh);
      undoRedoLogService.getCurrentSceneChangeCallbacks().remove(followScene);
      clearInterval(interval);
      interval = undefined;
    },
  };
  setOnline(networkMonitor.isOnline());
  networkMonitor.addOnlineStateChangeListener(LISTENERS[0], setOnline);
  return model;
}

Services.addFactory('storageActivityMonitor', () => ({ getActivityIndicatorModel: createModel }));
