import type { Mesh } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { PARAMETER, PARAMETERS_PER_SLOT } from '../../kernel/materials/slotNumbers';
import { Services } from '../core/services';
import { rebuildDrawing } from './objectContent';
import { pickedFaces, regionOwner } from './selectedRegion';

const slotsOfFaces = ({ geometry }: Mesh) =>
  (geometry.areFaceTexturesUsed() && geometry.getFaceTextures()) || new Uint8Array(geometry.getFaceAmount());

/** Whether a material of these faces is used by others as well. */
function sharesMaterials(mesh: Mesh, faceIds: readonly number[]): boolean {
  const slots = slotsOfFaces(mesh);
  const picked = new Uint8Array(slots.length);
  const pickedSlots = new Uint8Array(mesh.getMaterialCount());
  for (const face of faceIds) {
    picked[face] = 1;
    pickedSlots[slots[face] ?? 0] = 1;
  }
  return slots.some((slot, face) => !picked[face] && pickedSlots[slot] === 1);
}

function setSlotOpacity(mesh: Mesh, slot: number, opacity: number): void {
  mesh.getMaterialParameters()[slot * PARAMETERS_PER_SLOT + PARAMETER.opacity] = opacity;
  const material = mesh.material[slot];
  if (!material) return;
  material.opacity = opacity;
  material.uniforms.opacity.value = opacity;
}

/** Faces that share their material with others get one of their own first, which rebuilds the mesh. */
async function setOpacityOfFaces(mesh: Mesh, opacity: number, record: boolean): Promise<void> {
  const faceIds = pickedFaces(mesh);
  const needsSlots = sharesMaterials(mesh, faceIds);
  const operation = record ? Services.undoRedoLogService.beginActionForUndo('changeOpacity') : undefined;
  if (needsSlots) {
    operation?.objectUpdated(mesh);
    mesh.convertSelectionIntoMaterial(faceIds);
    Services.materialService.populateMaterialsFromMaterialData(mesh);
  } else operation?.materialUpdated(mesh);
  const slots = slotsOfFaces(mesh);
  for (const slot of new Set(faceIds.map((face) => slots[face] ?? 0))) setSlotOpacity(mesh, slot, opacity);
  if (needsSlots) await rebuildDrawing(mesh);
  operation?.operationCompleted();
}

/** Of the selected region, else of all selected objects. */
export function setSelectionOpacity(opacity: number, record: boolean): Promise<void> | undefined {
  const owner = regionOwner();
  if (owner && isMesh(owner)) return setOpacityOfFaces(owner, opacity, record);
  const objects = [...Services.threejsService.getSelectedObjects()];
  const operation = record ? Services.undoRedoLogService.beginActionForUndo('changeOpacity') : undefined;
  operation?.materialUpdated(objects);
  for (const object of objects) object.setOpacity(opacity, true);
  operation?.operationCompleted();
  return undefined;
}

export function getSelectionOpacity(): number {
  return Math.max(0, ...Services.threejsService.getSelectedObjects().map((object) => object.getOpacity()));
}
