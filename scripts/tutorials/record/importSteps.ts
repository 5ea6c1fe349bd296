import type { SceneObject } from '../../../kernel/geometry/contracts';
import { LOAD_OBJECTS_BUTTON, type TutorialObjectEntry } from '../../../kernel/tutorial/embeddedFiles';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { longWork } from '../../tools/longWork';
import { recordPressButton, recordPressToolButton } from './buttonSteps';

async function packAll(objects: readonly SceneObject[]): Promise<Record<string, TutorialObjectEntry>> {
  const entries: Record<string, TutorialObjectEntry> = {};
  for (const [index, object] of objects.entries()) {
    const objectEntry = await Services.tutorialService.packObjetForTutorial(object);
    const matrix = object.matrixWorld.toArray();
    entries[`object_${index}`] = { id: '', url: '', name: object.name, matrix, objectEntry };
  }
  return entries;
}

/** The lesson carries the objects, for the learner has no such files. Without them it gets neither of its two steps. */
export async function recordObjectImport(imported: readonly SceneObject[]): Promise<void> {
  const packing = { text: 'messages/tutorials/preparingStep', cancellable: false, run: () => packAll(imported) };
  // The author has been told of a failure.
  const objects = await longWork(packing).catch(() => undefined);
  if (!objects) return;
  const hotKey = Services.hotKeysService.getHotkeyTextById('/file/import') || undefined;
  recordPressButton('importObject', 'Import', 'import object', hotKey, 'objectImport', 'File');
  const name = 'Load Object From Tutorial';
  recordPressToolButton(LOAD_OBJECTS_BUTTON, name, 'add object', 'objectImport', undefined, { objects });
  Services.notificationsManager.success(text('messages/tutorials/stepAdded'));
}
