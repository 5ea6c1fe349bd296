import { Services } from '../../core/services';
import type { CopyForm } from './macro';

/** How tutorials call the panel. */
export const PANEL_NAME = 'Copy offsets';
const CATEGORY = 'copyObjects';

/** What a recording has to know of the panel's use so far. */
export interface CopyOffsetData {
  /** The last one that copies were made with. */
  macro: CopyForm | null;
  /** The macro was cleared or loaded since. */
  clearUsed: boolean;
}

/** The first macro is taught whole, and so is one after a clearing; any other as an edit of the last. */
export function recordCopies({ macro: last, clearUsed }: CopyOffsetData, form: CopyForm, editForm: CopyForm): void {
  const { tutorialRecordService: recorder, hotKeysService } = Services;
  if (last && !clearUsed) {
    recorder.recordMacroEdit(last, editForm, CATEGORY);
    return;
  }
  if (last) {
    recorder.recordPressToolButton('clearMacro', 'Clear', 'clear macro', CATEGORY);
    recorder.recordPressToolButton('clearPopUp', 'Clear', 'confirm macro clearing', CATEGORY);
  } else {
    const hotKey = hotKeysService.getHotkeyTextById('copyOffsetPanel');
    recorder.recordToolActivation('copyOffset', 'copyOffset', PANEL_NAME, 'Tools', hotKey, CATEGORY);
  }
  recorder.recordMacro(form, CATEGORY);
}

export function recordClosing({ macro }: CopyOffsetData): void {
  const { tutorialRecordService: recorder } = Services;
  if (macro && recorder.getTutorialRecordingStatus()) recorder.recordPanelClose(PANEL_NAME, CATEGORY);
}
