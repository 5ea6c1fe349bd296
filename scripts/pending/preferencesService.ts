import { Services } from '../core/services';

/** The user's preferences. */
interface PendingPreferences {
  applicationSettingsLoaded(): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    preferencesService: PendingPreferences;
  }
}

Services.addFactory('preferencesService', () => ({
  applicationSettingsLoaded: async () => {},
}));
