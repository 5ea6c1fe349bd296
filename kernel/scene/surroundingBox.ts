import type { Object3D, Vector3 } from 'three';

/** The box around the selected objects or the picked region. */
export interface SurroundingBox extends Object3D {
  readonly min: Vector3;
  readonly max: Vector3;
  readonly center: Vector3;
  /** Added to the faces by the cube selection: min x, max x, min y, max y, min z, max z. */
  readonly offsets: number[];
  readonly innerBox: Object3D;
  size(): Vector3;
}
