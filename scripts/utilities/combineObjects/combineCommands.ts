import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { isAnimationLossAccepted, isDrawingLossAccepted } from '../../edit/acceptedLosses';
import { isTutorialPlaying, listSelectedInTutorialOrder, performGated } from '../../tools/tutorialGate';
import { takeQuickStep } from '../quickStep';
import { COMBINE_DEFAULTS, type Combination, combine } from './combining';

interface CombineCommand {
  method: 'merge' | 'union';
  id: 'mergeCombine' | 'unionCombine';
  name: string;
}

export const UNION: CombineCommand = { method: 'union', id: 'unionCombine', name: 'Union' };
export const MERGE: CombineCommand = { method: 'merge', id: 'mergeCombine', name: 'Merge' };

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

async function combineNow({ method, name }: CombineCommand): Promise<boolean> {
  const { threejsService: scene, regionSelectionService: regions } = Services;
  const objects = listSelectedInTutorialOrder();
  let result: Combination | undefined;
  const isDone = await takeQuickStep({
    toolName: name,
    action: method,
    objects,
    dropsDimensions: true,
    cancelText: 'messages/booleanOperations/cancel',
    async change(operation, progress) {
      result = await combine(objects, { ...COMBINE_DEFAULTS, method }, progress);
      if (!result || progress.aborting) return undefined;
      const { added = [], adding, removed, change } = result;
      const undoRedoLogAction = (one: SceneObject, skipSnap: boolean) => operation.objectAdded(one, skipSnap);
      if (regions.hasSelection()) regions.deselectRegions();
      change?.();
      for (const object of added) {
        await scene.addToScene(object, { ...adding, undoRedoLogAction });
        scene.selectObject(object);
      }
      return removed;
    },
  });
  if (!isDone) return false;
  result?.tell();
  return true;
}

/** Joins the selected objects at once, as one step of the history. */
export async function runCommand(command: CombineCommand): Promise<void> {
  const { id, name } = command;
  if (!isAble(command) || !(await isAnimationLossAccepted(name))) return;
  if (!(await isDrawingLossAccepted(name, Services.threejsService.getSelectedObjects()))) return;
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
