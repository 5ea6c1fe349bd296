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
  return hotKeys
    .filter(({ description }) => description)
    .map(({ description, hotKeyName }) => ({ shortcut: hotKeyName, name: description, icon: '' }));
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
