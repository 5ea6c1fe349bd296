import type { Material, Matrix4, Object3D, Vector3 } from 'three';

/** A node of a mesh's part tree. */
export interface ScenePart {
  _name: string;
  _visible: boolean;
  _locked: boolean;
  _selected: boolean;
}

/** A mesh or profile of the user's scene. */
export interface SceneObject extends Object3D {
  geometry: { isMesh(): boolean; applyMatrixTopology(matrix: Matrix4): void };
  material: Material | Material[];
  selected: boolean;
  locked: boolean;
  traverseParts(visit: (part: ScenePart) => void): void;
}

/** A mesh's flat coordinates in a drag plane, a profile's vertex, a hit: whatever has three coordinates. */
export type Coordinates = Pick<Vector3, 'x' | 'y' | 'z'>;
