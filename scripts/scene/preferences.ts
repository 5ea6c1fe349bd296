import type { PanelSettings } from '../core/loading/corvanePluginService';

/** The preferences that the scene follows. */
export interface ScenePreferences {
  /** The text "true" means inches. */
  changeUnits: unknown;
  themeMode: string;
  applyThemeModeToGrid: boolean;
  applyThemeModeToBackground: boolean;
  changeGizmoSize: string;
  changeHelperSize: string;
  showPositionAndSize: boolean;
  inverseMouseclickBehavior: boolean;
  enableMultipleObjectsHotkey: boolean | string;
  /** Six hexadecimal digits. */
  selectionColor: string;
  highlightColor: string;
  wireframeColor: string;
  backFaceColor: string;
}

const HEX = /^#?[\da-f]{6}$/i;

/** Stored settings are outside input: what is missing or of the wrong kind gets a value that works. */
export function readScenePreferences(settings: PanelSettings): ScenePreferences {
  const text = (name: string, otherwise: string) => {
    const value = settings[name];
    return typeof value === 'string' && value ? value : otherwise;
  };
  const color = (name: string, otherwise: string) => {
    const value = text(name, otherwise);
    return HEX.test(value) ? value : otherwise;
  };
  const multipleObjects = settings.enableMultipleObjectsHotkey;
  return {
    changeUnits: settings.changeUnits,
    themeMode: text('themeMode', 'dark'),
    applyThemeModeToGrid: settings.applyThemeModeToGrid === true,
    applyThemeModeToBackground: settings.applyThemeModeToBackground === true,
    changeGizmoSize: text('changeGizmoSize', 'medium'),
    changeHelperSize: text('changeHelperSize', 'medium'),
    showPositionAndSize: settings.showPositionAndSize === true,
    inverseMouseclickBehavior: settings.inverseMouseclickBehavior === true,
    enableMultipleObjectsHotkey: typeof multipleObjects === 'string' ? multipleObjects : multipleObjects === true,
    selectionColor: color('selectionColor', 'ebd32e'),
    highlightColor: color('highlightColor', 'e5735a'),
    wireframeColor: color('wireframeColor', '3790a4'),
    backFaceColor: color('backFaceColor', 'f032e6'),
  };
}
