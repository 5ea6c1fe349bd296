import type { ToolsAPI } from '../../tools/toolsAPI';
import { opensPanel } from '../declaring';

export function declareTools({ Utilities, SelectionFilters }: ToolsAPI): void {
  opensPanel(Utilities.addTool('fill'))
    .forSelection(SelectionFilters.oneObject)
    .ignoreSelectionClearing()
    .blockRegionSelectionChanges()
    .implementWith('fillService')
    .declareAliases('close holes', 'cap', 'patch', 'surface');
}
