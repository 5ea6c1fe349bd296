import type { ToolsAPI } from '../../tools/toolsAPI';
import { changesShape } from '../changesShape';

export function declareTools(toolsAPI: ToolsAPI): void {
  const { Toolkit, SelectionFilters, SelectionRestrictions, ApplyBasedToolsRelations } = toolsAPI;
  changesShape(Toolkit.addTool('manifold'))
    .forSelection(SelectionFilters.oneObject, SelectionRestrictions.allowRegions)
    .setApplyBasedToolRelation(ApplyBasedToolsRelations.BlockApplyBasedTools)
    .blockVisibilityModeChanges()
    .blockSelectionChanges()
    .blockGPUSelection()
    .implementWith('manifoldService')
    .assignHotkey('addVolume')
    .setUITemplate('~currentDeployment/modules/modify/addThickness/templates/addThickness.html', true)
    .declareAliases('thicken', 'shell', 'add volume');
}
