import { THREEkv } from '../../base/namespace';
import type { LongOperation } from '../../base/slices';
import { publish } from '../../base/utilities';
import type { SceneObject } from '../../geometry/contracts';
import { isMesh } from '../../geometry/isMesh';
import { mergeProfiles } from '../../profile/editing/profileGroups';
import { bakeMatrix } from '../placement/baking';
import { mergeMeshes } from './merging';

/**
 * Adds objects to another of their kind, as parts of their own or welded into it; not when it was cancelled. All of them
 * get their matrices baked.
 */
export async function addAllToGroup(
  target: SceneObject,
  sources: readonly SceneObject[],
  weld: boolean,
  operation?: LongOperation | null,
): Promise<void> {
  const other = sources.find((source) => isMesh(source) !== isMesh(target));
  if (other)
    throw new Error(`"${other.name}" cannot be added to "${target.name}": one is a solid, the other a sketch.`);
  for (const object of [target, ...sources]) {
    object.updateMatrixWorld();
    bakeMatrix(object, object.matrixWorld);
  }
  for (const { geometry, name } of sources) geometry._groupObject._name = name.replace('+', '_');
  if (isMesh(target)) {
    await mergeMeshes(target, sources.filter(isMesh), weld, operation);
    return;
  }
  for (const source of sources) {
    if (operation?.aborting) return;
    if (!isMesh(source)) await mergeProfiles(target.geometry, source.geometry, weld);
  }
  target.geometry.drawGeometry();
}

export const addToGroup = (
  target: SceneObject,
  source: SceneObject,
  weld: boolean,
  operation?: LongOperation | null,
): Promise<void> => addAllToGroup(target, [source], weld, operation);

const functions = { addToGroup };

declare module '../../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
