import type { ToolsAPI } from '../toolsAPI';

const MODULES = '~currentDeployment/modules';

/** Tools that project the scene. */
export function declareTools(toolsAPI: ToolsAPI): void {
  const { Toolkit, SelectionFilters, SelectionRestrictions, ApplyBasedToolsRelations } = toolsAPI;

  Toolkit.addTool('projections')
    .forSelection(SelectionFilters.notEmpty, SelectionRestrictions.withoutProfiles)
    .setApplyBasedToolRelation(ApplyBasedToolsRelations.BlockApplyBasedTools)
    .noSaveConfirmationRequired()
    .blockWhenTutorialRecording()
    .blockVisibilityModeChanges()
    .blockDND()
    .implementWith('projectionsService')
    .setUITemplate(`${MODULES}/projections/templates/projections.html`, true)
    .declareAliases('drawing sheet', '2D', 'blueprint')
    .confirmDrawingResetting();
}
