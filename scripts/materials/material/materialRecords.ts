import type { Mesh } from '../../../kernel/geometry/contracts';
import { MAPS_PER_SLOT } from '../../../kernel/materials/slotNumbers';
import { readParameter } from '../slotWriters';
import { type Attributes, collectAttributes } from './attributes';
import type { MapKindRow } from './mapKinds';

type MapPlaces = Record<MapKindRow['field'], number>;

/** Everything that one slot says. */
export interface SlotValues extends Attributes, MapPlaces {
  typeId: number;
  /** The user has not switched the edges: they come and go with the view. */
  isWireframeOfView: boolean;
}

export type Edges = Pick<SlotValues, 'wireframe' | 'isWireframeOfView'>;

/** One look of the selection, with every slot that has it. */
export interface MaterialRecord extends SlotValues {
  id: number;
  label: string;
  meshData: [objectIndex: number, slot: number][];
  projectionId: number;
}

export function readMapPlaces(mesh: Mesh, slot: number): MapPlaces {
  const [textureId, bumpId, normalId, roughnessId, matcapId, envId] = mesh
    .getMaterialMaps()
    .subarray(slot * MAPS_PER_SLOT);
  return { textureId, bumpId, normalId, roughnessId, matcapId, envId };
}

export const readEdges = (mesh: Mesh, slot: number): Edges => ({
  wireframe: readParameter(mesh, slot, 'wireframe'),
  isWireframeOfView: readParameter(mesh, slot, 'wireframeOfView') === 1,
});

export function readSlot(mesh: Mesh, slot: number): SlotValues {
  const attributes = collectAttributes(({ read }) => read(mesh, slot));
  const typeId = readParameter(mesh, slot, 'type');
  return { typeId, ...attributes, ...readEdges(mesh, slot), ...readMapPlaces(mesh, slot) };
}

export function slotOfFace({ geometry }: Mesh, face: number): number {
  return (geometry.areFaceTexturesUsed() && geometry.getFaceTextures()?.[face]) || 0;
}

/** In the order in which the faces first name them. */
export const listSlotsOf = (mesh: Mesh, faces: readonly number[]): number[] => [
  ...new Set(faces.map((face) => slotOfFace(mesh, face))),
];

function createRecord(id: number, mesh: Mesh, slot: number): MaterialRecord {
  return { id, label: `Material_${id}`, meshData: [], projectionId: 0, ...readSlot(mesh, slot) };
}

/** Slots that look the same are one record; with picked faces, each slot of theirs is one. */
export function readRecords(objects: readonly Mesh[], pickedFaces?: readonly number[]): MaterialRecord[] {
  if (pickedFaces) {
    const [mesh] = objects;
    return listSlotsOf(mesh, pickedFaces).map((slot, id) => ({
      ...createRecord(id, mesh, slot),
      meshData: [[0, slot]],
    }));
  }
  const records = new Map<string, MaterialRecord>();
  for (const [index, mesh] of objects.entries()) {
    for (let slot = 0; slot < mesh.getMaterialCount(); slot++) {
      const key = mesh.generateMaterialKey(slot);
      const record = records.get(key) ?? createRecord(records.size, mesh, slot);
      record.meshData.push([index, slot]);
      records.set(key, record);
    }
  }
  return [...records.values()];
}
