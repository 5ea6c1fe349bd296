import { type Matrix4, Vector3 } from 'three';
import {
  type RecordedRegion,
  type TransformationSettings as RecordedSettings,
  TransformationData,
} from '../../kernel/animation/animationRecords';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { copyPositions } from '../../kernel/gizmos/drag/dragStart';
import { listPieces } from '../../kernel/gizmos/drag/individualGroups';
import { planeAxes } from '../../kernel/gizmos/handles/bendingPlanes';
import type { Transformations } from '../../kernel/gizmos/transformations';
import { Services } from '../core/services';
import { measureExactly } from './exactBox';
import type { TransformationSettings } from './transformationSettings';

/** What a recorded animation needs to play a change again: how gizmo and selection stood before it. */
export interface AnimationSnapshots {
  transformation: RecordedSettings;
  region: RecordedRegion;
  /** The values of "scale" are percents of the size before. */
  isPercentage: boolean;
  /** The keys made from this. */
  keys: Map<SceneObject, TransformationData>;
  /** Where the vertices were of objects whose parts are resized each by itself: a size can't tell those of all parts. */
  partedStarts?: PartedStart[];
}

interface PartedStart {
  object: SceneObject;
  positions: Float64Array;
  matrix: Matrix4;
}

const AXES = ['x', 'y', 'z'] as const;

/** Without the room that a solid keeps for further vertices. */
const readPlaces = (object: SceneObject) => copyPositions(object).subarray(0, object.geometry.getVertexAmount() * 3);

const notePartedStart = (object: SceneObject): PartedStart => ({
  object,
  positions: readPlaces(object),
  matrix: object.matrix.clone(),
});

/** Undefined while no animation is recorded. */
export function takeAnimationSnapshots(
  mode: string,
  { _parameters, _regionParameters: region }: Transformations,
  settings: TransformationSettings,
): AnimationSnapshots | undefined {
  if (!Services.mainService.getAnimationRecordingStatus()) return undefined;
  const { symmetry, proportion, localTransformation, individualTransformation, bendingPlane, dynamicOrigin } = settings;
  return {
    transformation: {
      manualGizmo: settings.manualGizmo,
      manualDirection: settings.manualDirection,
      size: _parameters._size.clone(),
      center: _parameters._center.clone(),
      min: _parameters._min.clone(),
      max: _parameters._max.clone(),
      axisHeight: _parameters._size[planeAxes(bendingPlane).height],
      origin: settings.origin.clone(),
      offset: settings.offset.clone(),
      pivot: settings.pivot.clone(),
      direction: settings.direction,
      symmetry,
      proportion,
      localTransformation,
      individualTransformation,
      bendingPlane,
      dynamicOrigin,
      xAxis: settings.xAxis.clone(),
      yAxis: settings.yAxis.clone(),
      zAxis: settings.zAxis.clone(),
    },
    region: {
      _verticesToTransform: [...region._verticesToTransform],
      _pieces: individualTransformation && region._mesh ? listPieces(region._mesh, region) : undefined,
      _min: region._min.clone(),
      _max: region._max.clone(),
      _center: region._center.clone(),
      _normal: region._normal.clone(),
      _size: region._size.clone(),
      _localSize: region._localSize.clone(),
    },
    isPercentage: settings.scaleMode === 'percentage',
    keys: new Map(),
    partedStarts:
      mode === 'scale' && individualTransformation
        ? Services.threejsService.getSelectedObjects().map(notePartedStart)
        : undefined,
  };
}

/** Records hold sizes only. */
function findSize(percents: Vector3, { transformation, region }: AnimationSnapshots): Vector3 {
  const { x, y, z } = (transformation.manualDirection && region._localSize) || transformation.size;
  return new Vector3(x, y, z).multiply(percents).divideScalar(100);
}

/** Adds a key to the animation of every selected object; nothing without snapshots, for then none is recorded. */
export function recordAnimationKeys(mode: string, value: Vector3, snapshots: AnimationSnapshots | undefined): void {
  if (!snapshots || snapshots.partedStarts) return;
  const key = mode === 'scale' && snapshots.isPercentage ? findSize(value, snapshots) : value;
  const controller = Services.mainService.getTransformations();
  const selectionMode = controller.getSelectionMode();
  const selected = Services.threejsService.getSelectedObjects();
  const swellsAsOne = mode === 'inflate' && selected.length > 1;
  const settings = { ...snapshots.transformation, reach: swellsAsOne ? controller._parameters._reach : 0 };
  for (const object of selected) {
    const { geometry, name } = object;
    geometry.registerTransformationDataForAnimation(mode, key.clone(), settings, name, selectionMode, snapshots.region);
    const made: unknown = geometry.getRegisteredAnimations().at(-1);
    if (made instanceof TransformationData) snapshots.keys.set(object, made);
  }
  Services.eventManagerService.animationsAmountChanged();
}

/** Places and flattened sizes are kept as a difference, everything else as it was set. */
export const isKeptAsDifference = (mode: string): boolean => mode === 'move' || mode === 'flatten';

function recordParts({ object, positions, matrix }: PartedStart): void {
  object.updateMatrix();
  const toStart = matrix.clone().invert().multiply(object.matrix);
  const point = new Vector3();
  const reached = readPlaces(object);
  for (let at = 0; at < reached.length; at += 3)
    point.fromArray(reached, at).applyMatrix4(toStart).toArray(reached, at);
  object.geometry.registerMorphTargetDataForAnimation(positions, reached, object.name, 'scale');
}

/** Lets the film end where the workspace has kept the objects. */
export function settleAnimationKeys(snapshots: AnimationSnapshots | undefined, way: Vector3): void {
  if (snapshots?.partedStarts) {
    snapshots.partedStarts.forEach(recordParts);
    Services.eventManagerService.animationsAmountChanged();
    return;
  }
  if (!snapshots || way.lengthSq() === 0) return;
  for (const [object, key] of snapshots.keys) {
    const { min, max } = measureExactly([object]);
    key._wayInside.copy(way);
    for (const axis of AXES) key._sidesInside[axis] = (way[axis] > 0 ? min : max)[axis];
  }
}
