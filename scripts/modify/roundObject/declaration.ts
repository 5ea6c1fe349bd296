import type { ToolsAPI } from '../../tools/toolsAPI';
import { changesShape } from '../changesShape';

export function declareTools(toolsAPI: ToolsAPI): void {
  const { Toolkit, SelectionFilters, SelectionRestrictions, ApplyBasedToolsRelations } = toolsAPI;
  changesShape(Toolkit.addTool('roundCorners'))
    .forSelection(SelectionFilters.notEmpty, SelectionRestrictions.oneTypeObjects)
    .setComplexityLimit(81_250)
    .setApplyBasedToolRelation(ApplyBasedToolsRelations.BlockApplyBasedTools)
    .blockVisibilityModeChanges()
    .blockSelectionChanges()
    .blockRegionSelectionChanges()
    .blockGPUSelection()
    .implementWith('subdivisionService')
    .assignHotkey('roundCorners')
    .setUITemplate('~currentDeployment/modules/modify/roundObject/templates/roundObject.html', true)
    .declareAliases('subdivide', 'smooth');
}
