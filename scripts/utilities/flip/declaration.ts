import type { ToolsAPI } from '../../tools/toolsAPI';

export function declareTools({ Utilities, SelectionFilters, SelectionRestrictions }: ToolsAPI): void {
  Utilities.addTool('flip')
    .forSelection(SelectionFilters.oneObject, SelectionRestrictions.withoutProfiles)
    .ignoreSelectionClearing()
    .implementWith('flipService')
    .assignToolbarName('Utilities')
    .assignHotkey('flip')
    .declareAliases('normals', 'turn faces', 'inside out', 'winding');
}
