import type { ToolsAPI } from '../toolsAPI';

const MODULES = '~currentDeployment/modules';

/** Tools that sweep whole objects. */
export function declareTools(toolsAPI: ToolsAPI): void {
  const { Toolkit, SelectionFilters, SelectionRestrictions } = toolsAPI;

  Toolkit.addTool('followPath')
    .forSelection(SelectionFilters.twoObjects, SelectionRestrictions.needsProfile)
    .confirmSelectionClearing()
    .blockGPUSelection()
    .blockSelectionChanges()
    .blockVisibilityModeChanges()
    .blockRenderingModeChanges()
    .implementWith('followPathService')
    .assignContext('toolkit-complex')
    .assignToolbarName('Tools')
    .assignHotkey('followPath')
    .setUITemplate(`${MODULES}/tools/followPath/templates/followPath.html`, true)
    .declareAliases('sweep', 'pipe');
}
