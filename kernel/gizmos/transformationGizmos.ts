import { Color, type Object3D, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { HiddenObject3D } from '../geometry/hiddenObject3D';
import type { Transformations } from './transformations';

declare module '../base/namespace' {
  interface KernelMembers {
    TransformationGizmos: typeof TransformationGizmos;
  }
}

declare module 'three/src/core/Object3D.js' {
  interface Object3DEventMap {
    objectTransformationRunning: { changedAxis?: string };
    cubeSelectionUpdated: object;
    extrusionUpdated: object;
  }
}

export type TransformationMode =
  | 'move'
  | 'scale'
  | 'rotate'
  | 'skew'
  | 'taper'
  | 'twist'
  | 'bend'
  | 'inflate'
  | 'flatten'
  | 'extrusion'
  | 'cubeSelection';

export type BendingPlane = 'xz' | 'xy' | 'yz';

/** What the handles of all sets are made of. */
const gizmoParameters = {
  _colors: {
    greyish: new Color(0x98a2ad),
    red: new Color(0xe5534b),
    green: new Color(0x57b85a),
    blue: new Color(0x4a8ef0),
    yellow: new Color(0xebd32e),
  },
  /** In radians, by whole degrees. */
  _rotations: Array.from({ length: 361 }, (_, degrees) => (degrees * Math.PI) / 180),
  /** The normals of the coordinate planes. */
  _XZ: new Vector3(0, 1, 0),
  _XY: new Vector3(0, 0, 1),
  _YZ: new Vector3(1, 0, 0),
};

/** The handles of one transformation mode. They are its children, in the order of their table. */
export class TransformationGizmos extends HiddenObject3D {
  static readonly parameters = gizmoParameters;

  readonly _name: TransformationMode;
  readonly _transformations: Transformations;
  _n = 0;
  /** The values shown for the selection. */
  _dimensions = new Vector3();
  /** Normal of the plane that the next drag runs on. */
  readonly _planeRotation: Vector3;
  /** Work in the frame of the picked region. */
  _localTransformation = false;
  /** The axes come from a direction that the user drew. */
  _manualTransformationDirection = false;
  _individualTransformation = false;
  _symmetry = false;
  _dynamicOrigin = false;
  _proportion = false;
  _stepSize = 1;
  _bendingPlane: BendingPlane | undefined;

  constructor(transformations: Transformations, name: TransformationMode, bendingPlane?: BendingPlane) {
    super();
    this._transformations = transformations;
    this._name = name;
    this._planeRotation = new Vector3(0, ['extrusion', 'rotate', 'twist'].includes(name) ? 0 : 1, 0);
    this._bendingPlane = bendingPlane;
  }

  updateDimensions(_objects?: readonly Object3D[]): void {}
}

THREEkv.TransformationGizmos = TransformationGizmos;
