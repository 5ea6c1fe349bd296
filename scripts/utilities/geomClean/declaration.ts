import type { ToolsAPI } from '../../tools/toolsAPI';
import { opensPanel } from '../declaring';

export function declareTools({ Utilities, SelectionFilters }: ToolsAPI): void {
  opensPanel(Utilities.addTool('geomClean'))
    .forSelection(SelectionFilters.oneObject)
    .enableRegionSelectionClearingOnActivation(true)
    .removeDimensionAtToolFinalization()
    .implementWith('geomCleanService')
    .declareBooleanParameter('removeDuplicates', true)
    .declareBooleanParameter('removeSmallDetails', false)
    .declareNumberParameter('precision', 0.001)
    .declareBooleanParameter('fixNonManifold', false)
    .declareBooleanParameter('removeInner', false)
    .declareBooleanParameter('removeInnerEdges', false)
    .declareBooleanParameter('removeLooseEdges', false)
    .declareAliases('clean up', 'weld', 'duplicates', 'repair', 'non-manifold');
}
