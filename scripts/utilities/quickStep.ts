import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import { type LongWork, longWork, type WorkProgress } from '../tools/longWork';
import type { Tool } from '../tools/tool';
import { followChangedObjects, ToolBackup } from '../tools/toolBackup';
import { QuickApplyImplementation } from '../tools/toolEnumerations';
import { isTutorialAtWork } from '../tools/tutorialGate';

interface QuickStep extends Pick<LongWork<unknown>, 'cancelText'> {
  /** As the progress dialog says it. */
  toolName: string;
  /** The step's name when no tool is active. */
  action: string;
  objects: readonly SceneObject[];
  /** The corners of the changed objects get new numbers. */
  dropsDimensions?: boolean;
  /**
   * Changes the objects and adds new ones, of which it tells the history itself; answers those that are to be deleted,
   * or nothing when there was nothing to do: the objects are then put back.
   */
  change(
    operation: UndoRedoOperation,
    progress: WorkProgress,
    backup: ToolBackup,
  ): Promise<readonly SceneObject[] | undefined>;
}

const QUIET_TIME = 300;

/** Changes objects at once, as one step of the history. False when nothing has changed; a failure was told. */
export async function takeQuickStep(step: QuickStep): Promise<boolean> {
  const { toolName, action, objects, dropsDimensions, change, ...texts } = step;
  const { threejsService: scene, undoRedoLogService, eventManagerService: events } = Services;
  const backup = await ToolBackup.take(objects);
  const known = new Set(scene.getAllRealObjects());
  let isChanged = false;
  const work = longWork({
    ...texts,
    text: 'messages/processingByTool',
    values: { toolName },
    cancellable: !isTutorialAtWork(),
    quietTime: QUIET_TIME,
    async run(progress) {
      const operation = undoRedoLogService.beginCurrentToolUsageForUndo(action);
      const removed = await change(operation, progress, backup);
      if (progress.aborting) return;
      if (!removed) {
        backup.restore();
        return;
      }
      backup.recordIn(operation, removed);
      if (dropsDimensions) backup.dropDimensions();
      scene.deleteObjects(removed);
      operation.operationCompleted();
      isChanged = true;
    },
    restore() {
      backup.restore();
      scene.deleteObjects(scene.getAllRealObjects((object) => !known.has(object)));
    },
  });
  const isDone = await work.then(
    () => isChanged,
    () => false,
  );
  if (!isDone) return false;
  backup.release();
  followChangedObjects();
  events.animationsAmountChanged();
  events.objectTransformationCompleted();
  events.refreshSceneGraph();
  return true;
}

/** A tool without a panel does its work when it is started. */
export const worksAtOnce = (work: () => Promise<void>) => ({
  async activate(tool: Tool): Promise<Tool> {
    await work();
    return tool;
  },
  quickApply: QuickApplyImplementation,
});
