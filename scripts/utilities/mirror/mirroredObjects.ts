import { Matrix4, Vector3 } from 'three';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { MaterialUtils } from '../../../kernel/materials/materialUtils';
import { centerObject, renewNormals } from '../../../kernel/mesh/placement/baking';
import { turnFacesOver } from '../../../kernel/mesh/placement/mirroring';
import { resetParameters } from '../../../kernel/mesh/placement/placement';
import { Services } from '../../core/services';
import type { ToolResult, ToolTarget } from '../../tools/explicitSaveTool';
import { findMirrorMatrix, type MirrorBox, type MirrorPicks, type MirrorSettings } from './mirrorMath';

/** An object of the tool with its place at the start; the object itself may show an earlier result. */
export interface MirrorStart extends ToolTarget {
  place: Vector3;
  /** The unmirrored object, once a result needed it. */
  copy?: SceneObject;
}

async function copyAsBefore({ object, original, place }: MirrorStart): Promise<SceneObject> {
  const isSolid = isMesh(object) && original.isMesh();
  const copy = isSolid
    ? object.clone(
        await original.topologyCloneInSlices(),
        object.material.map((material) => material.clone()),
      )
    : object.clone();
  if (!isSolid) copy.geometry = original.topologyClone();
  resetParameters(copy);
  copy.position.copy(place);
  copy.updateMatrixWorld();
  copy.selected = false;
  MaterialUtils.updateSelection(copy.material, false);
  return copy;
}

const nameCopy = (copy: SceneObject, { object: { name } }: MirrorStart): void => {
  copy.name = Services.objectInitializationService.getObjectNameByType({ type: 'copy', name });
};

/** Nothing while a pick is missing. */
export async function mirrorObjects(
  starts: readonly MirrorStart[],
  settings: MirrorSettings,
  box: MirrorBox,
  picks: MirrorPicks,
): Promise<ToolResult | undefined> {
  const changes: (() => void)[] = [];
  const added: SceneObject[] = [];
  for (const start of starts) {
    const { object, original, place } = start;
    // Objects of older projects may have their middle beside their origin.
    original.computeBoundingBox();
    const middle = original.boundingBox?.getCenter(new Vector3()).add(place) ?? place;
    const matrix = findMirrorMatrix(settings, box, picks, middle);
    if (!matrix) return undefined;
    const isReflected = matrix.determinant() < 0;
    matrix.multiply(new Matrix4().makeTranslation(place));
    const geometry = original.isMesh() ? await original.topologyCloneInSlices() : original.topologyClone();
    geometry.applyMatrixTopology(matrix);
    if (geometry.isMesh() && isReflected) turnFacesOver(geometry);
    changes.push(() => {
      object.geometry = geometry;
      resetParameters(object);
      centerObject(object);
      renewNormals(object);
    });
    if (!settings.createCopy) continue;
    start.copy ??= await copyAsBefore(start);
    added.push(start.copy);
  }
  return {
    added,
    adding: { skipSnap: true },
    keepsSelection: true,
    change() {
      for (const change of changes) change();
    },
    beforeAdding() {
      for (const [place, copy] of added.entries()) nameCopy(copy, starts[place]);
    },
  };
}
