import type { TransformationGizmos } from '../../kernel/gizmos/transformationGizmos';
import type { Transformations } from '../../kernel/gizmos/transformations';

/** Copies what a recorded animation needs to play a drag again. */
export function takeAnimationSnapshots(controller: Transformations, set: TransformationGizmos) {
  const { _parameters, _regionParameters: region, _gizmoAxisDirections: axes } = controller;
  return {
    transformation: {
      manualGizmo: controller._manualPositionEnabled,
      manualDirection: set._manualTransformationDirection,
      size: _parameters._size.clone(),
      center: _parameters._center.clone(),
      min: _parameters._min.clone(),
      max: _parameters._max.clone(),
      axisHeight: _parameters._axisHeight,
      origin: controller._origin.clone(),
      offset: controller._offset.clone(),
      pivot: _parameters._pivot.clone(),
      direction: controller._selectedGizmo?.direction ?? '',
      symmetry: set._symmetry,
      proportion: set._proportion,
      localTransformation: set._localTransformation,
      individualTransformation: set._individualTransformation,
      xAxis: axes._xAxis.clone(),
      yAxis: axes._yAxis.clone(),
      zAxis: axes._zAxis.clone(),
    },
    region: {
      _verticesToTransform: [...region._verticesToTransform],
      _min: region._min.clone(),
      _max: region._max.clone(),
      _center: region._center.clone(),
      _normal: region._normal.clone(),
      _size: region._size.clone(),
      _localSize: region._localSize.clone(),
    },
  };
}
