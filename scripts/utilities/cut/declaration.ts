import type { ToolsAPI } from '../../tools/toolsAPI';
import { changesGeometry } from '../declaring';

export function declareTools({ Utilities, SelectionFilters, SelectionRestrictions }: ToolsAPI): void {
  changesGeometry(Utilities.addTool('cut'))
    .forSelection(SelectionFilters.twoObjects, SelectionRestrictions.needsProfileAndMesh)
    .enableRegionSelectionClearingOnActivation(true)
    .implementWith('cutService')
    .assignToolbarName('Modify')
    .declareAliases('imprint', 'press sketch', 'outline');
}
