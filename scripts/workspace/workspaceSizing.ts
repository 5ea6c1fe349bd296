import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { tryChange } from '../tools/toolBackup';

const WALL_TOLERANCE = 0.01;

const listObjects = () => Services.threejsService.getAllRealObjects();

/** Whether some object would stand outside a workspace of that size around the middle of the floor. */
function wouldLeaveOutside(size: number): boolean {
  const objects = listObjects();
  if (objects.length === 0) return false;
  const { min, max } = Services.threejsService.getObjectsContainerBox(objects);
  return 2 * Math.max(...[...min.toArray(), ...max.toArray()].map(Math.abs)) > size;
}

/** Answers those that had to move. */
export function moveObjectsInside(objects: readonly SceneObject[] = listObjects()): readonly SceneObject[] {
  const way = Services.snapService.adjustObjectPositionToGridSize(objects);
  return way && way.lengthSq() > 0 ? objects : [];
}

/**
 * Changes the workspace to a size. Objects that would stand outside are moved in after a question, as one step of the
 * history; false when the user says no, and then nothing changes.
 */
export async function resizeWorkspace(size: number, change: () => void): Promise<boolean> {
  if (!wouldLeaveOutside(size)) {
    change();
    return true;
  }
  const { dialogsHelper, localizationService, undoRedoLogService, mainService, eventManagerService } = Services;
  const message = localizationService.tryResolveString('messages/resizingMovesObjects');
  if (!(await dialogsHelper.confirmAction({ message }))) return false;
  const operation = undoRedoLogService
    .beginActionForUndo('gridSizeScaling')
    .captureCurrentSelection()
    .objectsUpdated(listObjects())
    .captureWorkspaceSize(mainService.getGridSize());
  const [sizeBefore, stepBefore] = [mainService.getGridSize(), mainService.getGridStep()];
  const isResized = tryChange(listObjects(), () => {
    change();
    moveObjectsInside();
  });
  if (!isResized) {
    mainService.setGridSize(sizeBefore, stepBefore);
    return false;
  }
  operation.operationCompleted();
  eventManagerService.objectTransformationCompleted();
  return true;
}

/** Those that stand beyond a wall; the others stay exactly where the history has them. */
export function moveStrayObjectsInside(): readonly SceneObject[] {
  const { threejsService, mainService } = Services;
  const wall = mainService.getGridSize() / 2 + WALL_TOLERANCE;
  const strays = listObjects().filter((object) => {
    const { min, max } = threejsService.getObjectsContainerBox(object);
    return Math.max(-min.x, -min.z, max.x, max.z) > wall;
  });
  return moveObjectsInside(strays);
}
