import { Vector3 } from 'three';
import type { PlainPoint } from '../../kernel/geometry/contracts';
import type { HandleSet } from '../../kernel/gizmos/handles/handleSet';
import { sideVector } from '../../kernel/gizmos/handles/sideVectors';
import type { Transformations } from '../../kernel/gizmos/transformations';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import { isKeptAsDifference, recordAnimationKeys, settleAnimationKeys, takeAnimationSnapshots } from './animationKeys';
import type { TransformationEngine } from './transformationEngine';
import { readSettings, type TransformationSettings } from './transformationSettings';

/** What a typed transformation leaves to its caller. */
interface ExactOptions {
  skipSceneUpdate?: boolean;
  undoUsage?: UndoRedoOperation;
  noCompletionBroadcast?: boolean;
  noAutoSnap?: boolean;
}

/** How recorded transformations are played back. */
interface ReplayOptions extends ExactOptions {
  settings?: TransformationSettings;
  /**
   * An animation plays: the values are the change itself, of "scale" a size, and the stored start of the selection
   * stays in force.
   */
  valuesAreDelta?: boolean;
  snapToStep?: boolean;
}

/** How typed values enter the history. */
export interface StepOptions {
  isRepeatable?: boolean;
  /** Objects go back into the workspace without a word. */
  staysSilent?: boolean;
  /** The values are those of a drag of this handle, as a tutorial has recorded them. */
  direction?: string;
}

const AXES = ['x', 'y', 'z'] as const;
const NOTHING = new Vector3();

const toVector = ({ x, y, z }: PlainPoint) => new Vector3(x, y, z);

/** Applies exact values where the user drags no handle. */
export class ExactTransformation {
  readonly #engine: TransformationEngine;

  constructor(engine: TransformationEngine) {
    this.#engine = engine;
  }

  transform(values: PlainPoint, mode = this.#engine.mode, options: ExactOptions = {}): false | undefined {
    const controller = Services.mainService.getTransformations();
    const set = controller._modeMap.get(mode);
    if (!set) return false;
    this.#engine.typedValue.copy(toVector(values));
    controller.storeParameters([...Services.threejsService.getSelectedObjects()], mode, true);
    const shift = new Vector3();
    const delta = controller.prepareDeltaModeWise(values, mode, shift);
    if (!delta) return undefined;
    set.applyDelta(delta, mode === 'scale' ? NOTHING.clone() : shift);
    this.#finish(controller, set, mode, delta, options);
    forgetStart(controller);
    return undefined;
  }

  /** The same with the options of an earlier transformation, which are put back afterwards. */
  transformWithSettings(values: PlainPoint, mode = this.#engine.mode, options: ReplayOptions = {}): false | undefined {
    const controller = Services.mainService.getTransformations();
    const set = controller._modeMap.get(mode);
    if (!set) return false;
    const settings = options.settings ?? Services.repeatTransformationService.getLastTransformationSettings(mode);
    const restore = rememberOptions(controller, set);
    const origin = controller._origin.clone();
    try {
      applySettings(controller, set, settings);
      if (!options.valuesAreDelta) {
        set.updateDimensions();
        controller.storeParameters([...Services.threejsService.getSelectedObjects()], mode, true);
      } else if (settings.individualTransformation) {
        controller.groupForIndividualTransformation(controller._parameters._objects);
      }
      controller._parameters._pivot.copy(settings.manualGizmo ? settings.origin : settings.pivot);
      controller._origin.copy(settings.origin);
      const change = findChange(controller, set, toVector(values), settings, options);
      if (!change) return undefined;
      set.applyDelta(change.delta, change.shift);
      if (mode === 'move') origin.add(change.delta);
      this.#finish(controller, set, mode, change.delta, options);
      if (!options.valuesAreDelta) forgetStart(controller);
    } finally {
      restore();
      if (controller._manualPositionEnabled) controller.keepManualOrigin(origin);
    }
    return undefined;
  }

  /** As one step of the history, which can be repeated unless told otherwise; answers whether it was made. */
  applyAsStep(
    values: PlainPoint,
    mode: string,
    { isRepeatable = true, staysSilent = false, direction = '' }: StepOptions = {},
  ): boolean {
    const { mainService, repeatTransformationService: store, snapService } = Services;
    const { history } = this.#engine;
    const controller = mainService.getTransformations();
    const set = controller._modeMap.get(mode);
    if (!set || controller._transforming) return false;
    const before = set._dimensions.clone();
    history.rememberBefore(mode);
    try {
      controller.updateParameters(mode);
      if (isRepeatable) this.#engine.startMeasuring(mode);
      const settings = { ...readSettings(controller, set), direction };
      const snapshots = takeAnimationSnapshots(mode, controller, settings);
      this.#engine.typedValue.copy(values);
      if (direction) this.transformWithSettings(values, mode, { settings, snapToStep: true });
      else this.transform(values, mode, { noAutoSnap: staysSilent });
      if (staysSilent) this.#engine.bringInside(() => snapService.adjustPositionToGridSize());
      if (!this.#engine.hasChanged(mode, toVector(values))) {
        this.#engine.dropStep();
        return false;
      }
      mainService.updateHolder();
      const key = isKeptAsDifference(mode) ? toVector(values).sub(before) : toVector(values);
      recordAnimationKeys(mode, key, snapshots);
      settleAnimationKeys(snapshots, this.#engine.wayInside);
      if (isRepeatable) {
        store.setLastTransformationDirection(mode, direction);
        store.setLastTransformationSettings(mode, settings);
        this.#engine.registerChange(mode);
      }
      history.rememberAfter(mode);
      return true;
    } catch (error) {
      this.#engine.takeBack(error);
      return false;
    }
  }

  /** Makes the last change of the mode again, as a step of its own; answers the values that it led to. */
  repeat(mode: string): Vector3 | undefined {
    const { mainService, repeatTransformationService: store } = Services;
    const controller = mainService.getTransformations();
    const set = controller._modeMap.get(mode);
    if (!set || controller._transforming) return undefined;
    const settings = store.getLastTransformationSettings(mode);
    const delta = store.getLastTransformationDelta(mode);
    const target = measureWith(controller, set, settings).add(delta);
    this.#engine.history.rememberBefore(mode);
    try {
      controller.updateParameters(mode);
      const snapshots = takeAnimationSnapshots(mode, controller, settings);
      this.transformWithSettings(target, mode);
      if (!this.#engine.hasChanged(mode, target)) {
        this.#engine.dropStep();
        return undefined;
      }
      mainService.updateHolder();
      set.updateDimensions();
      recordAnimationKeys(mode, isKeptAsDifference(mode) ? delta : target, snapshots);
      settleAnimationKeys(snapshots, this.#engine.wayInside);
      this.#engine.history.rememberAfter(mode);
    } catch (error) {
      this.#engine.takeBack(error);
      throw error;
    }
    return target;
  }

  #finish(
    controller: Transformations,
    set: HandleSet,
    mode: string,
    delta: Vector3,
    { skipSceneUpdate, noCompletionBroadcast, noAutoSnap, undoUsage = this.#engine.history.usage }: ExactOptions,
  ): void {
    if (!skipSceneUpdate) {
      controller.updateMatrices();
      if (mode === 'move') {
        const { _origin, _ruler } = controller;
        _ruler.enableTransformationLine(new Vector3().subVectors(_origin, delta), _origin, true);
      }
      const staysInMatrix = mode === 'move' && controller.getSelectionMode() === 'object';
      if (!staysInMatrix || set._individualTransformation) controller.updateGeometry();
      if (!noCompletionBroadcast) {
        const events = Services.eventManagerService;
        setTimeout(() => events.objectTransformationCompleted());
        events.sceneUpdated();
      }
      if (!noAutoSnap) this.#engine.keepInWorkspace(mode, undoUsage);
    }
  }
}

/** A click that the gizmo waits for, to be placed or turned by hand, is still to come. */
function forgetStart(controller: Transformations): void {
  controller.updateVertexVisualization(Services.regionSelectionService.getActivePickingModeName());
  controller._parameters._objects.length = 0;
}

/** Answers what gives the gizmo the options back that it has now. */
export function rememberOptions(controller: Transformations, set: HandleSet): () => void {
  const axes = Object.values(controller._gizmoAxisDirections) as Vector3[];
  const vectors = [controller._offset, controller._parameters._pivot, ...axes];
  const before = vectors.map((vector) => vector.clone());
  const { _localTransformation, _individualTransformation, _manualTransformationDirection } = set;
  const { _dynamicOrigin, _bendingPlane, _proportion, _symmetry } = set;
  const { _scaleMode } = controller._scaleTransformation;
  return () => {
    for (const [index, vector] of vectors.entries()) vector.copy(before[index]);
    controller._scaleTransformation.setMode(_scaleMode);
    Object.assign(set, {
      _localTransformation,
      _individualTransformation,
      _manualTransformationDirection,
      _dynamicOrigin,
      _bendingPlane,
      _proportion,
      _symmetry,
    });
  };
}

/** What the set shows for the selection when it works as it did for an earlier change. */
function measureWith(controller: Transformations, set: HandleSet, settings: TransformationSettings): Vector3 {
  const restore = rememberOptions(controller, set);
  const origin = controller._origin.clone();
  try {
    applySettings(controller, set, settings);
    set.updateDimensions();
    return set._dimensions.clone();
  } finally {
    restore();
    controller._origin.copy(origin);
  }
}

/** Clears what the user has set for a mode, to work on the plain selection; answers what gives it back. */
export function borrowOptions(controller: Transformations, mode: 'move' | 'scale'): () => void {
  const set = mode === 'move' ? controller._moveTransformation : controller._scaleTransformation;
  const restore = rememberOptions(controller, set);
  const { _manualPositionEnabled, _moveTransformation, _surroundingBox: box } = controller;
  const origin = controller._origin.clone().sub(box.center);
  const { _mode } = _moveTransformation;
  _moveTransformation.setMode('moveTo');
  controller._scaleTransformation.setMode('size');
  controller.disableManualGizmoPosition();
  Object.assign(set, {
    _localTransformation: false,
    _individualTransformation: false,
    _manualTransformationDirection: false,
    _proportion: false,
    _symmetry: false,
  });
  return () => {
    restore();
    _moveTransformation.setMode(_mode);
    controller._manualPositionEnabled = _manualPositionEnabled;
    if (_manualPositionEnabled) controller.keepManualOrigin(origin.add(box.center));
  };
}

function applySettings(controller: Transformations, set: HandleSet, settings: TransformationSettings): void {
  const axes = controller._gizmoAxisDirections;
  if (set === controller._scaleTransformation) controller._scaleTransformation.setMode(settings.scaleMode ?? 'size');
  set._localTransformation = settings.localTransformation;
  set._individualTransformation = settings.individualTransformation;
  set._manualTransformationDirection = settings.manualDirection;
  set._dynamicOrigin = settings.dynamicOrigin ?? false;
  if (set._bendingPlane) set._bendingPlane = settings.bendingPlane ?? 'xz';
  set._proportion = settings.proportion;
  set._symmetry = settings.symmetry;
  controller._origin.copy(settings.origin);
  if (!settings.manualGizmo) controller._offset.copy(settings.offset);
  // A store that has never been written has no axes.
  if (settings.xAxis.lengthSq() > 0) {
    axes._xAxis.copy(settings.xAxis);
    axes._yAxis.copy(settings.yAxis);
    axes._zAxis.copy(settings.zAxis);
  }
  if (settings.xpzpAxis) axes._xpzpAxis.copy(settings.xpzpAxis);
  if (settings.xpzmAxis) axes._xpzmAxis.copy(settings.xpzmAxis);
}

interface Change {
  delta: Vector3;
  /** What the set takes beside the delta: a way of the centre, or the side that is pushed. */
  shift: Vector3;
}

function findChange(
  controller: Transformations,
  set: HandleSet,
  values: Vector3,
  settings: TransformationSettings,
  { valuesAreDelta, snapToStep }: ReplayOptions,
): Change | undefined {
  const mode = set._name;
  const shift = new Vector3();
  const delta = valuesAreDelta
    ? findPlayedDelta(controller, values, settings, mode, shift)
    : mode === 'flatten'
      ? values.clone().sub(set._dimensions).min(NOTHING)
      : controller.prepareDeltaModeWise(values, mode, shift);
  if (!delta) return undefined;
  if (snapToStep && settings.direction !== '' && mode !== 'scale' && mode !== 'move' && set._stepSize > 0) {
    for (const axis of AXES) delta[axis] = Math.round(delta[axis] / set._stepSize) * set._stepSize;
  }
  aimAtSide(mode, settings, delta, shift);
  return { delta, shift };
}

/** Of a playing animation: its sizes are measured from the stored start, not from what the selection has become. */
function findPlayedDelta(
  controller: Transformations,
  values: Vector3,
  { manualDirection }: TransformationSettings,
  mode: string,
  shift: Vector3,
): Vector3 | undefined {
  if (mode === 'move' || mode === 'flatten') return values.clone();
  if (mode !== 'scale') return controller.prepareDeltaModeWise(values, mode, shift);
  const base = manualDirection ? controller._regionParameters._localSize : controller._parameters._size;
  shift.subVectors(values, base).multiplyScalar(0.5);
  return new Vector3(...AXES.map((axis) => (base[axis] === 0 ? 1 : values[axis] / base[axis])));
}

/** Changes that began at one side of the selection are made at the same side again. */
function aimAtSide(
  mode: string,
  { direction, symmetry, individualTransformation }: TransformationSettings,
  delta: Vector3,
  shift: Vector3,
): void {
  const side = sideVector(direction === 'Y' ? 'Y+' : direction, new Vector3());
  if (mode === 'scale' && !individualTransformation) shift.multiply(side);
  else if (mode === 'scale' || mode === 'inflate') shift.copy(side);
  else if (mode === 'flatten') {
    if (direction === '') delta.min(NOTHING);
    if (direction === '' || symmetry) delta.multiplyScalar(0.5);
    if (side.x + side.y + side.z < 0) delta.negate();
    shift.copy(direction === 'XZfree' ? side.setScalar(1) : side);
  }
}
