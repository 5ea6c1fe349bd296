import { type Matrix4, Vector3 } from 'three';
import type { SceneObject } from '../../geometry/contracts';

/** What is being transformed and how it stood when the drag began: one record for the whole page. */
export interface DragParameters {
  _objects: SceneObject[];
  /** Each object's matrix at the start, parallel to `_objects`, as are the next three. */
  _matrices: Matrix4[];
  _avgVertexNormals: Vector3[];
  _positions: Float64Array[];
  _vertexNormals: Float64Array[];
  readonly _size: Vector3;
  readonly _center: Vector3;
  readonly _min: Vector3;
  readonly _max: Vector3;
  readonly _dimensions: Vector3;
  readonly _pivot: Vector3;
  /** Extent of the selection across the bending plane. */
  _axisHeight: number;
  /** How far from the origin the objects swell; at least as far as this says already. */
  _reach: number;
  /** The change since the start. */
  readonly _tdelta: Vector3;
  /** The angle reached, in degrees. */
  _pangle: number;
  readonly _startPoint: Vector3;
  readonly _rotationPivot: Vector3;
}

export const dragParameters: DragParameters = {
  _objects: [],
  _matrices: [],
  _avgVertexNormals: [],
  _positions: [],
  _vertexNormals: [],
  _size: new Vector3(),
  _center: new Vector3(),
  _min: new Vector3(),
  _max: new Vector3(),
  _dimensions: new Vector3(),
  _pivot: new Vector3(),
  _axisHeight: 0,
  _reach: 0,
  _tdelta: new Vector3(),
  _pangle: 0,
  _startPoint: new Vector3(),
  _rotationPivot: new Vector3(),
};
