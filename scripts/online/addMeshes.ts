import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { WorkProgress } from '../tools/longWork';

/** Adds meshes from outside and selects them; `added` tells at any moment which are in the scene. */
export async function addAndSelect(
  meshes: readonly SceneObject[],
  added: SceneObject[],
  progress: WorkProgress,
): Promise<void> {
  const { threejsService, regionSelectionService, eventManagerService } = Services;
  for (const mesh of meshes) {
    const object = await threejsService.addToScene(mesh, { skipUndo: true, skipSnap: true });
    if (object) added.push(object);
  }
  // From here on, nothing gives way to a cancel any more.
  if (progress.aborting) throw false;
  if (added.length === 0) throw new Error('The file holds no model.');
  if (regionSelectionService.hasSelection()) regionSelectionService.deselectRegions();
  threejsService.deselectAllObjects();
  threejsService.selectObjects(added);
  eventManagerService.sceneUpdated(eventManagerService.SceneUpdateReasons.ObjectsAdded);
}
