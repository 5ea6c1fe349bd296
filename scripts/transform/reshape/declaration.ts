/*
 * Registers the reshape tool, for a selection of one object, through one chain of calls that names
 * its implementing service, command, template and aliases; it takes effect when declareTools is
 * given the tools API.
 */
import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Transformation, SelectionFilters }: ToolsAPI): void {
  Transformation.addTool('reshape')
    .forSelection(SelectionFilters.oneObject)
    .bindTransformationId('reshape', true)
    .allowAnimationRecording()
    .blockWhenTutorialRecording()
    .ignoreSelectionClearing()
    .unlockWorkspaceSize()
    .setCameraFullSupportMode(true)
    .implementWith('transformationsService')
    .assignToolbarName('Transform')
    .setCommandId('transformationReshape')
    .setUITemplate('~currentDeployment/modules/transformation/templates/reshape.html', true)
    .declareAliases('circle', 'straighten', 'outline');
}
