/*
 * Writes the steps that open, set, pause, resume and finalize a tool, and those that change an
 * object's parameters or close a panel. Each recorder composes the title and the instruction for
 * the learner and hands them to recording.addStep with the data for that step. Parameter recorders
 * first reduce the values to the changed ones and write nothing when none is left. Where a
 * selection check is asked for, it runs before the step is added, so that whatever it records
 * stands ahead of the tool's own step.
 */
import type { ParameterValues, StepSelection } from '../../../kernel/tutorial/steps';
import { copyAsSaved, recording } from './recording';
import { refreshCurrentSelectionMap, registerSelectionChangeIfNeeded } from './selectionSteps';
import {
  type ChangedValues,
  findChanges,
  listChanges,
  type OfTool,
  SET_PARAMETERS,
  type StartedTool,
  whereParametersAre,
} from './stepTexts';

type PausedTool = [
  toolId: string,
  toolName: string,
  placement: string | undefined,
  hotKey: string | undefined,
  category: string,
  checkSelection?: boolean,
];

/**
 * The order of the checks matters: the last line takes any other text for a toolbar category, so
 * "Mesh" reads "From the Mesh Category on the Toolbar choose ...". A missing or empty placement
 * means a button directly on the toolbar.
 */
function describeWayToTool(name: string, placement: string | undefined): string {
  if (!placement) return `Click ${name} on the Toolbar`;
  if (placement === 'Edit' || placement === 'View')
    return `From the ${placement} Menu on the Top Toolbar choose ${name}`;
  if (placement === 'toolPanel') return `From the tool panel choose ${name}`;
  if (placement === 'rightPanel') return `From the right panel choose ${name}`;
  return `From the ${placement} Category on the Toolbar choose ${name}`;
}

/**
 * Begins with a space and has no full stop, since it is joined to the end of an instruction;
 * without a hot key it adds nothing.
 */
const orShortcut = (hotKey: string | undefined) => (hotKey ? ` or use shortcut ${hotKey}` : '');

/**
 * Distinguishes just the tool panel. Every other placement, menus and categories included, reads
 * as a button on the toolbar.
 */
const describeToggle = (name: string, placement: string | undefined, hotKey: string | undefined) =>
  (placement === 'toolPanel' ? `From the tool panel click ${name}` : `Click ${name} on the Toolbar`) +
  orShortcut(hotKey);

export function recordToolActivation(
  ...[toolId, typeId, toolName, placement, hotKey, category, checkSelection, extra, selection, noGroup]: [
    ...StartedTool,
    checkSelection?: boolean,
    additionalData?: ParameterValues | null,
    selection?: StepSelection | null,
    noGroup?: boolean,
  ]
): void {
  // Has to precede addStep: a changed selection must be in the recording before the tool that
  // works on it is activated.
  if (checkSelection) registerSelectionChangeIfNeeded();
  // The group is the heading text, or false when noGroup is set. Missing extra data is stored as
  // an empty object, a missing selection as null.
  recording.addStep('toolActivation', {
    group: !noGroup && `Activate and use ${toolName}.`,
    title: `Activate ${toolName}`,
    description: describeWayToTool(toolName, placement) + orShortcut(hotKey),
    category,
    data: { toolId, typeId, toolName, additionalData: copyAsSaved(extra ?? {}) },
    selection: copyAsSaved(selection ?? null),
  });
}

export function recordToolFinalization(
  ...[toolId, toolName, category, extra, selection]: [
    ...OfTool,
    additionalData?: ParameterValues | null,
    selection?: StepSelection | null,
  ]
): void {
  recording.addStep('toolFinalization', {
    title: `Finalize ${toolName}`,
    description: `Tick the check mark (upper left corner) to finalize ${toolName}`,
    category,
    data: { toolId, toolName, additionalData: copyAsSaved(extra ?? {}) },
    selection: copyAsSaved(selection ?? null),
  });
  refreshCurrentSelectionMap();
}

/** Adds a step only when a value has changed. */
export function recordToolParameterChange(
  ...[toolId, toolName, category, values, previous, labels, isAdvanced, place, extra]: [
    ...OfTool,
    ...ChangedValues,
    advanced?: boolean,
    place?: string,
    additionalData?: ParameterValues | null,
  ]
): void {
  // Values {x: 2, y: 3} against {x: 2, y: 1} leave {y: 3}, which without labels reads "Set Y to
  // 3." Both the text and the stored data use this reduced set.
  const parameters = findChanges(values, previous);
  if (!parameters) return;
  // The hint about the advanced settings wins over a place; when both are given, the place is not
  // mentioned.
  const where = isAdvanced ? ' (some parameters can be found in Advanced Setting)' : whereParametersAre(place);
  // Added just when the text itself is among the changes, not whenever the text tool is used.
  const caution = toolId === 'textGenerator' && 'text' in parameters ? ' (All text are case sensitive).' : '';
  recording.addStep('toolParameterChange', {
    title: SET_PARAMETERS,
    description: `Set ${listChanges(parameters, labels)}${where}.${caution}`,
    category,
    data: { toolId, toolName, parameters, additionalData: copyAsSaved(extra ?? {}) },
  });
}

export function recordObjectParameterChanged(
  ...[category, values, previous, labels, place, extra]: [
    category: string,
    ...ChangedValues,
    place?: string,
    additionalData?: ParameterValues,
  ]
): void {
  // Same reduction as for a tool's parameters, but the step carries no tool id or name, as the
  // change belongs to the selected object.
  const parameters = findChanges(values, previous);
  if (!parameters) return;
  recording.addStep('objectParameterChanged', {
    title: SET_PARAMETERS,
    description: `Set ${listChanges(parameters, labels)}${whereParametersAre(place)}.`,
    category,
    data: { parameters, additionalData: copyAsSaved(extra ?? {}) },
  });
}

export function recordToolPause(...[toolId, toolName, placement, hotKey, category, checkSelection]: PausedTool): void {
  if (checkSelection) registerSelectionChangeIfNeeded();
  recording.addStep('toolPause', {
    title: `Pause ${toolName}`,
    description: describeToggle(toolName, placement, hotKey),
    category,
    data: { toolId, toolName },
  });
}

/**
 * Unlike a pause, a resume carries a group heading, as an activation does.
 */
export function recordToolResume(...[toolId, toolName, placement, hotKey, category, checkSelection]: PausedTool): void {
  if (checkSelection) registerSelectionChangeIfNeeded();
  recording.addStep('toolResume', {
    group: `Resume and use ${toolName}.`,
    title: `Resume ${toolName}`,
    description: describeToggle(toolName, placement, hotKey),
    category,
    data: { toolId, toolName },
  });
}

export function recordPanelClose(panelTitle: string, category: string): void {
  recording.addStep('panelClose', {
    title: 'Close panel',
    description: `Click 'X' to close ${panelTitle} panel.`,
    category,
    data: { panelTitle },
  });
}
