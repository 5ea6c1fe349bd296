import type { ToolsAPI } from '../../tools/toolsAPI';
import { changesShape } from '../changesShape';

export function declareTools({ Toolkit, SelectionFilters }: ToolsAPI): void {
  changesShape(Toolkit.addTool('addDetails'))
    .forSelection(SelectionFilters.oneObject)
    .ignoreSelectionClearing()
    .blockGPUSelection()
    .blockSelectionChanges()
    .blockRegionSelectionChanges()
    .blockVisibilityModeChanges()
    .skipRegionVisualizationUpdate()
    .implementWith('addDetailsToolService')
    .assignHotkey('addDetails')
    .setUITemplate('~currentDeployment/modules/modify/addDetails/templates/addDetails.html', true)
    .declareAliases('edge', 'vertex', 'loop cut');
}
