/*
 * Holds what it takes to repeat a transformation as plain values, apart from the gizmos it came
 * from. One function gives a blank record, the other fills one from the controller and the handle
 * set as they stand at the call. Both build new vectors, so a record can be changed without
 * touching another record or the controller.
 */
import { Vector3 } from 'three';
import type { HandleSet } from '../../kernel/gizmos/handles/handleSet';
import type { Transformations } from '../../kernel/gizmos/transformations';

/** How a transformation was made: enough to make it again, on whatever is selected then. */
export interface TransformationSettings {
  /** The gizmo had been placed by hand. */
  manualGizmo: boolean;
  /**
   * `readonly` fixes only the reference; the vector's numbers can still be overwritten in place.
   */
  readonly size: Vector3;
  readonly origin: Vector3;
  readonly offset: Vector3;
  readonly pivot: Vector3;
  /** What the dragged handle stands for; empty for typed values. */
  direction: string;
  /**
   * Counts a flatten drag on both sides: a way of 3 takes 6 off the dimension.
   */
  symmetry: boolean;
  proportion: boolean;
  localTransformation: boolean;
  individualTransformation: boolean;
  manualDirection: boolean;
  dynamicOrigin: boolean;
  bendingPlane: 'xz' | 'xy' | 'yz';
  /**
   * Writable because `registerChange` sets it to 'percentage' after dragging parts that are sized
   * individually.
   */
  scaleMode: 'size' | 'percentage';
  readonly xAxis: Vector3;
  readonly yAxis: Vector3;
  readonly zAxis: Vector3;
  /**
   * Neither function below fills this or the next axis, so readers must expect undefined.
   */
  readonly xpzpAxis?: Vector3;
  readonly xpzmAxis?: Vector3;
}

export const createSettings = (): TransformationSettings => ({
  manualGizmo: false,
  size: new Vector3(),
  origin: new Vector3(),
  offset: new Vector3(),
  pivot: new Vector3(),
  direction: '',
  symmetry: false,
  proportion: false,
  localTransformation: false,
  individualTransformation: false,
  manualDirection: false,
  dynamicOrigin: false,
  bendingPlane: 'xz',
  scaleMode: 'size',
  xAxis: new Vector3(),
  yAxis: new Vector3(),
  zAxis: new Vector3(),
});

/** How the set would transform now. */
export function readSettings(controller: Transformations, set: HandleSet): TransformationSettings {
  // Call this while the handle is still selected; without one the direction becomes '', which
  // stands for typed values.
  const { _parameters, _gizmoAxisDirections: axes, _scaleTransformation } = controller;
  return {
    manualGizmo: controller._manualPositionEnabled,
    size: _parameters._size.clone(),
    origin: controller._origin.clone(),
    offset: controller._offset.clone(),
    pivot: _parameters._pivot.clone(),
    direction: controller._selectedGizmo?.direction ?? '',
    symmetry: set._symmetry,
    proportion: set._proportion,
    localTransformation: set._localTransformation,
    individualTransformation: set._individualTransformation,
    manualDirection: set._manualTransformationDirection,
    dynamicOrigin: set._dynamicOrigin,
    bendingPlane: set._bendingPlane ?? 'xz',
    scaleMode: set === _scaleTransformation ? _scaleTransformation._scaleMode : 'size',
    xAxis: axes._xAxis.clone(),
    yAxis: axes._yAxis.clone(),
    zAxis: axes._zAxis.clone(),
  };
}
