import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Transformation, SelectionFilters }: ToolsAPI): void {
  Transformation.addTool('align')
    .forSelection(SelectionFilters.notEmpty)
    .bindTransformationId('align')
    .ignoreSelectionClearing()
    .unlockWorkspaceSize()
    .setCameraFullSupportMode(true)
    .implementWith('alignToolService')
    .assignToolbarName('Transform')
    .assignHotkey('align')
    .setUITemplate('~currentDeployment/modules/utilities/align/templates/align.html', true)
    .declareAliases('line up', 'stack', 'place on');
}
