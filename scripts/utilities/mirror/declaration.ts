import type { ToolsAPI } from '../../tools/toolsAPI';
import { opensPanel } from '../declaring';

export function declareTools({ Utilities, SelectionFilters }: ToolsAPI): void {
  opensPanel(Utilities.addTool('mirror'))
    .forSelection(SelectionFilters.notEmpty)
    .enableRegionSelectionClearingOnActivation(true)
    .setCameraFullSupportMode(true)
    .implementWith('mirrorService')
    .declareAliases('symmetry', 'reflect', 'flip object');
}
