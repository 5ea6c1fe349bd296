import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Rendering, SelectionFilters, ApplyBasedToolsRelations }: ToolsAPI): void {
  const declareRenderer = (id: string) =>
    Rendering.addTool(id)
      .forSelection(SelectionFilters.any)
      .setApplyBasedToolRelation(ApplyBasedToolsRelations.BlockApplyBasedTools)
      .blockWhenTutorialRecording()
      .blockVisibilityModeChanges()
      .blockDND()
      .implementWith('backendRendererService')
      .setUITemplate('~currentDeployment/modules/backendRenderer/templates/backendRenderer.html', true);
  declareRenderer('backendRenderer').noSaveConfirmationRequired('discardChanges').declareAliases('render', 'photo');
  declareRenderer('backendRendererBaking').declareAliases('bake', 'light map');
}
