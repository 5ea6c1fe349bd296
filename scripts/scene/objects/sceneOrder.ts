import type { Object3D } from 'three';
import { Services } from '../../core/services';

const PLACE = 'place';

/** Grows with each object that enters the scene, and stays with the object's id when it leaves. */
export const readPlace = (uuid: string): number =>
  Number(Services.objectAttributesService.getAttribute(uuid, PLACE) ?? 0);

export const keepPlace = (uuid: string, place: number): void =>
  Services.objectAttributesService.setAttribute(uuid, PLACE, place);

/** New objects stand last; one that comes back stands among the others where it stood. */
export function addInOrder(scene: Object3D, object: Object3D): void {
  const { uuid } = object;
  if (!readPlace(uuid)) keepPlace(uuid, Services.objectAttributesService.getNewVersionId());
  const place = readPlace(uuid);
  const { children } = scene.add(object);
  children.pop();
  let start = 0;
  let end = children.length;
  while (start < end) {
    const middle = (start + end) >> 1;
    if (readPlace(children[middle]?.uuid ?? '') > place) end = middle;
    else start = middle + 1;
  }
  children.splice(start, 0, object);
}
