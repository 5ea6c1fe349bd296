import type { Geometry, Mesh, ProfileGeometry, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { withoutViewEdges } from '../../kernel/materials/slotEdges';
import { placeUserMedia, readUserMediaIds, type UserMediaIds } from '../../kernel/materials/userMediaPlaces';
import { Services } from '../core/services';
import { isSameLight, type LightState, readLightState, writeLightState } from '../materials/lightSource';

interface Slots {
  maps: Uint8Array;
  userMediaIds: UserMediaIds;
  colors: Float32Array;
  parameters: Float32Array;
}

/** What tools change of an object. The geometry is the object's own, everything else a copy. */
export interface ObjectState {
  geometry: Geometry | ProfileGeometry;
  matrix: number[];
  /** What the matrix is made of, as numbers that can be copied: to take it apart again would round. */
  placement: Record<'position' | 'quaternion' | 'scale', number[]>;
  name: string;
  visible: boolean;
  slots?: Slots;
  light?: LightState;
  /** Of a sketch; that of a solid is in its slots. */
  opacity?: number;
}

const readSlots = (mesh: Mesh): Slots => ({
  maps: Uint8Array.from(mesh.getMaterialMaps()),
  userMediaIds: readUserMediaIds(mesh.getMaterialMaps()),
  colors: Float32Array.from(mesh.getMaterialColors()),
  parameters: Float32Array.from(mesh.getMaterialParameters()),
});

/** With the places that the user's media have now. */
export const mapsOf = ({ maps, userMediaIds }: Slots): Uint8Array => placeUserMedia(maps, userMediaIds);

const areSame = (one: ArrayLike<number>, other: ArrayLike<number>): boolean =>
  one.length === other.length && Array.prototype.every.call(one, (value, index) => value === other[index]);

const areSameSlots = (one: Slots, other: Slots): boolean =>
  areSame(mapsOf(one), mapsOf(other)) &&
  areSame(one.colors, other.colors) &&
  areSame(withoutViewEdges(one.parameters), withoutViewEdges(other.parameters));

function writeSlots(mesh: Mesh, slots: Slots): void {
  mesh.setMaterialMaps(mapsOf(slots));
  mesh.setMaterialColors(Float32Array.from(slots.colors));
  mesh.setMaterialParameters(Float32Array.from(slots.parameters));
  Services.materialService.populateMaterialsFromMaterialData(mesh);
}

export function readObjectState(object: SceneObject): ObjectState {
  object.updateMatrix();
  const { geometry, name, visible, position, quaternion, scale } = object;
  const placement = { position: position.toArray(), quaternion: quaternion.toArray(), scale: scale.toArray() };
  const look = isMesh(object)
    ? { slots: readSlots(object), light: readLightState(object) }
    : { opacity: object.getOpacity() };
  return { geometry, name, visible, matrix: object.matrix.toArray(), placement, ...look };
}

export function writeObjectState(object: SceneObject, state: ObjectState): void {
  const { geometry, placement, name, visible, slots, light, opacity } = state;
  const wasPainted = isMesh(object) && object.areVertexColorsUsed();
  Object.assign(object, { geometry, name, visible });
  object.position.fromArray(placement.position);
  object.quaternion.fromArray(placement.quaternion);
  object.scale.fromArray(placement.scale);
  object.updateMatrix();
  object.updateMatrixWorld(true);
  if (opacity !== undefined) object.setOpacity(opacity);
  if (!isMesh(object) || !slots) return;
  if (light) writeLightState(object, light);
  // Painted vertices are drawn with other materials than the same slots without them.
  if (wasPainted !== object.areVertexColorsUsed() || !areSameSlots(readSlots(object), slots)) writeSlots(object, slots);
  else object.drawParts();
}

function lend(object: SceneObject, { geometry, slots, light }: ObjectState): void {
  Object.assign(object, { geometry, ...light });
  if (!isMesh(object) || !slots) return;
  object._materialData = object._materialData.clone(object);
  object.setMaterialMaps(mapsOf(slots));
  object.setMaterialColors(slots.colors);
  object.setMaterialParameters(slots.parameters);
}

/** Reads what is stored of the object in that state. Nothing is drawn for it, and a tool that edits the object goes on. */
export function readInState<Result>(object: SceneObject, state: ObjectState, read: () => Result): Result {
  const { geometry } = object;
  const look = isMesh(object) && { _materialData: object._materialData, ...object.getObjectData() };
  try {
    lend(object, state);
    return read();
  } finally {
    Object.assign(object, { geometry, ...look });
  }
}

export function isSameState(one: ObjectState, other: ObjectState): boolean {
  const isSameLook = one.slots && other.slots ? areSameSlots(one.slots, other.slots) : one.opacity === other.opacity;
  const isSameObject = one.geometry === other.geometry && one.name === other.name && one.visible === other.visible;
  return isSameObject && isSameLook && isSameLight(one.light, other.light) && areSame(one.matrix, other.matrix);
}
