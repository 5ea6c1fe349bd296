import { Services } from '../core/services';
import { performGated } from '../tools/tutorialGate';

/** A command's button as tutorials know it. */
export interface TutorialButton {
  id: string;
  name: string;
  /** What the command is named in the warning of a tutorial that doesn't ask for it. */
  action: string;
  purpose: string;
  hotKeyId?: string;
  category: string | (() => string);
  menu?: string;
  /** The step belongs to what was done before it in the same panel. */
  joinsGroup?: boolean;
}

/** Runs a command unless a playing tutorial wants something else; a recorded one gets it as a step. */
export function pressButton<Result>(button: TutorialButton, perform: () => Result): Promise<Result | undefined> {
  const { id, name, purpose, hotKeyId, category, menu, joinsGroup } = button;
  return performGated<Result>({
    isExpected: (player) => player.isButtonPressAvailable(id),
    warning: 'messages/tutorials/actionBlockedByTutorial',
    warningValues: { action: button.action },
    perform,
    report: (player) => player.validateButtonPress(id),
    record(recorder) {
      const hotKey = hotKeyId && Services.hotKeysService.getHotkeyTextById(hotKeyId);
      const group = typeof category === 'string' ? category : category();
      recorder.recordPressButton(id, name, purpose, hotKey, group, menu, joinsGroup);
    },
  });
}

/** Tells the user when a tutorial plays that asks for something else. */
export function isRefusedByTutorial({ id, action }: Pick<TutorialButton, 'id' | 'action'>): boolean {
  const { tutorialModeService: player, notificationsManager, localizationService } = Services;
  if (!player.isTutorialMode() || player.isButtonPressAvailable(id)) return false;
  const message = localizationService.tryResolveTemplateString('messages/tutorials/actionBlockedByTutorial', {
    action,
  });
  notificationsManager.warning(message);
  return true;
}

export function isAskedByTutorial(buttonId: string): boolean {
  const { tutorialModeService } = Services;
  return tutorialModeService.isTutorialMode() && tutorialModeService.isButtonPressAvailable(buttonId);
}

/** A warning from the dictionary that names the tool in the way. */
export function warnAboutTool(key: string, toolName: string | undefined): void {
  const { localizationService, notificationsManager } = Services;
  notificationsManager.warning(localizationService.tryResolveTemplateString(key, { toolName }));
}
