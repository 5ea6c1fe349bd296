/*
 * Turns the outlines of unwrapped islands into profiles of their own in the scene. The copies are
 * added one by one without undo entries, collected in a single step of the history, and then
 * fitted to the workspace and the grid together before that step is closed.
 */
import { Profile } from '../../../kernel/geometry/profile';
import type { UnwrappingPreview } from '../../../kernel/uv/unwrappingPreview';
import { Services } from '../../core/services';
import { longWork } from '../../tools/longWork';

const ACTION = 'addProfiles';

function copyOutline({ profile }: UnwrappingPreview): Profile {
  const { materialService, objectInitializationService } = Services;
  // The geometry is cloned, so the copy doesn't share it with the preview, which keeps its own
  // profile.
  const copy = new Profile(profile.geometry.topologyClone(), materialService.prepareShaderMaterialForProfile());
  copy.name = objectInitializationService.getObjectNameByType({ type: 'profile' });
  copy.position.copy(profile.position);
  copy.rotation.copy(profile.rotation);
  copy.scale.copy(profile.scale);
  copy.updateMatrixWorld();
  return copy;
}

/** Puts a sketch of each island into the scene, all in one step of the history. */
export async function copyOutlinesIntoScene(islands: readonly UnwrappingPreview[]): Promise<void> {
  if (islands.length === 0) return;
  const { threejsService, undoRedoLogService, snapService, eventManagerService } = Services;
  const run = async () => {
    const step = undoRedoLogService.beginActionForUndo(ACTION).captureCurrentSelection();
    const added: Profile[] = [];
    for (const island of islands) {
      const copy = copyOutline(island);
      // A copy that the scene turns down is left out of the history step and of the adjustments
      // below.
      if (!(await threejsService.addProfileToScene(copy, { skipSnap: true, skipUndo: true }))) continue;
      step.objectAdded(copy, 'UVProfile');
      added.push(copy);
    }
    threejsService.enlargeWorkspaceIfObjectsTooHuge(ACTION, step, added);
    snapService.adjustPositionToGridSize(added);
    // Closed only after the workspace and the positions have been adjusted.
    step.operationCompleted();
    eventManagerService.sceneUpdated(eventManagerService.SceneUpdateReasons.ObjectAdded);
  };
  await longWork({
    text: 'material/uv/copyingProfiles',
    cancellable: false,
    completionText: 'material/uv/profilesCopied',
    run,
  }).catch(() => {});
}
