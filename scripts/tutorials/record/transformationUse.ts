/*
 * Records a move, rotation or scaling as the steps that lead to it: frame flags, origin,
 * direction, other settings and at last the x, y and z values. All of them are measured against a
 * baseline kept in recording, which setTransformationDefaultParameters must have stored before;
 * without it nothing is written. The baseline is not renewed after a transformation here, so the
 * caller has to store the next one.
 */
import { Vector3 } from 'three';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { roundAll, type StepParameters } from '../../transform/stepParameters';
import { copyAsSaved, recording } from './recording';
import { registerSelectionChangeIfNeeded } from './selectionSteps';
import { findChanges, listChanges, nameSelection, omit, pick } from './stepTexts';
import { ToolUse } from './toolUse';

const FRAME_FLAGS = ['localTransformation', 'individualTransformation'] as const;
/**
 * The value "none" in either of these marks an origin that no longer follows a preset.
 */
const ORIGIN_PARTS = ['originLayer', 'originPosition'] as const;
/** These are recorded as buttons and clicks. */
const PICKED = [
  'gizmoPosition',
  'manualGizmo',
  'manualTransformationDirection',
  'transformationDirection',
  'manualTransformationFirstPoint',
  'manualTransformationSecondPoint',
];
const LABELS = { proportionScale: 'Keep Proportion', bendingPlane: 'Plane' };
const AXIS_LABELS = { x: 'x', y: 'y', z: 'z' };
const LEAST_ORIGIN_SHIFT = 1;
/**
 * For unit vectors the dot product is the cosine of the angle: 5 degrees give 0.996 and count as
 * the same direction, 10 degrees give 0.985 and do not.
 */
const SAME_DIRECTION = 0.99;

/** Answers whether the origin was set by hand. */
function recordOrigin({ tool }: ToolUse, now: StepParameters, before: StepParameters): boolean {
  if (!now.manualGizmo && ORIGIN_PARTS.every((name) => now[name] !== 'none')) return false;
  const origin = roundAll(now.gizmoPosition);
  // Compares the rounded origin, the same one the click will store. A shift of up to 1 is ignored,
  // so the caller goes on as if nothing had been set by hand.
  if (new Vector3().copy(origin).distanceTo(before.gizmoPosition) <= LEAST_ORIGIN_SHIFT) return false;
  const use = ToolUse.inside(tool.toolId, 'transformation', tool.toolName, 'adjustPosition');
  use.press('transformationManualOrigin', 'Manual origin position', 'set origin position');
  use.click('grid', origin, 'set origin position', null);
  return true;
}

function recordDirection(use: ToolUse, now: StepParameters, before: StepParameters): void {
  const [has, had] = [now.manualTransformationDirection, before.manualTransformationDirection];
  const agreement = new Vector3().copy(now.transformationDirection).dot(before.transformationDirection);
  // An unchanged manual direction needs no step. A changed one is restored to the default first
  // and then set anew with two clicks; one that was given up gets just the restoring step.
  if (has && had && agreement >= SAME_DIRECTION) return;
  if (had) use.press('manualTransformationDirection', 'Restore Default Direction', 'restore default gizmo direction');
  if (!has) return;
  const phrase = 'set transformation direction';
  use.press('manualTransformationDirection', 'Manual Transformation Direction', phrase);
  use.click('grid', now.manualTransformationFirstPoint, phrase, null);
  use.click('grid', now.manualTransformationSecondPoint, phrase, null);
}

/** What the next transformation is compared with. */
export function setTransformationDefaultParameters(parameters: StepParameters): void {
  recording.transformationBaseline = copyAsSaved(parameters);
}

/** The direction is that of the dragged handle, and empty for typed values. */
export function recordTransformation(
  toolId: string,
  toolName: string,
  category: string,
  now: StepParameters,
  direction: string,
  axes?: Readonly<Record<string, PlainPoint>>,
): void {
  const before = recording.transformationBaseline;
  if (!before) return;
  const use = ToolUse.inside(toolId, 'transformation', toolName, category);
  // Flags that are off now are handled ahead of origin and direction, and set writes a step just
  // for those that differ from the baseline. Flags that are on wait for the common settings below.
  const flagsOff = FRAME_FLAGS.filter((name) => !now[name]);
  for (const name of flagsOff) use.set(pick(now, name), before, { isAdvanced: true });
  const placedByHand = recordOrigin(use, now, before) ? ORIGIN_PARTS.filter((name) => now[name] === 'none') : [];
  recordDirection(use, now, before);

  // Origin and direction steps are written by now and stay, even if no axis value changed and the
  // transformation itself is skipped.
  const parameters = findChanges(pick(now, 'x', 'y', 'z'), before);
  if (!parameters) return;
  registerSelectionChangeIfNeeded();
  // Leaves out what other steps already tell: the axis values, picked points, flags that are off,
  // and origin parts replaced by a manual origin.
  const settings = omit(now, 'x', 'y', 'z', ...PICKED, ...flagsOff, ...placedByHand);
  use.set(settings, before, { labels: LABELS, isAdvanced: true });
  recording.addStep('transformation', {
    title: `${toolName.charAt(0).toUpperCase()}${toolName.slice(1)} the selected ${nameSelection('regions')}`,
    description: `Set ${listChanges(parameters, AXIS_LABELS)}${direction ? ' using highlighted gizmo' : ''}.`,
    category,
    data: { toolId, toolName, parameters, direction, additionalData: copyAsSaved({ axisDirection: axes }) },
  });
}
