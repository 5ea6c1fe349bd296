/*
 * Carries out clicks in the selection widget, or warns the user why nothing happens. Each action
 * looks up its services at the moment of the click and checks, as far as they matter to it, the
 * playing tutorial, the number of selected objects and the tool at work. What gets through goes on
 * to the region selection service or the commands manager, and some actions also report to the
 * tutorial recorder or player.
 */
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { RegionPickingModeName } from '../../tools/regionPickingModes';
import type { FacePickingKind } from '../regionSelectionService';
import { WIDGET_MODES } from './widgetModes';

const countSelected = () => Services.threejsService.getSelectedObjects().length;

export function requestMode(mode: RegionPickingModeName, kind?: FacePickingKind): void {
  const { tutorialModeService: player, tutorialRecordService: recorder, regionSelectionService } = Services;
  if (player.isTutorialMode() && !player.isPickingModeChangeAvailable(mode)) {
    warn('messages/tutorials/pickingModeBlockedByTutorial');
    return;
  }
  // The result is not read here, so the recorder below is called for 'findObject' whether or not
  // the mode did change.
  regionSelectionService.trySetPickingMode(mode, true, kind);
  if (mode === 'findObject' && recorder.getTutorialRecordingStatus()) recorder.forceRecordPickingModeChange();
}

/** While no mode can be chosen, the list still says what is counted. */
export function chooseCountedKind(kind: FacePickingKind): void {
  const { tutorialModeService: player, tutorialRecordService: recorder, regionSelectionService } = Services;
  // The playing tutorial is asked about first, so its warning wins over the one for recording.
  // Outside both, the kind may change even with nothing selected.
  if (countSelected() === 0 && player.isTutorialMode()) warn('messages/tutorials/optionBlockedByTutorial');
  else if (countSelected() === 0 && recorder.getTutorialRecordingStatus()) warn('messages/noSelectedObject');
  else regionSelectionService.setActiveMaterialPolygonFaceMode(kind);
}

function askToFinishTool(): void {
  const { toolsAPI } = Services;
  const values = { toolName: toolsAPI.activeToolName() };
  if (toolsAPI.dynamicTransform.chosen()) warn('messages/pleaseFinalizeOrCancelDynamic', values);
  else warn('messages/pleaseFinalizeOrCancel', values);
}

export function explainWhyDisabled(): void {
  const { toolsAPI } = Services;
  // The first reason that fits is the one told, so the selection is checked before the tools. When
  // none fits, no message appears.
  if (countSelected() === 0) warn('messages/noSelectedObject');
  else if (countSelected() > 1) warn('messages/selectOnly1Object');
  else if (toolsAPI.complexTransform.chosen()) askToFinishTool();
  else if (toolsAPI.activeTool()?.isPauseActivePickingModeOnActivation()) {
    warn('messages/pleaseFinalize', { toolName: toolsAPI.activeToolName() });
  }
}

export function openSettings(): void {
  const { tutorialModeService: player, tutorialRecordService: recorder, toolsAPI, regionSelectionService } = Services;
  if (toolsAPI.complexTransform.chosen()) {
    askToFinishTool();
    return;
  }
  if (player.isTutorialMode() && !player.isButtonPressAvailable('selectionSettings')) {
    warn('messages/tutorials/panelOpenBlockedByTutorial');
    return;
  }
  // With 'findEdge' active this runs 'edgeSelectionSettings'. A mode without a command, such as
  // 'findPart', leads to the request to choose a mode instead.
  const { command } = WIDGET_MODES[regionSelectionService.getActivePickingModeName()];
  if (command) Services.commandsManager.tryUseCommand(`${command}Settings`, 'selectionCube');
  else warn('messages/chooseSelectionMode');
  if (recorder.getTutorialRecordingStatus()) {
    const purpose = 'open the Advanced Selection tools';
    recorder.recordPressButton(
      'selectionSettings',
      'the gear icon',
      purpose,
      undefined,
      'regionSelection',
      undefined,
      true,
    );
  }
  // The step is validated last, after the early returns above, so a click that was turned away
  // does not count for the tutorial.
  if (player.isTutorialMode()) player.validateButtonPress('selectionSettings');
}
