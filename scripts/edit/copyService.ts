/*
 * Duplicates selected objects or picked regions and makes the copies the new selection.
 * copySelected chooses between the two by the selection mode and goes through the tutorial's
 * button press, while copyObjects and copyRegions can also be called directly. Both meet in copy,
 * which opens a history step, hands it to the duplication and completes it only after the copies
 * are selected and the workspace has been fitted. When no copies result, it stops before any of
 * that.
 */
import { Services } from '../core/services';
import { warn } from '../core/texts';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { CopyRecord } from '../scene/objects/objectCopying';
import { longWork, type WorkProgress } from '../tools/longWork';
import { isTutorialAtWork, listSelectedInTutorialOrder } from '../tools/tutorialGate';
import type { DuplicateElements } from './polygonTransformationService';
import { readRegion } from './selectedRegion';
import { withStillView } from './stillView';
import { pressButton, type TutorialButton } from './tutorialButton';

/** Copies of small objects are there before a dialog could be read. */
const QUIET_TIME = 400;

/** Copies what is selected; the copies lie on their originals and become the selection. */
interface CopyService {
  /** The source names where the command came from. */
  copySelected(source?: string): Promise<void>;
  copyObjects(source?: string): Promise<void>;
  /** Makes the picked polygons, faces or lines of an object one of their own. */
  copyRegions(source?: string): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    copyService: CopyService;
  }
}

const COPY = { id: 'copySelected', name: 'Copy', action: 'Copy', hotKeyId: 'copy' };
const COPY_OBJECTS: TutorialButton = { ...COPY, purpose: 'copy selected objects', category: 'copyObjects' };
const COPY_REGIONS: TutorialButton = { ...COPY, purpose: 'copy selected regions', category: 'copyRegions' };

/** One by one: after a failure nothing is on its way into the scene any more. */
async function duplicateObjects(progress: WorkProgress, operation: UndoRedoOperation): Promise<CopyRecord[]> {
  const records: CopyRecord[] = [];
  for (const original of listSelectedInTutorialOrder()) {
    // Cancelling takes effect between objects; the one being copied is finished first.
    if (progress.aborting) break;
    records.push(...(await Services.threejsService.duplicateObjects(original, null, 1, false, false, operation)));
  }
  return records;
}

/** Whatever kind of region is picked. */
export function duplicatePicked(...args: Parameters<DuplicateElements>): Promise<CopyRecord[]> {
  const { polygonTransformationService, faceTransformationService, edgeTransformationService } = Services;
  // When several kinds are picked, only the first in this order is copied: polygons, then faces,
  // then lines. Lines of a mesh take another way than those of a profile, as they first have to
  // become a profile.
  const { _selectedPolygonIds, _selectedFaceIds, _mesh } = readRegion();
  if (_selectedPolygonIds.length > 0) return polygonTransformationService.duplicatePolygons(...args);
  if (_selectedFaceIds.length > 0) return faceTransformationService.duplicateFaces(...args);
  if (_mesh?.geometry.isMesh()) return edgeTransformationService.convertMeshEdgesIntoProfile(...args);
  return edgeTransformationService.duplicateEdgesSplinesArcs(...args);
}

/** Points alone make no object, nor do parts of a solid; the user is told. */
export function canCopyPicked(): boolean {
  const { _selectedPolygonIds, _selectedFaceIds, _selectedEdgeIds, _selectedSplineIds, _selectedArcIds } = readRegion();
  const lists = [_selectedPolygonIds, _selectedFaceIds, _selectedEdgeIds, _selectedSplineIds, _selectedArcIds];
  const canCopy = lists.some(({ length }) => length > 0);
  if (!canCopy) warn('messages/noPolygonsFacesOrEdges');
  return canCopy;
}

function selectCopies(copies: readonly CopyRecord[]): void {
  const { threejsService } = Services;
  threejsService.deselectAllObjects(true);
  threejsService.selectObjects(copies.map(({ uuid }) => uuid));
}

function mapForTutorial(copies: readonly CopyRecord[]): void {
  const { tutorialModeService: player, tutorialRecordService: recorder } = Services;
  // Playing and recording each keep a map of their own, so both are asked for every copy.
  for (const { uuid } of copies) {
    if (player.isTutorialMode()) player.addObjectToTutorialMap(uuid);
    if (recorder.getTutorialRecordingStatus()) recorder.addObjectToTutorialMap(uuid);
  }
}

/** Adds the copies and selects them as one step of the history, or leaves the scene as it was. */
async function copy(
  { action, message, usage }: { action: string; message: string; usage: string },
  duplicate: (progress: WorkProgress, operation: UndoRedoOperation) => Promise<CopyRecord[]>,
  source?: string,
): Promise<void> {
  const { threejsService, undoRedoLogService, localizationService, notificationsManager } = Services;
  // Noted before anything is added, because restoring deletes whatever is not in this set. If the
  // scene held A and B and the work fails after a copy C was added, only C is removed.
  const known = new Set(threejsService.getAllRealObjectUUIDs());
  // The selection has to be captured now, as the copies replace it further down.
  const operation = undoRedoLogService.beginActionForUndo(action).captureCurrentSelection();
  const copies = await withStillView(() =>
    longWork({
      text: 'messages/copying',
      cancellable: !isTutorialAtWork(),
      quietTime: QUIET_TIME,
      failureText: 'messages/copyingFailed',
      run: (progress) => duplicate(progress, operation),
      restore: () => threejsService.deleteObjects(threejsService.getAllRealObjects(({ uuid }) => !known.has(uuid))),
    }),
  ).catch(() => []);
  // A failure has been turned into an empty list by the catch above, so it ends here just like a
  // duplication that made nothing: the selection is not replaced and the history step is never
  // completed.
  if (copies.length === 0) return;
  // The regions belong to the original, so they are let go before the copies are selected as
  // objects.
  if (action === 'copyRegions') Services.regionSelectionService.deselectRegions();
  selectCopies(copies);
  // Given the same operation and called before its completion, so that an enlarged workspace
  // belongs to the same history step as the copies.
  threejsService.enlargeWorkspaceIfObjectsTooHuge(action, operation, threejsService.getAllRealObjects());
  Services.mainService.updateHolder();
  Services.eventManagerService.refreshSceneGraph();
  operation.operationCompleted();
  notificationsManager.success(localizationService.tryResolveString(message));
  Services.usageMonitor.appFeatureUsedWithResult(usage, true, copies, source);
  mapForTutorial(copies);
}

const service: CopyService = {
  async copySelected(source) {
    const copiesObjects = Services.uiContext.selectionMode === Services.SelectionModes.Objects;
    // For regions the check comes before the button press, so a pick that can't be copied only
    // brings the warning and presses nothing.
    if (copiesObjects) await pressButton(COPY_OBJECTS, () => service.copyObjects(source));
    else if (canCopyPicked()) await pressButton(COPY_REGIONS, () => service.copyRegions(source));
  },
  async copyObjects(source) {
    // Leaves before a history step is opened for an empty selection.
    if (listSelectedInTutorialOrder().length === 0) return;
    const record = { action: 'copy', message: 'messages/copied/onOriginal', usage: 'copy.objects' };
    await copy(record, duplicateObjects, source);
  },
  async copyRegions(source) {
    // Checked again here because this method can be called without copySelected.
    if (!canCopyPicked()) return;
    const record = { action: 'copyRegions', message: 'messages/copied/faces', usage: 'copy.faces' };
    await copy(record, (_progress, operation) => duplicatePicked(null, false, 1, false, operation), source);
  },
};

Services.addFactory('copyService', () => service);
