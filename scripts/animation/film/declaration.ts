import { Services } from '../../core/services';
import type { ToolsAPI } from '../../tools/toolsAPI';

/** Tools that play and record animations. */
export function declareTools({ Toolkit, SelectionFilters }: ToolsAPI): void {
  Toolkit.addTool('playAnimation')
    .forSelection(SelectionFilters.any)
    .usableWhen(() => Services.animationToolService.isEnabled())
    .blockGPUSelection()
    .blockSelectionChanges()
    .blockRegionSelectionChanges()
    .blockVisibilityModeChanges()
    .allowAnimationRecording()
    .blockWhenTutorialRecording()
    .setCameraFullSupportMode(true)
    .implementWith('animationToolService')
    .assignContext('toolkit-complex')
    .assignToolbarName('Animation')
    .assignHotkey('playAnimation')
    .declareAliases('animate', 'movie');

  const declareRecorder = (id: string, service: 'recordAnimationToolService' | 'stopRecordingAnimationToolService') =>
    Toolkit.addTool(id)
      .usableWhen(() => Services[service].isEnabled())
      .allowAnimationRecording()
      .blockWhenTutorialRecording()
      .implementWith(service)
      .assignHotkey(id)
      .assignToolbarName('Animation');
  declareRecorder('recordAnimation', 'recordAnimationToolService').declareAliases('record');
  declareRecorder('stopRecordingAnimation', 'stopRecordingAnimationToolService').declareAliases('stop');
}
