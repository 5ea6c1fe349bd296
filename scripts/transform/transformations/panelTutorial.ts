import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { isAwaited } from '../../tools/tutorialSettings';
import type { ExpectedParameters } from '../../tutorials/tutorialModeService';
import { AXES, type AxisFields } from '../axisFields';
import { bendingPlaneNames } from '../bendingPlaneNames';
import { isSameTurn, roundAll } from '../stepParameters';

/** What a step can ask the user to set. */
const PARAMETERS = [
  'symmetry',
  'snap',
  'dynamicOrigin',
  'bendingPlane',
  'proportionScale',
  'originLayer',
  'originPosition',
  'localTransformation',
  'individualTransformation',
  'stepSize',
  'moveMode',
  'scaleMode',
] as const;

/** Controls by the buttons as which steps know them. */
const BUTTONS = {
  repeat: 'repeatLastAction',
  centerObject: 'centerObject',
  manualGizmoPosition: 'transformationManualOrigin',
  manualTransformationDirection: 'manualTransformationDirection',
} as const;

const ALWAYS_IN_VIEW: readonly string[] = ['moveMode', 'scaleMode'];

type Parameter = (typeof PARAMETERS)[number];
type Feature = Parameter | keyof typeof BUTTONS | 'axisInput';

type BlockedFeatures = Record<Feature, boolean>;

/** An entry of a choice; a step marks the one to take. */
export interface Choice {
  readonly value: string;
  readonly label: string;
  highlighted: boolean;
}

/** What a playing tutorial locks and points out in a panel. */
export interface TaughtPanel {
  readonly mode: string;
  readonly showsChange: boolean;
  readonly axisData: AxisFields;
  readonly axisData2: AxisFields;
  readonly originLayers: readonly Choice[];
  readonly originPositions: readonly Choice[];
  readonly bendingPlanes: readonly Choice[];
  readonly blockedByTutorialsFeatures: BlockedFeatures;
  highglightAdvancedSettings: boolean;
}

const VALUE_TOLERANCE = 0.01;
/** A control that is being changed writes once more when it has finished. */
const GIVE_BACK_DELAY = 100;

const player = () => Services.tutorialModeService;

export const createBlockedFeatures = (): BlockedFeatures =>
  Object.fromEntries(
    [...PARAMETERS, ...Object.keys(BUTTONS), 'axisInput'].map((name) => [name, false]),
  ) as BlockedFeatures;

function pointOut(choices: readonly Choice[], expected: ExpectedParameters, name: string): void {
  for (const choice of choices) {
    const asked = expected[name]?.value;
    choice.highlighted = isAwaited(expected, name) && (asked === choice.value || asked === choice.label);
  }
}

/** The handle that the step asks for; undefined for steps without one. */
function findAskedHandle(): string | undefined {
  const type = player().getActiveStepType();
  if (type === 'transformation') return player().getAvailableGizmoDirection() || undefined;
  const { fromGizmo, direction } = player().getActiveStep()?.data.stepData ?? {};
  return type === 'dragCopy' && fromGizmo ? String(direction) : undefined;
}

/** Leaves the user only what the active step still waits for, and marks it. */
export function lockPanelForTutorial(panel: TaughtPanel): void {
  if (!player().isTutorialMode()) return;
  const controller = Services.mainService.getTransformations();
  const type = player().getActiveStepType();
  const expected = player().getAvailableParameters() ?? {};
  const { blockedByTutorialsFeatures: blocked } = panel;
  controller.unhighlightGizmo();

  for (const name of PARAMETERS) blocked[name] = type !== 'toolParameterChange' || !isAwaited(expected, name);
  for (const [feature, button] of Object.entries(BUTTONS)) {
    blocked[feature as keyof typeof BUTTONS] = !player().isButtonPressAvailable(button);
  }
  panel.highglightAdvancedSettings =
    PARAMETERS.some((name) => !blocked[name] && !ALWAYS_IN_VIEW.includes(name)) ||
    !blocked.manualGizmoPosition ||
    !blocked.manualTransformationDirection;

  const handle = findAskedHandle();
  if (handle) controller.highlightGizmoByDirection(handle);
  blocked.axisInput = type !== 'transformation' || handle !== undefined;
  for (const fields of [panel.axisData, panel.axisData2]) {
    const isShown = fields === (panel.showsChange ? panel.axisData2 : panel.axisData);
    for (const id of AXES) {
      fields[id].disabledByTutorial = blocked.axisInput || !isShown || !isAwaited(expected, id);
      fields[id].externalChangeHappened.call(undefined);
    }
  }
  pointOut(panel.originLayers, expected, 'originLayer');
  pointOut(panel.originPositions, expected, 'originPosition');
  pointOut(panel.bendingPlanes, expected, 'bendingPlane');
}

/**
 * Whether a playing tutorial, if any, asks for this value; the tutorial hears of it then. What it does not ask for
 * springs back.
 */
export function isValueAllowed(name: Parameter, value: unknown, giveBack: () => void): boolean {
  if (!player().isTutorialMode()) return true;
  const expected = player().getAvailableParameters()?.[name];
  // A step size can be tried out until it is right.
  const isFree = name === 'stepSize' && expected?.validated === false;
  if (isFree || (expected && expected.value === value)) {
    player().validateParameters({ [name]: value });
    return true;
  }
  setTimeout(giveBack, GIVE_BACK_DELAY);
  return false;
}

/** Whether the step waits for this part of the gizmo's origin; it can be tried out until it is right. */
export const isOriginPartAwaited = (name: 'originLayer' | 'originPosition'): boolean =>
  player().getActiveStepType() !== 'transformation' && isAwaited(player().getAvailableParameters() ?? {}, name);

/** Whether typed values are those that the step asks for; an axis that stays as it is never matters. */
export function areValuesAllowed(mode: string, typed: PlainPoint, current: PlainPoint): boolean {
  if (!player().isTutorialMode()) return true;
  if (player().getActiveStepType() === 'toolParameterChange' || player().getAvailableGizmoDirection()) return false;
  const expected = player().getAvailableParameters() ?? {};
  const values = roundAll(typed);
  const isSame = (one: number, other: unknown) => (mode === 'rotate' ? isSameTurn(one, other) : one === other);
  return AXES.every((id) => {
    const isUnchanged = Math.abs(values[id] - current[id]) <= VALUE_TOLERANCE;
    return isUnchanged || (isAwaited(expected, id) && isSame(values[id], expected[id].value));
  });
}

/** Does in the tutorial's place what its step asks for. */
export function playParameters(set: (name: string, value: unknown) => void): void {
  if (!player().isTutorialMode()) return;
  const awaited = Object.entries(player().getAvailableParameters() ?? {}).filter(([, { validated }]) => !validated);
  for (const [name, { value }] of awaited) {
    set(name, name === 'bendingPlane' ? bendingPlaneNames.getValue(String(value)) : value);
  }
}
