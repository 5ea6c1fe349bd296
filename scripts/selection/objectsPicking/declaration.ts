import type { ToolsAPI } from '../../tools/toolsAPI';

/** The tool that is in use when no other is. */
export function declareTools({ Selection, SelectionFilters }: ToolsAPI): void {
  Selection.addTool('objects')
    .forSelection(SelectionFilters.any)
    .allowAnimationRecording()
    .setCameraFullSupportMode(true)
    .unlockWorkspaceSize()
    .implementWith('objectsPickingToolService')
    .declareAliases('select', 'pick');
}
