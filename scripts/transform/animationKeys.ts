import { Vector3 } from 'three';
import type {
  RecordedRegion,
  TransformationSettings as RecordedSettings,
} from '../../kernel/animation/animationRecords';
import type { Transformations } from '../../kernel/gizmos/transformations';
import { Services } from '../core/services';
import type { TransformationSettings } from './transformationSettings';

/** What a recorded animation needs to play a change again: how gizmo and selection stood before it. */
export interface AnimationSnapshots {
  transformation: RecordedSettings;
  region: RecordedRegion;
  /** The values of "scale" are percents of the size before. */
  isPercentage: boolean;
}

/** Undefined while no animation is recorded. */
export function takeAnimationSnapshots(
  { _parameters, _regionParameters: region }: Transformations,
  settings: TransformationSettings,
): AnimationSnapshots | undefined {
  if (!Services.mainService.getAnimationRecordingStatus()) return undefined;
  const { symmetry, proportion, localTransformation, individualTransformation } = settings;
  return {
    transformation: {
      manualGizmo: settings.manualGizmo,
      manualDirection: settings.manualDirection,
      size: _parameters._size.clone(),
      center: _parameters._center.clone(),
      min: _parameters._min.clone(),
      max: _parameters._max.clone(),
      axisHeight: _parameters._axisHeight,
      origin: settings.origin.clone(),
      offset: settings.offset.clone(),
      pivot: settings.pivot.clone(),
      direction: settings.direction,
      symmetry,
      proportion,
      localTransformation,
      individualTransformation,
      xAxis: settings.xAxis.clone(),
      yAxis: settings.yAxis.clone(),
      zAxis: settings.zAxis.clone(),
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
    isPercentage: settings.scaleMode === 'percentage',
  };
}

/** Records hold sizes only. */
function findSize(percents: Vector3, { transformation, region }: AnimationSnapshots): Vector3 {
  const { x, y, z } = (transformation.manualDirection && region._localSize) || transformation.size;
  return new Vector3(x, y, z).multiply(percents).divideScalar(100);
}

/** Adds a key to the animation of every selected object; nothing without snapshots, for then none is recorded. */
export function recordAnimationKeys(mode: string, value: Vector3, snapshots: AnimationSnapshots | undefined): void {
  if (!snapshots) return;
  const key = mode === 'scale' && snapshots.isPercentage ? findSize(value, snapshots) : value;
  const selectionMode = Services.mainService.getTransformations().getSelectionMode();
  for (const { geometry, name } of Services.threejsService.getSelectedObjects()) {
    geometry.registerTransformationDataForAnimation(
      mode,
      key.clone(),
      snapshots.transformation,
      name,
      selectionMode,
      snapshots.region,
    );
  }
  Services.eventManagerService.animationsAmountChanged();
}

/** Places and flattened sizes are kept as a difference, everything else as it was set. */
export const isKeptAsDifference = (mode: string): boolean => mode === 'move' || mode === 'flatten';
