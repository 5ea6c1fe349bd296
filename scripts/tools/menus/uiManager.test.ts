import { beforeEach, expect, test, vi } from 'vitest';
import { fakeEditor, fakeService, user } from '../../../tests/fakes/editorFakes';
import { Services } from '../../core/services';
import '../../ui/code/codeService';
import './uiManager';

const editor = { selectedCount: 0 };
const keys = new Map<string, () => void>();

fakeEditor();
fakeService('codeService', {
  resolveFunction: ((reference: unknown) => (typeof reference === 'function' ? reference : () => undefined)) as never,
  compileTooltipsCollection: () => [],
});
fakeService('localizationService', {
  createTextFactory: ((text: unknown) => () => String(text ?? '')) as never,
  tryResolveTemplateString: (key, values) => [key, ...Object.values(values ?? {})].join(' '),
});
fakeService('hotKeysService', {
  getHotkeyTextById: () => '',
  registerMenuShortcut: (key, handler) => {
    keys.set(key, handler as () => void);
    return { hotKeyName: key.toUpperCase() } as never;
  },
  removeMenuShortcut: (key) => void keys.delete(String(key)),
});
fakeService('commandsManager', {});
fakeService('browserDetector', { isMobile: false });
fakeService('uiContext', editor as never);
fakeService('saveObjectsManagerService', { refreshSavedObjectsCounter: () => {} } as never);
fakeService('saveScenesManagerService', { refreshSavedScenesCounter: () => {} } as never);

globalThis.CSS ??= { escape: (text: string) => text } as typeof CSS;
const menus = Services.getService('uiManager');
menus.attachTopMenuContainer({ querySelector: () => null } as unknown as Element);
beforeEach(() => user.reset());

test('menu items lie in the tree by their path, ordered by position', () => {
  menus.createMenuItemAt('/edit', { text: 'Edit', position: 5 });
  menus.createMenuItemAt('/file', { text: 'File', position: 1 });
  menus.createMenuItemAt('/edit/copy', { text: 'Copy' });
  menus.createMenuItemAt('/edit', { id: 'cut', text: 'Cut', position: -1 });
  expect(menus.getMenuRoot().children.map(({ leafId }) => leafId)).toEqual(['file', 'edit']);
  expect(menus.getChildrenByPath('/edit')?.map(({ fullId }) => fullId)).toEqual(['/edit/cut', '/edit/copy']);
  expect(menus.getItemByPath('edit/copy')?.level).toBe(2);
  expect(menus.getItemByPath('/edit/paste')).toBeNull();
  expect(() => menus.createMenuItemAt('/edit/copy', { text: 'Again' })).toThrow('busy');
  expect(() => menus.createMenuItemAt('/view/zoom', { text: 'Zoom' })).toThrow('not found');
});

test('an item that cannot be used says so, and works by click and key once it can', () => {
  const clickHandler = vi.fn();
  const isEnabled = () => editor.selectedCount > 0;
  menus.createMenuItemAt('/object', { text: 'Object', isEnabled });
  const item = menus.createMenuItemAt('/object/mirror', { text: 'Mirror', clickHandler, hotKey: 'm' });
  menus.handleMenuClick('/object/mirror');
  keys.get('m')?.();
  expect(clickHandler).not.toHaveBeenCalled();
  expect(user.notices).toEqual(['messages/unablePerformActionInCurrentContext Mirror']);
  editor.selectedCount = 1;
  menus.getItemByPath('/object')?.refreshProperties(true);
  menus.handleMenuClick('/object/mirror');
  keys.get('m')?.();
  expect(clickHandler).toHaveBeenCalledTimes(2);
  item.handleRemoval();
  expect(keys.size).toBe(0);
});
