import type { Tool } from '../tool';
import type { ToolsAPI } from '../toolsAPI';

const MODULES = '~currentDeployment/modules/utilities';

/** Tools that measure the scene. */
export function declareTools({ Toolkit }: ToolsAPI): void {
  const declareMeasuring = (id: string): Tool =>
    Toolkit.addTool(id)
      .blockGPUSelection()
      .blockVisibilityModeChanges()
      .enableRegionSelectionClearingOnActivation(true)
      .blockSelectionChanges()
      .setCameraFullSupportMode(true)
      .implementWith(`${id}ToolService`)
      .assignToolbarName('Utilities')
      .assignHotkey(id)
      .setUITemplate(`${MODULES}/${id}/templates/${id}.html`, true);
  declareMeasuring('measurements').declareAliases('ruler', 'distance', 'angle');
  declareMeasuring('dimensions').blockWhenTutorialRecording().declareAliases('label', 'size');
}
