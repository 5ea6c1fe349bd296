import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { warn } from '../core/texts';

/** Hidden or locked, they would be lost to the tool that waits for Apply. Tells the user so. */
export function isNeededByTool(objects: readonly SceneObject[], all = false): boolean {
  const { toolsAPI, threejsService } = Services;
  if (!toolsAPI.complexTransform.tryGetTool()?.requireSomeSelectedContentForUse()) return false;
  const selected = threejsService.getSelectedObjects();
  if (!all && !objects.some((object) => selected.includes(object))) return false;
  warn('messages/unableHideObjectsAffectedByComplexTransform');
  return true;
}

/** The selection may change: no tool that waits for Apply holds it. Tells the user when one does. */
export function mayChangeSelection(): boolean {
  const tool = Services.toolsAPI.complexTransform.tryGetTool();
  if (!tool?.isSelectionChangesBlocked()) return true;
  warn('messages/selectionChangingBlockedByTool', { toolName: tool.getName() });
  return false;
}
