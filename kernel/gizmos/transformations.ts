import type { Object3D, Vector3 } from 'three';
import type { ViewCamera } from '../scene/viewCamera';
import type { DragParameters } from './dragParameters';
import type { RegionParameters } from './regionParameters';
import type { TransformationGizmos } from './transformationGizmos';

export type SelectionMode = 'object' | 'region';
/** "small", "medium"; any other text is large. */
export type HelperSize = string;

/** The one controller that says what is being transformed, how, and where its handles stand. */
export interface Transformations extends Object3D {
  /** One of the gizmo sets' names, "none", or a text of the align tool. */
  _mode: string;
  _selectionMode: SelectionMode;
  /** True while a handle is dragged. */
  _transforming: boolean;
  _activeTransformation: TransformationGizmos | undefined;
  readonly _origin: Vector3;
  readonly _offset: Vector3;
  _camera: ViewCamera | undefined;
  readonly _parameters: DragParameters;
  readonly _regionParameters: RegionParameters;
  readonly _moveTransformation: TransformationGizmos;
  readonly _scaleTransformation: TransformationGizmos;
  readonly _rotationTransformation: TransformationGizmos;
  readonly _skewTransformation: TransformationGizmos;
  readonly _taperTransformation: TransformationGizmos;
  readonly _twistTransformation: TransformationGizmos;
  readonly _bendTransformation: TransformationGizmos;
  readonly _inflateTransformation: TransformationGizmos;
  readonly _flattenTransformation: TransformationGizmos;
  readonly _extrusionTransformation: TransformationGizmos;
  readonly _cubeSelection: TransformationGizmos;
  setMode(mode: string | undefined, objects?: readonly Object3D[]): void;
  clear(keepSnapState?: boolean): this;
  setSelectionMode(mode: SelectionMode): void;
  getSelectionMode(): SelectionMode;
  updateDimensions(): void;
  updatePivotPosition(): void;
  updateCamera(): void;
  setGizmoSize(size: HelperSize): void;
  setHelperSize(size: HelperSize): void;
}
