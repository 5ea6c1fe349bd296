import type { ToolsAPI } from '../../tools/toolsAPI';
import { opensPanel } from '../declaring';

export function declareTools({ Utilities, SelectionFilters }: ToolsAPI): void {
  opensPanel(Utilities.addTool('cutWithPlane'))
    .forSelection(SelectionFilters.oneObject)
    .enableRegionSelectionClearingOnActivation(true)
    .removeDimensionAtToolFinalization()
    .setCameraFullSupportMode(true)
    .implementWith('cutWithPlaneService')
    .setUITemplate('~currentDeployment/modules/modify/cutWithPlane/templates/cutWithPlane.html', true)
    .declareAliases('slice', 'saw', 'section', 'halve');
}
