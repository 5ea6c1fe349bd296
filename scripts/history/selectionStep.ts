import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { isTutorialRecorded } from '../tools/tutorialGate';
import type { RegionSelectionIds } from './capturedValues';

interface Selection {
  objects: readonly SceneObject[];
  ids: RegionSelectionIds;
}

const readSelection = (): Selection => ({
  objects: [...Services.threejsService.getSelectedObjects()],
  ids: Services.regionSelectionService.getAllSelectionIds(),
});

/** A gesture around the same things finds them in an order of its own. */
function areAlike(one: readonly unknown[] = [], other: readonly unknown[] = []): boolean {
  const known = new Set(other);
  return one.length === other.length && one.every((item) => known.has(item));
}

const isSame = (one: Selection, other: Selection): boolean =>
  areAlike(one.objects, other.objects) &&
  (Object.keys(one.ids) as (keyof RegionSelectionIds)[]).every((kind) => areAlike(one.ids[kind], other.ids[kind]));

/** One step of the history; none when the selection stays as it was, since any step costs the redo. */
export function changeSelection(name: string, change: () => void): void {
  const { undoRedoLogService, tutorialRecordService: recorder } = Services;
  const before = readSelection();
  const tutorialData = isTutorialRecorded() ? recorder.getUndoRedoData(true, true) : undefined;
  change();
  if (isSame(before, readSelection())) return;
  undoRedoLogService
    .beginActionForUndo(name)
    .selectionUpdated(before.objects, before.ids)
    .operationCompleted(true, tutorialData);
}
