import type { ParameterValues } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { recording } from './recording';
import { refreshObjectsMap } from './selectionSteps';
import { type ChangedValues, omit, pick, type StartedTool } from './stepTexts';
import { recordToolActivation, recordToolFinalization } from './toolSteps';
import { beginUse } from './toolUse';

/** Activation, the changed values and finalization: all that most tools need, once, when they are applied. */
export function recordToolChanges(
  ...all: [
    ...StartedTool,
    ...ChangedValues,
    skipActivation?: boolean,
    advanced?: boolean,
    additionalData?: ParameterValues,
    positionY?: boolean,
  ]
): void {
  const [use, values, previous, labels, skipActivation, isAdvanced, extra, hasPositionY] = beginUse(...all);
  if (!skipActivation) use.activate(extra);
  // Switching it puts the place back, so it comes first.
  use.set(pick(values, 'localPosition'), previous);
  use.set(omit(values, 'localPosition'), previous, { labels, isAdvanced, extra });
  if (hasPositionY) use.set(pick(values, 'positionY'), {});
  use.finalize(extra);
}

export function recordCubeSelection(
  ...all: [...StartedTool, newValues: ParameterValues, previousValues: ParameterValues]
): void {
  const [use, values, previous] = beginUse(...all);
  use.activate();
  use.set(pick(values, 'units'), previous);
  use.set(omit(values, 'units'), previous);
  use.finalize();
}

/** The tool is the operation: union, difference or intersection. */
export function recordBooleanChanges(
  ...[toolId, typeId, name, placement, hotKey, category, subtracted, keepSubtracted, uuids]: [
    ...StartedTool,
    subtracted: Readonly<Record<string, boolean>>,
    keepSubtracted: boolean,
    uuids: readonly string[],
  ]
): void {
  const selection = { selectedObjects: recording.keysOf(uuids) };
  const panelKey = Services.hotKeysService.getHotkeyTextById('booleanOperations');
  recordToolActivation('boolean', 'toolkit', 'Boolean', placement, panelKey, 'editObject', false, null, selection);
  refreshObjectsMap();
  recordToolActivation(toolId, typeId, name, 'toolPanel', hotKey, category, false, null, selection, true);
  if (toolId === 'difference') {
    const selectedObjects = recording.keysOf(Object.keys(subtracted).filter((uuid) => subtracted[uuid]));
    recording.addStep('booleanChanges', {
      title: 'Select Objects to substract',
      description: `Choose  |objectsName| to substract${keepSubtracted ? ' and set keepSubtractedObject to true' : ''}`,
      category,
      data: { selectedObjects, ...(keepSubtracted && { keepSubtractedObject: true }) },
      selection,
    });
  }
  recordToolFinalization(toolId, name, category, null, selection);
}
