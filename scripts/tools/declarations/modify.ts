import type { Tool } from '../tool';
import type { ToolsAPI } from '../toolsAPI';

const MODULES = '~currentDeployment/modules/modify';

/** What all tools have in common that change the shape of the selected objects. */
export const changesShape = (tool: Tool): Tool =>
  tool
    .confirmAnimationReseting()
    .confirmDrawingResetting()
    .removeDimensionAtToolFinalization()
    .hideSelectedObjectsDimensions()
    .assignContext('toolkit-complex')
    .assignToolbarName('Modify');

/** Tools that change faces, edges and corners of one object. */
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
    .setUITemplate(`${MODULES}/resolution/templates/resolution.html`, true)
    .declareAliases('tessellate', 'density');
}
