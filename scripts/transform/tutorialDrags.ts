import type { Vector3 } from 'three';
import type { PlainPoint } from '../../kernel/geometry/contracts';
import type { TransformationGizmos } from '../../kernel/gizmos/transformationGizmos';
import { Services } from '../core/services';
import { bendingPlaneNames } from './bendingPlaneNames';

/** A tutorial's step that gives no direction still asks for a handle without one. */
const EXACT = ['move', 'scale', 'inflate', 'flatten'];
const OBJECT_MODES = ['move', 'scale', 'rotate'];

const plain = ({ x, y, z }: PlainPoint) => ({ x, y, z });
const round = (value: number, digits: number) => Math.round(value * 10 ** digits) / 10 ** digits;
const roundAll = ({ x, y, z }: PlainPoint) => ({ x: round(x, 2), y: round(y, 2), z: round(z, 2) });

/** Why nothing may be dragged in this step of a tutorial; undefined when it may. */
export function refusesTransformations(): string | undefined {
  const tutorial = Services.tutorialModeService;
  if (!tutorial.isTutorialMode() || tutorial.getActiveStepType() === 'transformation') return undefined;
  return 'messages/tutorials/transformationBlockedByTutorial';
}

/** Why this handle may not be dragged; undefined when it may. */
export function asksForHandle(mode: string, direction: string): string | undefined {
  const tutorial = Services.tutorialModeService;
  if (!tutorial.isTutorialMode()) return undefined;
  const asked = tutorial.getAvailableGizmoDirection() ?? '';
  const isRefused = direction !== asked && (EXACT.includes(mode) || asked !== '');
  return isRefused ? 'messages/tutorials/gizmoBlockedByTutorial' : undefined;
}

/** Takes a drag back that the step did not ask for. */
export function validateTutorialValues(values: Vector3): void {
  const tutorial = Services.tutorialModeService;
  if (!tutorial.isTutorialMode() || tutorial.validateParameters(roundAll(values), true)) return;
  Services.undoRedoService.undo('wrongTutorialParam');
  const picking = Services.regionSelectionService.getActivePickingModeName();
  Services.mainService.getTransformations().updateVertexVisualization(picking);
}

/** Records a drag as a step that learners repeat. */
export function recordTutorialStep(set: TransformationGizmos, values: Vector3, direction: string): void {
  const controller = Services.mainService.getTransformations();
  const { _gizmoAxisDirections: axes, _moveTransformation, _scaleTransformation } = controller;
  const { layer, position } = Services.objectTransformationsService.getOriginPositionDescriptor() ?? {};
  const parameters = {
    originLayer: layer ?? 'none',
    originPosition: position ?? 'none',
    symmetry: set._symmetry,
    dynamicOrigin: set._dynamicOrigin,
    proportionScale: set._proportion,
    localTransformation: set._localTransformation,
    individualTransformation: set._individualTransformation,
    manualTransformationDirection: set._manualTransformationDirection,
    bendingPlane: bendingPlaneNames.getName(set._bendingPlane ?? 'xz'),
    stepSize: set._stepSize,
    moveMode: set === _moveTransformation ? _moveTransformation._mode : 'moveTo',
    scaleMode: set === _scaleTransformation ? _scaleTransformation._scaleMode : 'size',
    manualGizmo: controller._manualPositionEnabled,
    ...roundAll({ x: round(values.x, 3), y: round(values.y, 3), z: round(values.z, 3) }),
    gizmoPosition: plain(controller._origin),
    transformationDirection: plain(axes._yAxis),
    manualTransformationFirstPoint: plain(controller._manualTransformationFirstPoint),
    manualTransformationSecondPoint: plain(controller._manualTransformationSecondPoint),
  };
  const { _xAxis, _yAxis, _zAxis, _xpzpAxis, _xpzmAxis } = axes;
  const drawnAxes = {
    xAxis: plain(_xAxis),
    yAxis: plain(_yAxis),
    zAxis: plain(_zAxis),
    xpzpAxis: plain(_xpzpAxis),
    xpzmAxis: plain(_xpzmAxis),
  };
  Services.tutorialRecordService.recordTransformation(
    set._name,
    set._name,
    OBJECT_MODES.includes(set._name) ? 'transformObject' : 'deformObject',
    parameters,
    direction,
    set._manualTransformationDirection ? drawnAxes : undefined,
  );
}
