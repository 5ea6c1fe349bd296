import type { Mesh } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { rebuildDrawing } from '../../edit/objectContent';
import { sharesMaterials } from '../../edit/opacity';
import { restoreRegionSelection } from '../../history/sceneHandlers';
import { buildPickTree } from '../../scene/pickTreeBuilding';
import type { ObjectBackup } from '../../tools/objectBackup';
import { listSlotsOf } from './materialRecords';

/** Gives the faces slots of their own, unless no other face has theirs. */
export async function splitOffFaces(mesh: Mesh, faces: readonly number[], backup: ObjectBackup): Promise<void> {
  if (!sharesMaterials(mesh, faces)) return;
  backup.editableGeometry();
  mesh.convertSelectionIntoMaterial(faces);
  Services.materialService.populateMaterialsFromMaterialData(mesh);
  await rebuildDrawing(mesh);
  Services.regionSelectionService.updateSelectionStates();
}

function hasEqualSlots(mesh: Mesh): boolean {
  const keys = Array.from({ length: mesh.getMaterialCount() }, (_, slot) => mesh.generateMaterialKey(slot));
  return new Set(keys).size < keys.length;
}

/** Slots that have come to look the same become one; picked faces stay picked. */
export async function mergeEqualSlots(
  mesh: Mesh,
  backup: ObjectBackup,
  pickedFaces?: readonly number[],
): Promise<void> {
  const { regionSelectionService: regions } = Services;
  if (hasEqualSlots(mesh)) {
    backup.editableGeometry();
    // Slots that are picked as such lose their numbers.
    const repicked = regions.getAllSelectionIds().materials?.length ? pickedFaces : undefined;
    if (repicked) regions.deselectRegions(true);
    await mesh.mergeMaterials(true);
    if (repicked) restoreRegionSelection(mesh, { materials: listSlotsOf(mesh, repicked), faces: repicked });
    else regions.updateSelectionStates();
  }
  if (mesh.geometry !== backup.original) await buildPickTree(mesh.geometry);
}
