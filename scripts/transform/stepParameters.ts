import type { PlainPoint } from '../../kernel/geometry/contracts';
import { plainPoint } from '../../kernel/geometry/plainPoint';
import type { HandleSet } from '../../kernel/gizmos/handles/handleSet';
import { Services } from '../core/services';
import { bendingPlaneNames } from './bendingPlaneNames';

/** How a change was made, as the steps of tutorials keep it. */
export type StepParameters = ReturnType<typeof readStepParameters>;

const OBJECT_MODES = ['move', 'scale', 'rotate'];

const round = (value: number, digits: number) => Math.round(value * 10 ** digits) / 10 ** digits;

export const roundAll = ({ x, y, z }: PlainPoint): PlainPoint => ({ x: round(x, 2), y: round(y, 2), z: round(z, 2) });

const SAME_TURN = 0.02;

/** In degrees: whole turns lead back to the same place. */
export function isSameTurn(one: unknown, other: unknown): boolean {
  const apart = Math.abs(Number(one) - Number(other)) % 360;
  return Math.min(apart, 360 - apart) < SAME_TURN;
}

/** Under which heading a tutorial lists the mode. */
export const categoryOf = (mode: string): string => (OBJECT_MODES.includes(mode) ? 'transformObject' : 'deformObject');

export function readStepParameters(set: HandleSet, values: PlainPoint, gizmoPosition: PlainPoint) {
  const controller = Services.mainService.getTransformations();
  const { _moveTransformation, _scaleTransformation } = controller;
  const origin = Services.transformationsService.getOriginSettings();
  return {
    originLayer: origin?.layer ?? 'none',
    originPosition: origin?.position ?? 'none',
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
    ...roundAll(values),
    gizmoPosition: plainPoint(gizmoPosition),
    transformationDirection: plainPoint(controller._gizmoAxisDirections._yAxis),
    manualTransformationFirstPoint: plainPoint(controller._manualTransformationFirstPoint),
    manualTransformationSecondPoint: plainPoint(controller._manualTransformationSecondPoint),
  };
}

/** Tells the recorder what the panel shows now: a later step only has to say what differs from it. */
export function updateRecordedDefaults(changes: Partial<StepParameters>): void {
  const defaults = Services.transformationsService.getDefaultParameters();
  if (!defaults) return;
  Object.assign(defaults, changes);
  Services.tutorialRecordService.setTransformationDefaultParameters(defaults);
}
