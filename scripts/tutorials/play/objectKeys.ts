import { Services } from '../../core/services';
import { playing } from './playing';

export function addObjectToTutorialMap(uuid: string): void {
  playing.tutorial?.addObjectToMap(uuid);
}

/** Only a key that this step has handed out: what a wrong action made may never have got one. */
export function removeLastObjectFromMap(): void {
  const { tutorial, objectCountAtStep } = playing;
  if (tutorial && tutorial._objectCount > objectCountAtStep) tutorial.removeLastObjectFromMap();
}

/** Gives keys to the new objects of the scene; what a wrong try of this step made and lost again keeps none. */
export function refreshObjectsMap(): void {
  const { tutorial, objectCountAtStep } = playing;
  if (!tutorial) return;
  const uuids = new Set(Services.threejsService.getAllRealObjectUUIDs());
  while (tutorial._objectCount > objectCountAtStep && !uuids.has(tutorial.getLastObjectUUID() ?? '')) {
    tutorial.removeLastObjectFromMap();
  }
  for (const uuid of uuids) tutorial.addObjectToMap(uuid);
}
