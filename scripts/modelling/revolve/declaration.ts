/*
 * Registers the revolve tool with its selection rules, limits, blocked interactions and panel
 * template. It takes one object, and the name given to implementWith must match the factory that
 * adds the service, or the tool finds no implementation.
 */
import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Toolkit, SelectionFilters, SelectionRestrictions }: ToolsAPI): void {
  Toolkit.addTool('revolve')
    .forSelection(SelectionFilters.oneObject, SelectionRestrictions.withoutVertices)
    .setComplexityLimit(1000)
    .setProfileComplexityLimit(5000)
    .blockGPUSelection()
    .blockSelectionChanges()
    .blockVisibilityModeChanges()
    .blockDND()
    .hideSelectedObjectsDimensions()
    .implementWith('revolveService')
    .assignContext('toolkit-complex')
    .assignToolbarName('Tools')
    .assignHotkey('revolve')
    .setUITemplate('~currentDeployment/modules/tools/revolve/templates/revolve.html', true)
    .declareAliases('lathe', 'rotate profile');
}
