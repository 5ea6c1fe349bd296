import { Services } from '../core/services';

/** The user's preferences. */
interface PendingPreferences {
  applicationSettingsLoaded(): Promise<void>;
  /** How many steps can be undone. */
  getMaxHistoryLogLimit(): number;
}

declare module '../core/services' {
  interface ServiceMap {
    preferencesService: PendingPreferences;
  }
}

Services.addFactory('preferencesService', () => ({
  applicationSettingsLoaded: async () => {},
  getMaxHistoryLogLimit: () => 20,
}));
