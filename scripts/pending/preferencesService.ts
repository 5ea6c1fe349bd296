import { Services } from '../core/services';
import type { StorageId } from '../storage/storedContent';

/** The user's preferences. */
interface PendingPreferences {
  applicationSettingsLoaded(): Promise<void>;
  /** How many steps can be undone. */
  getMaxHistoryLogLimit(): number;
  /** Changes between the dark and the light theme, the view included. */
  toggleLightMode(): void;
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

function toggleLightMode(): void {
  const isDark = document.body.classList.toggle('dark-mode');
  const { mainService } = Services;
  const grid = mainService.getGrid();
  grid.setIsDarkThemeToGrid(isDark);
  grid.setIsDarkThemeToBackground(isDark);
  grid.setThemeMode(isDark ? 'dark' : 'light');
  mainService.updateGridDarkMode();
  mainService.updateBackgroundDarkMode();
}

Services.addFactory('preferencesService', () => ({
  toggleLightMode,
  applicationSettingsLoaded: async () => {},
  getMaxHistoryLogLimit: () => 20,
  defaultStorage: () => 'local',
  loadNewProjects: async () => {},
}));
