/*
 * Registers the 'material' tool: which selections it accepts, what is blocked or allowed while it
 * is in use, the service that implements it, its template, and the further names under which it is
 * known.
 */
import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Rendering, SelectionFilters, SelectionRestrictions }: ToolsAPI): void {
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
    .setUITemplate('~currentDeployment/modules/material/templates/material.html', true)
    .declareAliases('colour', 'texture', 'paint');
}
