import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Utilities, SelectionFilters, SelectionRestrictions }: ToolsAPI): void {
  Utilities.addTool('bridge')
    .forSelection(SelectionFilters.notEmpty, SelectionRestrictions.allowRegions)
    .confirmSelectionClearing()
    .blockGPUSelection()
    .blockSelectionChanges()
    .blockVisibilityModeChanges()
    .confirmAnimationReseting()
    .removeDimensionAtToolFinalization()
    .implementWith('bridgeToolService')
    .assignContext('toolkit-complex')
    .assignToolbarName('Tools')
    .assignHotkey('bridge')
    .setUITemplate('~currentDeployment/modules/tools/bridge/templates/bridge.html', true)
    .declareAliases('connect', 'tunnel');
}
