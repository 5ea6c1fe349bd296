import type { ToolsAPI } from '../../tools/toolsAPI';
import { changesShape } from '../changesShape';

export function declareTools(toolsAPI: ToolsAPI): void {
  const { Toolkit, SelectionFilters, SelectionRestrictions } = toolsAPI;
  changesShape(Toolkit.addTool('resolution'))
    .forSelection(SelectionFilters.oneObject, SelectionRestrictions.withoutVerticesSelection)
    .enableRegionNonManifoldWarningOnActivation()
    .blockGPUSelection()
    .blockSelectionChanges()
    .blockRegionSelectionChanges()
    .blockVisibilityModeChanges()
    .blockRenderingModeChanges()
    .setCameraFullSupportMode(true)
    .implementWith('tessellationService')
    .assignHotkey('resolution')
    .setUITemplate('~currentDeployment/modules/modify/resolution/templates/resolution.html', true)
    .declareAliases('tessellate', 'density');
}
