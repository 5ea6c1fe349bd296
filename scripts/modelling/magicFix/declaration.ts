import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools(toolsAPI: ToolsAPI): void {
  const { Toolkit, SelectionFilters, SelectionRestrictions, ApplyBasedToolsRelations } = toolsAPI;
  const declareMagicFix = (id: string) =>
    Toolkit.addTool(id)
      .setApplyBasedToolRelation(ApplyBasedToolsRelations.BlockApplyBasedTools)
      .confirmSelectionClearing()
      .enableRegionSelectionClearingOnActivation(true)
      .blockVisibilityModeChanges()
      .blockSelectionChanges()
      .blockGPUSelection()
      .blockRenderingModeChanges()
      .confirmAnimationReseting()
      .confirmDrawingResetting()
      .removeDimensionAtToolFinalization()
      .hideSelectedObjectsDimensions()
      .implementWith('magicFixService')
      .assignContext('toolkit-complex')
      .assignToolbarName('Tools')
      .assignHotkey(id)
      .setUITemplate('~currentDeployment/modules/tools/magicFix/templates/magicFix.html', true);
  declareMagicFix('magicFix').forSelection(SelectionFilters.oneObject).declareAliases('repair', 'voxel', 'remesh');
  declareMagicFix('magicBlocks')
    .forSelection(SelectionFilters.oneObject, SelectionRestrictions.withoutProfiles)
    .declareAliases('bricks', 'voxel');
}
