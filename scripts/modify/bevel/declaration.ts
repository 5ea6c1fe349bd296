import type { ToolsAPI } from '../../tools/toolsAPI';
import { changesShape } from '../changesShape';

export function declareTools(toolsAPI: ToolsAPI): void {
  const { Toolkit, SelectionFilters, DeletionModes, ApplyBasedToolsRelations } = toolsAPI;
  const declareBevel = (id: string) =>
    changesShape(Toolkit.addTool(id))
      .forSelection(SelectionFilters.oneObject)
      .setComplexityLimit(15_000)
      .withDeletionFlowMode(DeletionModes.CancelTransform)
      .setApplyBasedToolRelation(ApplyBasedToolsRelations.BlockApplyBasedTools)
      .ignoreSelectionClearing()
      .blockSelectionChanges()
      .blockRegionSelectionChanges()
      .blockGPUSelection()
      .blockRenderingModeChanges()
      .implementWith('bevelToolService')
      .assignHotkey(id)
      .setUITemplate('~currentDeployment/modules/modify/bevel/templates/bevel.html', true);
  declareBevel('chamfer').declareAliases('bevel', 'cut corners');
  declareBevel('fillet');
}
