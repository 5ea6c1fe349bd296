import type { ToolsAPI } from '../toolsAPI';

const MODULES = '~currentDeployment/modules';

/** Tools that colour and project the scene. */
export function declareTools(toolsAPI: ToolsAPI): void {
  const { Rendering, Toolkit, SelectionFilters, SelectionRestrictions, ApplyBasedToolsRelations } = toolsAPI;

  Rendering.addTool('material')
    .forSelection(SelectionFilters.notEmpty, SelectionRestrictions.meshOrPolygonsOrFaces)
    .enableViewportAmountLock()
    .blockGPUSelection()
    .blockVisibilityModeChanges()
    .blockSelectionChanges()
    .blockRegionSelectionChanges()
    .setCameraFullSupportMode(true)
    .blockDND()
    .ignoreSelectionClearing()
    .allowAnimationRecording()
    .implementWith('materialSectionService')
    .setUITemplate(`${MODULES}/material/templates/material.html`, true)
    .declareAliases('colour', 'texture', 'paint');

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
