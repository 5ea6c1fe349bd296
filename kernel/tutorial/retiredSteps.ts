/*
 * Translates single steps of version 1 into steps that present tools understand. A step of a
 * retired tool gives way to a whole sequence for its successor, while other steps keep their place
 * and at most have values, texts or the type renewed. The input step is never changed: each
 * renewal is a copy, which matters because the data of steps is shared.
 */
import { isRecord } from '../base/isRecord';
import type { ParameterValues, TutorialStep } from './steps';
import type { StepTexts } from './tutorial';

type StepWithTexts = TutorialStep & StepTexts;

/**
 * Keyed by unknown, since the value looked up comes unchecked from a file.
 */
const FOLLOW_PATH_DIRECTIONS = new Map<unknown, string>([
  ['Front', 'Back / Front'],
  ['Top', 'Bottom / Top'],
  ['Right', 'Left / Right'],
]);

/**
 * Gives the opening and closing steps of a tool, and the maker for steps between them, all with
 * the same tool and action type.
 */
function describeUtility(toolId: string, toolName: string, hotKey: string, actionType: string) {
  // The tool's id and name are spread last, so that `more` cannot replace them, though it may
  // replace the empty additionalData. No selection is carried over.
  const make = (type: string, stepTitle: string, stepDescription: string, more?: ParameterValues): StepWithTexts => ({
    type,
    stepData: { additionalData: {}, ...more, toolId, toolName },
    selection: null,
    stepTitle,
    stepDescription,
    actionType,
    detailsDescription: '',
  });
  const choose = `From the Utilities Category on the Toolbar choose ${toolName} or use shortcut (${hotKey})`;
  return {
    make,
    activation: make('toolActivation', `Activate ${toolName}`, choose, { typeId: 'utilities' }),
    finalization: make('toolFinalization', `Finalize ${toolName}`, `Click to finalize ${toolName}`),
  };
}

/**
 * The author's details move to the activation alone, so that they are not shown twice.
 */
function replaceRemoveDuplicates({ detailsDescription }: StepWithTexts): StepWithTexts[] {
  const { activation, finalization } = describeUtility('geomClean', 'Geom Clean', 'U+C', 'Edit the selected object');
  return [{ ...activation, detailsDescription }, finalization];
}

/**
 * Takes nothing from the old step, so its details are dropped. The method must be set between
 * activation and finalization to take effect in that run.
 */
function replaceMerge(): StepWithTexts[] {
  const combine = describeUtility('combineObjects', 'Combine', 'U+O', 'Combine the selected objects');
  const method = { parameters: { method: 'merge' } };
  const choice = combine.make('toolParameterChange', 'Set parameters', 'Set Method to merge.', method);
  return [combine.activation, choice, combine.finalization];
}

/**
 * Parameters that are missing or no record count as empty, so the result has a record in any case.
 */
function changeParameters(step: StepWithTexts, change: (value: unknown, name: string) => unknown) {
  const old = isRecord(step.stepData.parameters) ? step.stepData.parameters : {};
  const parameters = Object.fromEntries(Object.entries(old).map(([name, value]) => [name, change(value, name)]));
  return { ...step, stepData: { ...step.stepData, parameters } };
}

/** Turns once counted the other way round. */
function reverseTurn(step: StepWithTexts): StepWithTexts {
  // Subtracting from 0 leaves a zero turn at 0, where a minus sign would make it -0.
  const reversed = changeParameters(step, (value) => 0 - Number(value));
  // The description quotes the values, so it is written anew from the reversed ones: x 90 and y 45
  // give "Set x to -90, y to -45".
  const values = Object.entries(reversed.stepData.parameters).map(([name, value]) => `${name} to ${value}`);
  return { ...reversed, stepDescription: `Set ${values.join(', ')}` };
}

function renameBoolean(step: StepWithTexts): StepWithTexts {
  const rename = (text: string) => text.replace('Stitch & Scoop', 'Boolean');
  return { ...step, stepTitle: rename(step.stepTitle), stepDescription: rename(step.stepDescription) };
}

function renewStep(step: StepWithTexts): StepWithTexts {
  switch (`${step.stepData.toolId} ${step.type}`) {
    case 'followPath toolParameterChange':
      // Only `direction` is translated; another parameter that happens to hold "Top" stays, and so
      // does a direction the map lacks.
      return changeParameters(step, (value, name) =>
        name === 'direction' ? (FOLLOW_PATH_DIRECTIONS.get(value) ?? value) : value,
      );
    case 'align toolParameterChange':
      // Only a true swap becomes "end"; false and other parameters pass unchanged.
      return changeParameters(step, (value, name) =>
        value === true && (name === 'swapOrigin' || name === 'swapReference') ? 'end' : value,
      );
    case 'rotate transformation':
    case 'twist transformation':
      return reverseTurn(step);
    case 'boolean toolActivation':
      return renameBoolean(step);
    default:
      // Steps with an empty type are taken for changes of a boolean.
      return step.type ? step : { ...step, type: 'booleanChanges' };
  }
}

/** The steps that do today what a step of version 1 did. */
export function upgradeStep(step: StepWithTexts): StepWithTexts[] {
  // One step may become two or three, so the caller must number the steps after upgrading, not
  // before.
  if (step.stepData.toolId === 'removeDuplicates') return replaceRemoveDuplicates(step);
  return step.stepData.toolId === 'merge' ? replaceMerge() : [renewStep(step)];
}
