import { Services } from '../core/services';
import type { StorageId } from '../storage/storedContent';

/** The user's preferences. */
interface PendingPreferences {
  applicationSettingsLoaded(): Promise<void>;
  /** How many steps can be undone. */
  getMaxHistoryLogLimit(): number;
  /** Where new content goes. */
  defaultStorage(): StorageId;
  /** Takes over the theme of a new project. */
  loadNewProjects(units: string | undefined, themeMode: string | undefined): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    preferencesService: PendingPreferences;
  }
}

Services.addFactory('preferencesService', () => ({
  applicationSettingsLoaded: async () => {},
  getMaxHistoryLogLimit: () => 20,
  defaultStorage: () => 'local',
  loadNewProjects: async () => {},
}));
