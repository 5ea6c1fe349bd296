import { Services } from '../core/services';

const LEFT = 1;
const RIGHT = 3;

/** Which button selects, and whether a pick adds to the selection; follows the preferences and the keyboard. */
export class ClickPreferences {
  isInverted: boolean;
  /** A plain pick replaces the selection, and Shift adds to it. */
  multi: boolean;
  isShiftDown = false;

  constructor(owner: string) {
    const { eventManagerService: events, corvanePluginService, hotKeysService } = Services;
    const preferences = corvanePluginService.getPanelSettings('preferences');
    this.isInverted = preferences.inverseMouseclickBehavior === true;
    this.multi = preferences.enableMultipleObjectsHotkey === 'true';
    const subscriber = events.getSubscriber(owner);
    events.Preferences.InverseMouseclickBehaviorChanged.subscribe(subscriber, (isInverted) => {
      this.isInverted = isInverted === true;
    });
    events.Central.EnableMultipleObjectsHotkeyChanged.subscribe(subscriber, (value) => {
      this.multi = String(value) === 'true';
    });
    hotKeysService.subscribeForModifiersChanges(({ shift }) => {
      this.isShiftDown = shift;
    });
  }

  get selectionButton(): number {
    return this.isInverted ? RIGHT : LEFT;
  }

  get marqueeButton(): number {
    return this.isInverted ? LEFT : RIGHT;
  }
}
