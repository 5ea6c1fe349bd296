import type { Mesh } from '../../../../kernel/geometry/contracts';
import { slotOfFace } from '../../material/materialRecords';

/** What the Material tool lends to whoever lays out its faces. */
export interface EditedObjects {
  /** In the order in which the records name them. */
  readonly objects: readonly Mesh[];
  /** None while whole objects are selected. */
  readonly pickedFaces: readonly number[] | undefined;
  /** The live coordinates of a mesh, for the caller to write into and to draw. */
  editFaceUVs(mesh: Mesh): Float32Array;
}

export const findObject = ({ objects }: EditedObjects, uuid: string): Mesh | undefined =>
  objects.find((mesh) => mesh.uuid === uuid);

/** The faces that a slot gives its look to; of picked faces only these. */
export function listFacesOfSlot({ pickedFaces }: EditedObjects, mesh: Mesh, slot: number): number[] {
  const faces = pickedFaces ?? Array.from({ length: mesh.geometry.getFaceAmount() }, (_, face) => face);
  return faces.filter((face) => slotOfFace(mesh, face) === slot);
}
