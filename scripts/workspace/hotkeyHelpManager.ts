import { Services } from '../core/services';

/** Lists the hot keys that work everywhere. */
export interface HotkeyHelpManager {
  openHotkeyHelpPopup(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    hotkeyHelpManager: HotkeyHelpManager;
  }
}

interface ListedHotKey {
  shortcut: string;
  name: string;
  icon: string;
}

function listHotKeys(): ListedHotKey[] {
  const hotKeys = Object.values(Services.hotKeysService.getGlobalHotKeys());
  const listed = hotKeys
    .filter(({ description }) => description)
    .map(({ description, hotKeyName }) => ({ shortcut: hotKeyName, name: description, icon: '' }));
  // Two keys of the table can be one on this system, such as "mod" and "ctrl".
  return [...new Map(listed.map((one) => [`${one.shortcut} ${one.name}`, one])).values()];
}

Services.addFactory('hotkeyHelpManager', () => {
  let hotkeys: ListedHotKey[] | undefined;
  return {
    openHotkeyHelpPopup() {
      hotkeys ??= listHotKeys();
      Services.dialogsHelper.openCustomDialog({
        modalId: 'hotkey-help',
        backdrop: false,
        keyboard: true,
        templateUrl: 'hotkey-help-modal.html',
        model: { hotkeys },
      });
    },
  };
});
