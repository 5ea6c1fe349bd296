import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Utilities, SelectionFilters }: ToolsAPI): void {
  Utilities.addTool('snap')
    .forSelection(SelectionFilters.notEmpty)
    .ignoreSelectionClearing()
    .setCameraFullSupportMode(true)
    .implementWith('snapToolService')
    .assignToolbarName('Utilities')
    .assignHotkey('snap')
    .setUITemplate('~currentDeployment/modules/utilities/snap/templates/snap.html', true)
    .declareAliases('place on', 'attach', 'magnet');
}
