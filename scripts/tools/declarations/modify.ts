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
    .setUITemplate(`${MODULES}/roundObject/templates/roundObject.html`, true)
    .declareAliases('subdivide', 'smooth');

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
    .setUITemplate(`${MODULES}/simplify/templates/simplify.html`, true)
    .declareAliases('decimate', 'reduce');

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
