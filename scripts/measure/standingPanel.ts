import { Services } from '../core/services';
import { warn } from '../core/texts';
import type { Tool } from '../tools/tool';
import { isTutorialPlaying } from '../tools/tutorialGate';

/** Closes the panel of a tool whose changes are made at once; rejects when a playing tutorial wants it open. */
export async function leaveTool(tool: Tool, panelTitle: string): Promise<void> {
  const { tutorialModeService: player, tutorialRecordService: recorder, toolsAPI } = Services;
  if (recorder.getTutorialRecordingStatus()) recorder.recordPanelClose(panelTitle, 'adjustPosition');
  const isPlaying = isTutorialPlaying();
  if (isPlaying && !player.isPanelCloseAvailable(panelTitle)) {
    warn('messages/tutorials/panelCloseBlockedByTutorial');
    throw false;
  }
  if (tool.isActive()) await toolsAPI.activateObjectsSelection();
  if (isPlaying) player.validatePanelClose(panelTitle);
}
