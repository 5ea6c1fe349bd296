import { Color } from 'three';
import { PLAIN_LINE_COLOR, PLAIN_LINES } from '../../../kernel/base/constants';
import { ImageMaps } from '../../../kernel/materials/imageMaps';
import type { NotificationsManager } from '../../core/notificationsManager';
import { Services } from '../../core/services';
import type { MainService } from '../mainService';
import type { SceneGraph } from '../sceneGraph';
import type { SceneState } from '../sceneState';

const DARK_BACKGROUND = 0x2b2b2b;
const LIGHT_BACKGROUND = 0xffffff;

export function showBackground(graph: SceneGraph, state: SceneState, notifications: NotificationsManager) {
  const { main, helpers } = graph;
  const updateBackgroundDarkMode = (forceLight?: boolean) => {
    const { grid } = graph;
    const dark = grid.getThemeMode() === 'dark' && grid.getIsDarkThemeToBackground() && forceLight !== true;
    globalThis.document?.body.classList.toggle('dark-theme-background-mode', !dark);
    PLAIN_LINE_COLOR.set(dark ? PLAIN_LINES.onDark : PLAIN_LINES.onLight);
    if (main.background instanceof Color) {
      main.background.set(dark ? DARK_BACKGROUND : LIGHT_BACKGROUND);
      if (state.complete) Services.rendererService.renderer.setClearColor(main.background, 1);
    }
    grid.updateBackgroundDarkMode();
  };
  const showEnvironment = (warnWhenHidden: boolean) => {
    const map = ImageMaps.environmentData[ImageMaps.environmentMap[helpers.currentEnvironmentMapName]]?.map;
    if (helpers.environmentMapEnabled && helpers.environmentMapVisible && map) {
      main.background = map;
      return;
    }
    if (warnWhenHidden && helpers.environmentMapEnabled && !helpers.environmentMapVisible) {
      notifications.warning('Environment Map will not be visible in Orthographic Camera Mode');
    }
    main.background = new Color(0x000000);
    updateBackgroundDarkMode();
  };
  return {
    updateBackgroundDarkMode,
    toggleEnvironmentMaps({ environmentMapUsed, currentEnvironmentMapName }, warnWhenHidden) {
      helpers.environmentMapEnabled = environmentMapUsed;
      helpers.currentEnvironmentMapName = currentEnvironmentMapName;
      showEnvironment(warnWhenHidden === true);
    },
    toggleEnvironmentMapVisibility(visible) {
      helpers.environmentMapVisible = visible;
      showEnvironment(true);
    },
    updateGridDarkMode(forceLight, reset) {
      const { grid } = graph;
      const dark = grid.getThemeMode() === 'dark' && grid.getIsDarkThemeToGrid() && forceLight !== true;
      grid.updateGridDarkMode(forceLight, reset);
      graph.transformations._ruler.updateThemeColor(dark);
      graph.selectionBox.showTheme(dark);
    },
    getGridThemeSettings: () => ({
      themeMode: graph.grid.getThemeMode(),
      darkThemeToBackground: graph.grid.getIsDarkThemeToBackground(),
      darkThemeToGrid: graph.grid.getIsDarkThemeToGrid(),
    }),
  } satisfies Partial<MainService>;
}
