import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { BrowserWindow } from './browserWindow';
import type { ApplicationMenu, MenuItem, MenuRole, RuntimeLog } from './contracts';
import { type ShownMenus, toggleMenu } from './menuScript';
import { pageScript, WORLD } from './pageScripts';

const ROLE_LABELS: Record<MenuRole, string> = {
  quit: 'Quit',
  resetZoom: 'Actual Size',
  zoomIn: 'Zoom In',
  zoomOut: 'Zoom Out',
  toggleFullScreen: 'Toggle Full Screen',
  minimize: 'Minimize',
};
const ZOOM_STEP = 1.1;

interface MenuHost {
  quit(): void;
  /** Without a factor the page is shown in its own size again. */
  zoom(window: BrowserWindow, factor?: number): Promise<void>;
  log: RuntimeLog;
}

interface PageMenu extends ApplicationMenu {
  toggle(window: BrowserWindow): void;
  run(window: BrowserWindow, menu: number, item: number): void;
}

function labelOf(item: MenuItem): string {
  if (item === 'separator') return '';
  return 'role' in item ? ROLE_LABELS[item.role] : item.label;
}

async function toggleFullScreen(window: BrowserWindow): Promise<void> {
  await window.setState((await window.getState()) === 'fullscreen' ? 'normal' : 'fullscreen');
}

/** App windows have no menu bar, so this one shows inside the page when it is asked for. */
export function createMenu({ quit, zoom, log }: MenuHost): PageMenu {
  let menus: Parameters<ApplicationMenu['set']>[0] = [];
  const styles = readFileSync(fileURLToPath(new URL('pages/menu.css', import.meta.url)), 'utf8');
  const roles: Record<MenuRole, (window: BrowserWindow) => void | Promise<void>> = {
    quit,
    resetZoom: (window) => zoom(window),
    zoomIn: (window) => zoom(window, ZOOM_STEP),
    zoomOut: (window) => zoom(window, 1 / ZOOM_STEP),
    toggleFullScreen,
    minimize: (window) => window.setState('minimized'),
  };
  return {
    set(next) {
      menus = next;
    },
    toggle(window) {
      const shown: ShownMenus = menus.map(({ label, items }) => ({ label, items: items.map(labelOf) }));
      window.evaluate(pageScript(toggleMenu, WORLD, shown, styles)).catch(() => {});
    },
    run(window, menu, index) {
      const item = menus[menu]?.items[index];
      if (!item || item === 'separator') return;
      if ('run' in item) return item.run();
      Promise.resolve(roles[item.role](window)).catch((error) => log.error(`${labelOf(item)} failed`, error));
    },
  };
}
