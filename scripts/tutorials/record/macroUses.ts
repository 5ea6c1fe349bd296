import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { plainPoint } from '../../../kernel/geometry/plainPoint';
import type { ParameterValues } from '../../../kernel/tutorial/steps';
import { refreshCurrentSelectionMap } from './selectionSteps';
import { findChanges, type ParameterLabels, type StartedTool } from './stepTexts';
import { beginUse, type PathPick, ToolUse } from './toolUse';

interface ExtrusionMacro {
  repeat: number;
  steps: readonly { operation: string; amount: number; axisValues: PlainPoint }[];
}

type CopyStep = PlainPoint & { operation: string; removed?: boolean };

interface CopyMacro {
  amountOfCopies: number;
  steps: readonly CopyStep[];
}

const NEW_STEP: CopyStep = { operation: 'move', x: 0, y: 0, z: 0 };
const NEW_STEP_VALUES: ParameterValues = { ...NEW_STEP, amount: 0 };

function recordExtrusionMacro(use: ToolUse, { steps, repeat }: ExtrusionMacro): void {
  for (const { operation, amount, axisValues } of steps) {
    use.addSegment('Add Option', 'Click Add Option (you can find it in Advanced Settings) to add next macro step');
    use.set({ operation }, NEW_STEP_VALUES);
    const hasAmount = operation === 'extrusion' || operation === 'inset';
    use.set(hasAmount ? { amount } : { ...plainPoint(axisValues) }, NEW_STEP_VALUES);
  }
  use.set({ amountOfCopies: repeat }, { amountOfCopies: 1 });
}

/** Once for every Apply that leaves the tool open, and once for the last. */
export function recordExtrusionAndMacro(
  ...all: [
    ...StartedTool,
    newValues: ParameterValues,
    previousValues: ParameterValues,
    labels: ParameterLabels | undefined,
    macro: ExtrusionMacro,
    recordActivation?: boolean,
    applyAndContinue?: boolean,
    usesPath?: boolean,
    path?: PathPick | null,
  ]
): void {
  const [use, values, previous, labels, macro, isFirst, goesOn, usesPath, givenPath] = beginUse(...all);
  const path = usesPath && givenPath;
  if (isFirst) use.activate();
  if (path) {
    use.set({ extrusionMode: 'path' }, { extrusionMode: 'macro' }, { isAdvanced: true });
    use.clickPath(path, 'add path to extrusion');
  }
  use.set(values, previous, { labels });
  if (!path) recordExtrusionMacro(use, macro);
  if (goesOn) use.press('dynamicApply', 'Apply', `apply ${use.tool.toolName}`);
  else use.finalize();
}

const beginCopyOffsets = (category: string) => ToolUse.inside('copyOffset', '', 'Copy offsets', category);
const addOption = (use: ToolUse) => use.addSegment('Add Option', 'Click Add Option to add next macro step');

function nameAxes(axes: ParameterValues, isOn: boolean): string {
  const names = Object.keys(axes).filter((name) => Boolean(axes[name]) === isOn);
  return names.join(', ').toUpperCase();
}

function fillNewStep(use: ToolUse, step: CopyStep, extra?: ParameterValues): void {
  const axes = { ...plainPoint(step) };
  use.set({ operation: step.operation }, NEW_STEP_VALUES, { extra });
  if (step.operation !== 'mirror') use.set(axes, NEW_STEP_VALUES, { extra });
  else use.setAsTold(`Select ${nameAxes(axes, true)}.`, findChanges(axes, NEW_STEP_VALUES) ?? {}, extra);
}

function changeStep(use: ToolUse, step: CopyStep, previous: CopyStep, extra: ParameterValues): void {
  use.set({ operation: step.operation }, { ...previous }, { extra });
  const axes = findChanges({ ...plainPoint(step) }, { ...previous });
  if (!axes) return;
  if (step.operation !== 'mirror') {
    use.set(axes, {}, { extra });
    return;
  }
  const [on, off] = [nameAxes(axes, true), nameAxes(axes, false)];
  const told = [on && `select ${on}`, off && `deselect ${off}`].filter(Boolean).join(' and ');
  use.setAsTold(`From highlighted step ${told}.`, axes, extra);
}

function makeCopies(use: ToolUse, amountOfCopies: number, previousAmount: number): void {
  use.set({ amountOfCopies }, { amountOfCopies: previousAmount });
  use.press('multipleCopies', 'Copy', 'create copies');
  refreshCurrentSelectionMap();
}

/** Of the panel for copies with offsets, after copies were made with a new macro. */
export function recordMacro({ steps, amountOfCopies }: CopyMacro, category: string): void {
  const use = beginCopyOffsets(category);
  for (const [index, step] of steps.entries()) {
    if (index > 0) addOption(use);
    fillNewStep(use, step);
  }
  makeCopies(use, amountOfCopies, 1);
}

/** The same with a macro that was changed since the last copies; it still holds its removed steps. */
export function recordMacroEdit(previous: CopyMacro, { steps, amountOfCopies }: CopyMacro, category: string): void {
  if (steps.length === 0) return;
  const use = beginCopyOffsets(category);
  for (const [stepIndex, step] of steps.entries()) {
    const previousStep = previous.steps[stepIndex];
    if (step.removed) use.press(`macroStepRemove_${stepIndex}`, 'Remove', 'remove highlighted step');
    else if (previousStep) changeStep(use, step, previousStep, { stepIndex });
    else {
      addOption(use);
      fillNewStep(use, step, { stepIndex });
    }
  }
  makeCopies(use, amountOfCopies, previous.amountOfCopies);
}
