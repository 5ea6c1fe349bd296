import { Services } from '../../core/services';

const ON_DARK = { lines: 0x888888, preview: 0xdddddd };
const ON_LIGHT = { lines: 0x444444, preview: 0x000000 };

/** Of new sketches, and of what is not drawn yet: both are to be seen on the background. */
export function readSketchColors(): { lines: number; preview: number } {
  const { themeMode, darkThemeToBackground } = Services.mainService.getGridThemeSettings();
  return themeMode === 'dark' && darkThemeToBackground ? ON_DARK : ON_LIGHT;
}
