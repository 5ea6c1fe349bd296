import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Utilities, SelectionFilters, SelectionRestrictions }: ToolsAPI): void {
  Utilities.addTool('loft')
    .forSelection(SelectionFilters.notEmpty, SelectionRestrictions.allowRegions)
    .confirmSelectionClearing()
    .blockGPUSelection()
    .blockSelectionChanges()
    .blockVisibilityModeChanges()
    .implementWith('loftService')
    .assignContext('toolkit-complex')
    .assignToolbarName('Tools')
    .assignHotkey('loft')
    .setUITemplate('~currentDeployment/modules/tools/loft/templates/loft.html', true)
    .declareAliases('skin', 'surface');
}
