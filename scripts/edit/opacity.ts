import type { Mesh, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { PARAMETER, PARAMETERS_PER_SLOT } from '../../kernel/materials/slotNumbers';
import { Services } from '../core/services';
import { longWork } from '../tools/longWork';
import { ToolBackup, tryChange } from '../tools/toolBackup';
import { rebuildDrawing } from './objectContent';
import { pickedFaces, regionOwner } from './selectedRegion';

const QUIET_TIME = 400;

const slotsOfFaces = ({ geometry }: Mesh) =>
  (geometry.areFaceTexturesUsed() && geometry.getFaceTextures()) || new Uint8Array(geometry.getFaceAmount());

/** Whether a material of these faces is used by others as well. */
export function sharesMaterials(mesh: Mesh, faceIds: readonly number[]): boolean {
  const slots = slotsOfFaces(mesh);
  const picked = new Uint8Array(slots.length);
  const pickedSlots = new Uint8Array(mesh.getMaterialCount());
  for (const face of faceIds) {
    picked[face] = 1;
    pickedSlots[slots[face] ?? 0] = 1;
  }
  return slots.some((slot, face) => !picked[face] && pickedSlots[slot] === 1);
}

function slotsAt(mesh: Mesh, faceIds: readonly number[]): Set<number> {
  const slots = slotsOfFaces(mesh);
  return new Set(faceIds.map((face) => slots[face] ?? 0));
}

function setOpacityOfSlots(mesh: Mesh, faceIds: readonly number[], opacity: number): void {
  for (const slot of slotsAt(mesh, faceIds)) Services.materialService.applyOpacity(mesh, slot, opacity);
}

const beginStep = (record: boolean) =>
  record ? Services.undoRedoLogService.beginActionForUndo('changeOpacity') : undefined;

/** Faces that share their material with others get one of their own, which rebuilds the mesh. */
async function setOpacityInNewSlots(mesh: Mesh, faceIds: readonly number[], opacity: number, record: boolean) {
  const backup = new ToolBackup([mesh]);
  const changing = longWork({
    text: 'messages/coloring',
    cancellable: false,
    quietTime: QUIET_TIME,
    async run() {
      const operation = beginStep(record)?.objectUpdated(mesh).captureCurrentSelection();
      backup.objects[0].editableGeometry();
      mesh.convertSelectionIntoMaterial(faceIds);
      Services.materialService.populateMaterialsFromMaterialData(mesh);
      setOpacityOfSlots(mesh, faceIds, opacity);
      await rebuildDrawing(mesh);
      Services.regionSelectionService.updateSelectionStates();
      operation?.operationCompleted();
      backup.release();
    },
    restore: () => backup.restore(),
  });
  // A failure has been told.
  await changing.catch(() => {});
}

function setOpacityInPlace(objects: readonly SceneObject[], record: boolean, change: () => void): void {
  tryChange(objects, () => {
    const operation = beginStep(record)?.materialUpdated(objects);
    change();
    operation?.operationCompleted();
  });
}

/** Of the picked faces, else of all selected objects: edges and corners have none of their own. */
export function setSelectionOpacity(opacity: number, record: boolean): Promise<void> | undefined {
  const owner = regionOwner();
  const faceIds = owner && isMesh(owner) ? pickedFaces(owner) : [];
  if (owner && isMesh(owner) && faceIds.length > 0) {
    if (sharesMaterials(owner, faceIds)) return setOpacityInNewSlots(owner, faceIds, opacity, record);
    setOpacityInPlace([owner], record, () => setOpacityOfSlots(owner, faceIds, opacity));
    return undefined;
  }
  const objects = [...Services.threejsService.getSelectedObjects()];
  setOpacityInPlace(objects, record, () => {
    for (const object of objects) object.setOpacity(opacity, true);
  });
  return undefined;
}

const opacitiesOf = (mesh: Mesh, slots: ReadonlySet<number>): number[] =>
  [...slots].map((slot) => mesh.getMaterialParameters()[slot * PARAMETERS_PER_SLOT + PARAMETER.opacity]);

/** Those of the picked faces; none when there are no such. */
function listPickedOpacities(): number[] {
  const owner = regionOwner();
  return owner && isMesh(owner) ? opacitiesOf(owner, slotsAt(owner, pickedFaces(owner))) : [];
}

/** The largest of the picked faces, else of the selected objects. */
export function getSelectionOpacity(): number {
  const picked = listPickedOpacities();
  const objects = Services.threejsService.getSelectedObjects();
  return Math.max(0, ...(picked.length > 0 ? picked : objects.map((object) => object.getOpacity())));
}

/** Whether all that is selected has this opacity, to the nearest percent. */
export function hasSelectionOpacity(opacity: number): boolean {
  const picked = listPickedOpacities();
  const objects = Services.threejsService.getSelectedObjects();
  const all =
    picked.length > 0
      ? picked
      : objects.flatMap((object) =>
          isMesh(object) ? opacitiesOf(object, new Set(slotsOfFaces(object))) : object.getOpacity(),
        );
  return all.every((one) => Math.round(one * 100) === Math.round(opacity * 100));
}
