import type { ToolsAPI } from '../../tools/toolsAPI';
import { changesGeometry } from '../declaring';

export function declareTools({ Utilities, SelectionFilters }: ToolsAPI): void {
  changesGeometry(Utilities.addTool('split'))
    .forSelection(SelectionFilters.oneObject)
    .ignoreSelectionClearing()
    .implementWith('splitService')
    .declareAliases('separate', 'detach', 'slice off');
}
