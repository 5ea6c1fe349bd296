import { haveSeveralDrawings } from '../../scene/objects/storedDrawings';
import type { ToolsAPI } from '../../tools/toolsAPI';
import { opensPanel } from '../declaring';

export function declareTools({ Utilities, SelectionRestrictions }: ToolsAPI): void {
  opensPanel(Utilities.addTool('combineObjects'))
    .forSelection((count) => count > 1, SelectionRestrictions.oneTypeObjects)
    .enableRegionSelectionClearingOnActivation(true)
    .removeDimensionAtToolFinalization()
    .confirmDrawingResetting(haveSeveralDrawings)
    .implementWith('combineObjectsService')
    .declareAliases('merge', 'join', 'weld', 'group', 'union');
}
