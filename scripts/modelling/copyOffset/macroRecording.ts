import { Services } from '../../core/services';
import { readWorkspace } from '../../tools/parameters/macroWorkspace';
import type { CopyForm, CopyOffsetMacro } from './macro';

/** How tutorials call the panel. */
export const PANEL_NAME = 'Copy offsets';
const CATEGORY = 'copyObjects';

/** What a recording has to know of the panel's use so far. */
export interface CopyOffsetData {
  /** As the lesson has left it after the last copies. */
  macro: CopyForm | null;
  /** The macro was cleared or loaded since. */
  clearUsed: boolean;
}

function recordWhole(form: CopyForm, isFirst: boolean): void {
  const { tutorialRecordService: recorder, hotKeysService } = Services;
  if (isFirst) {
    const hotKey = hotKeysService.getHotkeyTextById('copyOffsetPanel');
    recorder.recordToolActivation('copyOffset', 'copyOffset', PANEL_NAME, 'Tools', hotKey, CATEGORY);
  } else {
    recorder.recordPressToolButton('clearMacro', 'Clear', 'clear macro', CATEGORY);
    recorder.recordPressToolButton('clearPopUp', 'Clear', 'confirm macro clearing', CATEGORY);
  }
  recorder.recordMacro(form, CATEGORY);
}

/**
 * The first macro is taught whole, and so is one after a clearing; any other as an edit of the last. Answers what the
 * lesson has told by then.
 */
export function recordCopies({ macro: last, clearUsed }: CopyOffsetData, macro: CopyOffsetMacro): CopyOffsetData {
  const known = clearUsed ? null : last;
  const form = known ? macro.toEditForm(readWorkspace()) : macro.toCopyForm(readWorkspace());
  if (known) Services.tutorialRecordService.recordMacroEdit(known, form, CATEGORY);
  else recordWhole(form, !last);
  for (const step of macro.steps) step.isTaught = step.isUsed || (!!known && step.isTaught);
  return { macro: { ...form, steps: form.steps.filter(({ removed }) => !removed) }, clearUsed: false };
}

export function recordClosing({ macro }: CopyOffsetData): void {
  const { tutorialRecordService: recorder } = Services;
  if (macro && recorder.getTutorialRecordingStatus()) recorder.recordPanelClose(PANEL_NAME, CATEGORY);
}
