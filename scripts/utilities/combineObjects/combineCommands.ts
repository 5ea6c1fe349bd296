import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { isAnimationLossAccepted } from '../../edit/animationLoss';
import { longWork } from '../../tools/longWork';
import { followChangedObjects, ToolBackup } from '../../tools/toolBackup';
import {
  isTutorialAtWork,
  isTutorialPlaying,
  listSelectedInTutorialOrder,
  performGated,
} from '../../tools/tutorialGate';
import { COMBINE_DEFAULTS, type Combination, combine } from './combining';

export interface CombineCommand {
  method: 'merge' | 'union';
  id: 'mergeCombine' | 'unionCombine';
  name: string;
}

export const UNION: CombineCommand = { method: 'union', id: 'unionCombine', name: 'Union' };
export const MERGE: CombineCommand = { method: 'merge', id: 'mergeCombine', name: 'Merge' };

const QUIET_TIME = 300;

const isExpected = ({ id }: CombineCommand) => Services.toolsAPI.getExpectedByTutorialNonToolFeatureId() === id;

export function isAble(command: CombineCommand): boolean {
  const { mainService, toolsAPI, threejsService } = Services;
  if (mainService.getAnimationRecordingStatus() || toolsAPI.complexTransform.chosen()) return false;
  if (isTutorialPlaying() && !isExpected(command)) return false;
  const selected = threejsService.getSelectedObjects();
  const meshes = selected.filter(isMesh).length;
  return selected.length > 1 && (meshes === selected.length || (command === MERGE && meshes === 0));
}

export const isHighlighted = (command: CombineCommand): boolean => isTutorialPlaying() && isExpected(command);

async function carryOut(result: Combination, objects: readonly SceneObject[], backup: ToolBackup, name: string) {
  const { threejsService: scene, undoRedoLogService, regionSelectionService: regions } = Services;
  const { added = [], adding, removed } = result;
  const operation = undoRedoLogService.beginCurrentToolUsageForUndo(name);
  const undoRedoLogAction = (one: SceneObject, skipSnap: boolean) => operation.objectAdded(one, skipSnap);
  if (regions.hasSelection()) regions.deselectRegions();
  result.change?.();
  for (const object of added) {
    await scene.addToScene(object, { ...adding, undoRedoLogAction });
    scene.selectObject(object);
  }
  backup.recordIn(operation, removed);
  scene.deleteObjects(removed);
  for (const object of objects) if (object.parent) object.removeAllDimensions();
  operation.operationCompleted();
}

async function combineNow({ method, name }: CombineCommand): Promise<boolean> {
  const { threejsService: scene, eventManagerService: events } = Services;
  const objects = listSelectedInTutorialOrder();
  const backup = await ToolBackup.take(objects);
  const known = new Set(scene.getAllRealObjects());
  let result: Combination | undefined;
  const work = longWork({
    text: 'messages/processingByTool',
    values: { toolName: name },
    cancellable: !isTutorialAtWork(),
    quietTime: QUIET_TIME,
    async run(progress) {
      result = await combine(objects, { ...COMBINE_DEFAULTS, method }, progress);
      if (result && !progress.aborting) await carryOut(result, objects, backup, method);
    },
    restore() {
      backup.restore();
      scene.deleteObjects(scene.getAllRealObjects((object) => !known.has(object)));
    },
  });
  const isDone = await work.then(
    () => !!result,
    () => false,
  );
  if (!isDone) return false;
  backup.release();
  followChangedObjects();
  result?.tell();
  events.animationsAmountChanged();
  events.objectTransformationCompleted();
  events.refreshSceneGraph();
  return true;
}

/** Joins the selected objects at once, as one step of the history. */
export async function runCommand(command: CombineCommand): Promise<void> {
  const { id, name } = command;
  if (!isAble(command) || !(await isAnimationLossAccepted(name))) return;
  await performGated({
    isExpected: () => isExpected(command),
    perform: () => combineNow(command),
    report(player) {
      player.refreshObjectsMap();
      player.validateToolActivation(id);
    },
    record(recorder, isDone) {
      const hotKey = Services.hotKeysService.getHotkeyTextById(id);
      if (isDone) recorder.recordToolActivation(id, id, name, 'Edit', hotKey, 'combineObjects');
    },
  });
}
