/*
 * Declares the tool simplifyShape for a selection that isn't empty and holds objects of one type.
 * While it is open, changes to selection, visibility and rendering mode are blocked, and its work
 * goes to whatever is registered under the name simplifyService.
 */
import type { ToolsAPI } from '../../tools/toolsAPI';
import { changesShape } from '../changesShape';

export function declareTools(toolsAPI: ToolsAPI): void {
  const { Toolkit, SelectionFilters, SelectionRestrictions, ApplyBasedToolsRelations } = toolsAPI;
  changesShape(Toolkit.addTool('simplifyShape'))
    .forSelection(SelectionFilters.notEmpty, SelectionRestrictions.oneTypeObjects)
    .setApplyBasedToolRelation(ApplyBasedToolsRelations.BlockApplyBasedTools)
    .confirmSelectionClearing()
    .blockVisibilityModeChanges()
    .blockSelectionChanges()
    .blockRegionSelectionChanges()
    .blockGPUSelection()
    .blockRenderingModeChanges()
    .implementWith('simplifyService')
    .assignHotkey('simplifyShape')
    .setUITemplate('~currentDeployment/modules/modify/simplify/templates/simplify.html', true)
    .declareAliases('decimate', 'reduce');
}
