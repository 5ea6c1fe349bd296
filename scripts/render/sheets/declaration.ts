import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools(toolsAPI: ToolsAPI): void {
  const { Toolkit, SelectionFilters, SelectionRestrictions, ApplyBasedToolsRelations } = toolsAPI;
  Toolkit.addTool('projections')
    .forSelection(SelectionFilters.notEmpty, SelectionRestrictions.withoutProfiles)
    .setApplyBasedToolRelation(ApplyBasedToolsRelations.BlockApplyBasedTools)
    .noSaveConfirmationRequired('saveChanges')
    .blockWhenTutorialRecording()
    .blockVisibilityModeChanges()
    .blockDND()
    .implementWith('projectionsService')
    .setUITemplate('~currentDeployment/modules/projections/templates/projections.html', true)
    .declareAliases('projections', '2D', 'blueprint', 'PDF');
}
