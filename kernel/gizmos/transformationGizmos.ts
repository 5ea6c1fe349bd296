import type { EventDispatcher, Object3D, Vector3 } from 'three';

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

export interface GizmoEvents {
  objectTransformationRunning: { changedAxis?: string };
  cubeSelectionUpdated: object;
  extrusionUpdated: object;
}

/** The handles of one transformation mode. */
export interface TransformationGizmos extends Object3D {
  readonly _name: TransformationMode;
  _n: number;
  readonly _dimensions: Vector3;
  readonly _planeRotation: Vector3;
  _localTransformation: boolean;
  _manualTransformationDirection: boolean;
  _individualTransformation: boolean;
  _symmetry: boolean;
  _dynamicOrigin: boolean;
  _proportion: boolean;
  _stepSize: number;
  _bendingPlane: 'xz' | 'xy' | 'yz' | undefined;
  updateDimensions(objects?: readonly Object3D[]): void;
  addEventListener: EventDispatcher<GizmoEvents>['addEventListener'];
}
