import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Selection, SelectionFilters, SelectionRestrictions }: ToolsAPI): void {
  Selection.addTool('cubeSelection')
    .forSelection(SelectionFilters.oneObject, SelectionRestrictions.allowRegions)
    .blockSelectionChanges()
    .blockRegionSelectionChanges()
    .blockVisibilityModeChanges()
    .blockRenderingModeChanges()
    .blockGPUSelection()
    .setCameraFullSupportMode(true)
    .implementWith('cubeSelectionToolService')
    .assignHotkey('cubeSelection')
    .setUITemplate('~currentDeployment/modules/selection/templates/cube-selection.html', true)
    .declareAliases('box selection');
}
