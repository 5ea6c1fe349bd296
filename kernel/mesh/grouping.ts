import { THREEkv } from '../base/namespace';
import type { LongOperation } from '../base/slices';
import { publish } from '../base/utilities';
import type { SceneObject } from '../geometry/contracts';
import { isMesh } from '../geometry/isMesh';
import { mergeProfiles } from '../profile/profileGroups';
import { bakeMatrix } from './baking';
import { mergeGeometry } from './merging';

/** Adds an object to another of its kind, as a part of its own or welded into it; not when it was cancelled. */
export async function addToGroup(
  target: SceneObject,
  source: SceneObject,
  weld: boolean,
  operation?: LongOperation | null,
): Promise<void> {
  for (const object of [target, source]) {
    object.updateMatrixWorld();
    bakeMatrix(object, object.matrixWorld);
  }
  source.geometry._groupObject._name = source.name.replace('+', '_');
  if (isMesh(target) && isMesh(source)) {
    await mergeGeometry(target.geometry, source.geometry, weld, target, source, operation);
  } else if (!isMesh(target) && !isMesh(source)) {
    await mergeProfiles(target.geometry, source.geometry, weld);
    target.geometry.drawGeometry();
  } else {
    throw new Error(`"${source.name}" cannot be added to "${target.name}": one is a solid, the other a sketch.`);
  }
}

const functions = { addToGroup };

declare module '../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
