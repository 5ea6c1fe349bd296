import { MathUtils, Quaternion, Vector3 } from 'three';
import {
  type RecordedRegion,
  type TransformationSettings as RecordedSettings,
  TransformationData,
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
  /** The keys made from this, one per object. */
  keys: TransformationData[];
}

const AXES = ['x', 'y', 'z'] as const;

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
    keys: [],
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
    const made: unknown = geometry.getRegisteredAnimations().at(-1);
    if (made instanceof TransformationData) snapshots.keys.push(made);
  }
  Services.eventManagerService.animationsAmountChanged();
}

/** Places and flattened sizes are kept as a difference, everything else as it was set. */
export const isKeptAsDifference = (mode: string): boolean => mode === 'move' || mode === 'flatten';

/** The point that scaling has to leave in place to end that much farther on. */
function moveCenter({ _center, _delta, _size, _proportion }: TransformationData, way: Vector3): void {
  const factors = AXES.map((axis) => (_size[axis] === 0 ? 1 : _delta[axis] / _size[axis]));
  const leading = factors.reduce((one, other) => (Math.abs(other - 1) > Math.abs(one - 1) ? other : one));
  for (const [index, axis] of AXES.entries()) {
    const factor = _proportion ? leading : factors[index];
    if (factor !== 1) _center[axis] += way[axis] / (1 - factor);
  }
}

/** The same for a turn, which goes about a point beside the old one. */
function movePivot(key: TransformationData, way: Vector3): void {
  const gizmoAxes = [key._xAxis, key._yAxis, key._zAxis];
  const turn = new Quaternion();
  for (const [index, axis] of AXES.entries()) {
    const about = key._manualDirection ? gizmoAxes[index] : new Vector3().setComponent(index, 1);
    turn.multiply(new Quaternion().setFromAxisAngle(about, key._delta[axis] * MathUtils.DEG2RAD));
  }
  const about = new Vector3(turn.x, turn.y, turn.z);
  const sine = about.length();
  if (sine < 1e-6) return;
  const across = about
    .divideScalar(sine)
    .cross(way)
    .multiplyScalar(turn.w / sine);
  const shift = across.add(way).multiplyScalar(0.5);
  for (const point of [key._pivot, key._origin]) point.add(shift);
}

/** Lets the film end where the workspace has kept the objects: a box that is turned on the floor rolls over it. */
export function settleAnimationKeys(snapshots: AnimationSnapshots | undefined, way: Vector3): void {
  if (!snapshots || way.lengthSq() === 0) return;
  for (const key of snapshots.keys) {
    if (key._selectionMode !== 'object' || key._individualTransformation) continue;
    if (key._mode === 'move') key._delta.add(way);
    else if (key._mode === 'rotate') movePivot(key, way);
    else if (key._mode === 'scale' && !key._manualDirection) moveCenter(key, way);
  }
}
