/*
 * Decides whether copies can be made, and makes them. Each number from 1 to the amount is one
 * round of duplicating, and all rounds share a single undo operation. The new objects are found by
 * comparing the scene with what it held before, then selected and announced together. That last
 * part also runs after a failure, so copies already made are not left outside the history.
 */
import { nextTurn } from '../../../kernel/base/slices';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { duplicatePicked } from '../../edit/copyService';
import { readRegion } from '../../edit/selectedRegion';
import { withStillView } from '../../edit/stillView';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import { longWork, type WorkProgress } from '../../tools/longWork';
import type { CopyForm } from './macro';

/** Whether copies can be made now, and what the panel says when not. */
export function checkCopying(): { canExecute: boolean; executeBlockReason: string } {
  const { toolsAPI, threejsService, mainService } = Services;
  const refuse = (executeBlockReason: string) => ({ canExecute: false, executeBlockReason });
  if (toolsAPI.complexTransform.chosen()) {
    const complexTransformName = toolsAPI.complexTransform.tryGetCancellationName();
    return refuse(text('messages/copied/multiple/blockedByComplexTransform', { complexTransformName }));
  }
  if (threejsService.getSelectedObjects().length === 0)
    return refuse(text('messages/copied/multiple/blockedByEmptySelection'));
  // Selected vertices block the copying without a reason, so the panel has no text to show for
  // this case.
  const holdsVertices = mainService.isRegionSelectionModeOn() && readRegion()._selectedVertexIds.length > 0;
  return { canExecute: !holdsVertices, executeBlockReason: '' };
}

/**
 * The objects passed in are used only in object selection mode; in the other modes duplicatePicked
 * gets just the form and the number.
 */
function duplicate(objects: readonly SceneObject[], form: CopyForm, number: number, operation: UndoRedoOperation) {
  const { uiContext, SelectionModes, threejsService } = Services;
  return uiContext.selectionMode === SelectionModes.Objects
    ? threejsService.duplicateObjects(objects, form, number, true, false, operation)
    : duplicatePicked(form, true, number, false, operation);
}

/**
 * Snapping runs under the same operation, so it belongs to the same undo step. The current
 * selection is captured before the copies take its place, and the operation is completed before
 * the scene update is announced. Without copies none of this happens.
 */
function complete(operation: UndoRedoOperation, copies: readonly SceneObject[]): void {
  const { snapService, cameraService, regionSelectionService, threejsService, eventManagerService: events } = Services;
  if (copies.length === 0) return;
  if (snapService.performAutoSnapIfEnabled('multipleCopies', true, operation, true)) cameraService.zoomOut();
  operation.captureCurrentSelection();
  regionSelectionService.deselectRegions();
  threejsService.selectObjects(copies);
  operation.operationCompleted();
  events.sceneUpdated(events.SceneUpdateReasons.ObjectAdded);
  events.refreshSceneGraph();
}

/**
 * Makes the copies as one step of the history; false when none came, or after a failure. The user has then been told,
 * and the copies so far stay, as such a step.
 */
export async function copySeries(objects: readonly SceneObject[], form: CopyForm): Promise<boolean> {
  const { threejsService, undoRedoLogService, notificationsManager } = Services;
  // Must be taken before the first copy, as whatever is missing from this set later counts as a
  // copy.
  const known = new Set(threejsService.getAllRealObjects());
  const operation = undoRedoLogService.beginActionForUndo('copyOffset').objectsUpdated(objects);
  const makeCopies = async (progress: WorkProgress) => {
    // Counts rounds that gave something, not objects: three selected objects and an amount of 5
    // can give 5 here and 15 new objects.
    let made = 0;
    try {
      for (let number = 1; number <= form.amountOfCopies; number++) {
        await nextTurn();
        // A copy that would be smaller than nothing is left out.
        if ((await duplicate(objects, form, number, operation)).length > 0) made++;
        // Reports the round and not the count of successes, so the progress reaches its total even
        // when some copies are left out.
        progress.report(number);
      }
    } finally {
      // Runs after an error as well, which then goes on to longWork once the copies so far are
      // completed.
      const copies = threejsService.getAllRealObjects((object) => !known.has(object));
      complete(operation, copies);
    }
    return made;
  };
  const amountOfCopies = await withStillView(() =>
    longWork({
      text: 'messages/copyOffset/multipleCopy',
      cancellable: false,
      totalItems: form.amountOfCopies,
      failureText: 'messages/copyOffset/failed',
      run: makeCopies,
    }),
  ).catch(() => 0);
  // A failure arrives here as 0, so it gives neither a success message nor a true result, even if
  // some copies were made before it.
  if (amountOfCopies > 0) notificationsManager.success(text('messages/copyOffset/copyCreated', { amountOfCopies }));
  return amountOfCopies > 0;
}
