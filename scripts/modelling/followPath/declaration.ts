/*
 * Registers the tool that moves one of two selected objects along the other, binds it to
 * followPathService, and blocks changes of selection, visibility and rendering mode as well as GPU
 * selection meanwhile.
 */
import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Toolkit, SelectionFilters, SelectionRestrictions }: ToolsAPI): void {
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
    .setUITemplate('~currentDeployment/modules/tools/followPath/templates/followPath.html', true)
    .declareAliases('sweep', 'pipe');
}
