/*
 * Answers the questions of tools and panels about what the active step allows, and takes their
 * reports of what the learner did. Both sides read the step through `playing.dataOf`, which is
 * asked for particular kinds, so a report that belongs to another kind meets undefined and
 * completes nothing. Reports end in `completeIf`, which receives the outcome of the comparison.
 * Values that arrive in parts keep their progress in the `validated` flags of
 * `playing.expected.parameters`, so the step's set-up has to run before its reports count.
 */
import { isSameValue, type ParameterValues } from '../../../kernel/tutorial/steps';
import { isNameAsked } from '../../tools/tutorialGate';
import { isSameTurn } from '../../transform/stepParameters';
import { getAdditionalData } from './activeStep';
import type { ExpectedParameter, ExpectedParameters } from './expectations';
import { isArcModeRight } from './goals';
import { markControls } from './litControls';
import { completeIf, hasId, isAbout, isSameId } from './matching';
import { playing } from './playing';

/**
 * The kinds that a report of plain values can complete. Boolean steps share the same store but
 * hold a nested map of objects, and have a check of their own.
 */
const WITH_VALUES = [
  'toolParameterChange',
  'transformation',
  'planeParameterChange',
  'objectParameterChanged',
  'segmentParameterChange',
] as const;

export const isToolActivateAvailable = (toolId: string): boolean => playing.dataOf('toolActivation')?.toolId === toolId;

export function getAvailableArcModeId(): string | undefined {
  // The additional data is loosely typed, so anything but a string counts as no mode.
  const arcMode = playing.dataOf('toolActivation')?.additionalData?.arcMode;
  return typeof arcMode === 'string' ? arcMode : undefined;
}

/** For features without a panel, and for another way of drawing arcs; the player sees other tools start by itself. */
export function validateToolActivation(featureId: string): void {
  const data = playing.dataOf('toolActivation');
  // The id is compared first: with no such step it is undefined, the test fails and the arc mode
  // isn't looked at.
  completeIf(data?.toolId === featureId && isArcModeRight(data));
}

export const validateToolPause = (toolId: string): void =>
  void completeIf(playing.dataOf('toolPause')?.toolId === toolId);

export function validateToolResume(toolId: string): void {
  // Set just for the time of the completion, so that whatever runs inside can tell a resumed tool
  // from a newly started one.
  playing.isResuming = true;
  try {
    completeIf(playing.dataOf('toolResume')?.toolId === toolId);
  } finally {
    // Also reached when the completion throws; a flag left on would make later steps look like
    // resumes.
    playing.isResuming = false;
  }
}

/** The player sees the save by itself. */
export const isToolFinalizeAvailable = (toolId: string): boolean =>
  playing.dataOf('toolFinalization')?.toolId === toolId;

export const isPanelCloseAvailable = (title: string): boolean => playing.dataOf('panelClose')?.panelTitle === title;
export const validatePanelClose = (title: string): void => void completeIf(isPanelCloseAvailable(title));

/** The macro of the copies stays open beside other tools, whose x, y and z are not its own: it passes the flag. */
export const getAvailableParameters = (ofMacro = false): ExpectedParameters | undefined =>
  ofMacro && playing.step?.stepData.toolId !== 'copyOffset' ? undefined : playing.expected.parameters;

/**
 * Asks for own properties, so a name inherited from `Object.prototype`, such as "toString", isn't
 * taken for a parameter.
 */
export const isObjectParameterChangeAvailable = (name: string): boolean =>
  Object.hasOwn(playing.dataOf('objectParameterChanged')?.parameters ?? {}, name);

/** Empty when any handle will do. */
export const getAvailableGizmoDirection = (): string => playing.dataOf('transformation')?.direction ?? '';

/** The values may come one by one; answers whether the step is complete now. */
export function validateParameters(values: ParameterValues, tolerant = false, ofMacro = false): boolean {
  const expected = getAvailableParameters(ofMacro);
  // The kind matters as much as the set. `expectNoValues` leaves an empty object, for which
  // `every` below is true, so without this test any report of values would count as success in a
  // step that expects none.
  if (!expected || !playing.dataOf(...WITH_VALUES)) return false;
  // Turns have their own comparison, which goes before `tolerant`.
  const isTurn = playing.dataOf('transformation')?.toolId === 'rotate';
  const isMet = isTurn ? isSameTurn : tolerant ? isAbout : isSameValue;
  // Flags last from one report to the next. With x 5 and y 3 expected, `{ x: 5 }` sets the first
  // and `{ y: 3 }` completes the step; an `{ x: 6 }` in between clears x again. A missing or null
  // value leaves its flag as it was.
  for (const [name, entry] of Object.entries<ExpectedParameter>(expected)) {
    const given = Object.hasOwn(values, name) ? values[name] : undefined;
    if (given !== undefined && given !== null) entry.validated = isMet(entry.value, given);
  }
  // Comes before the completion, while the flags still belong to this step.
  markControls();
  return completeIf(Object.values(expected).every(({ validated }) => validated));
}

/** The objects to subtract, by uuid. */
export function validateBooleanParameters(keepSubtracted: boolean, chosen: Readonly<Record<string, boolean>>): boolean {
  const expected = playing.dataOf('booleanChanges') && playing.expected.parameters;
  if (!expected) return false;
  const { keepSubtractedObject: keep, selectedObjects = {} } = expected;
  if (keep) keep.validated = keep.value === keepSubtracted;
  // A uuid that the report leaves out keeps its flag from before; one reported as false loses it,
  // since `true` is expected.
  for (const [uuid, entry] of Object.entries(selectedObjects)) {
    if (Object.hasOwn(chosen, uuid)) entry.validated = chosen[uuid] === entry.value;
  }
  // `keep` is absent when the step doesn't care about the subtracted object; undefined is not
  // false, so it doesn't hold the step back.
  return completeIf(keep?.validated !== false && Object.values(selectedObjects).every(({ validated }) => validated));
}

export const isButtonPressAvailable = (buttonId: string): boolean =>
  playing.dataOf('pressButton', 'pressToolButton', 'pressPlaneButton')?.buttonId === buttonId;

export const validateButtonPress = (buttonId: string): void => void completeIf(isButtonPressAvailable(buttonId));

export function isApplyMapAvailable(map: { id: string }, mapType: string): boolean {
  // Without additional data both fields are undefined and match no map.
  const { mapId, type } = getAdditionalData() ?? {};
  return isButtonPressAvailable('applyMap') && mapId === map.id && type === mapType;
}

export const validateApplyMap = (map: { id: string }, mapType: string): void =>
  void completeIf(isApplyMapAvailable(map, mapType));

export const canHotKeyBeUsed = (hotKeyId: string): boolean => playing.dataOf('pressHotKey')?.hotKeyId === hotKeyId;
export const validateHotKeyPress = (hotKeyId: string): void => void completeIf(canHotKeyBeUsed(hotKeyId));

function isPlaneRenamed(planeIndex: number, isToSave: boolean): boolean {
  const data = playing.dataOf('planeRename');
  // `isPlaneToSave` may be missing, which counts as false and so means an ordinary plane.
  return isSameId(data?.planeIndex, planeIndex) && Boolean(data?.isPlaneToSave) === isToSave;
}

export const canPlaneBeRenamed = (planeIndex: number): boolean => isPlaneRenamed(planeIndex, false);
export const canPlaneToSaveBeRenamed = (planeIndex: number): boolean => isPlaneRenamed(planeIndex, true);

export function validatePlaneRename(planeIndex: number, name: string): void {
  const data = playing.dataOf('planeRename');
  completeIf(isNameAsked(data?.newName, name) && isSameId(data?.planeIndex, planeIndex));
}

export const isAddStepOrSegmentAvailable = (toolId: string): boolean =>
  playing.dataOf('addStepOrSegment')?.toolId === toolId;

/**
 * The report names no tool, so it is enough that such a step is active.
 */
export const stepOrSegmentAdded = (): void => void completeIf(playing.dataOf('addStepOrSegment') !== undefined);

/** Only the segment that the step names may have moved. */
export const validateSegmentIndices = (order: readonly (number | string)[]): boolean =>
  completeIf(playing.expected.segmentOrder?.join() === order.join());

export function validateSegmentSelection(segments: readonly { _ID: string | number; selected: boolean }[]): void {
  const data = playing.dataOf('segmentSelect');
  if (!data) return;
  // Any type other than "select" asks for an empty selection.
  const wanted = data.type === 'select' ? data.segments : [];
  const selected = segments.filter((segment) => segment.selected);
  // Equal counts and every selected id being wanted make the sets equal, in any order. With 1 and
  // 2 wanted, 1 alone fails by count, and 1 and 3 fail by id.
  completeIf(selected.length === wanted.length && selected.every(({ _ID }) => hasId(wanted, _ID)));
}

export const isObjectReferenceChangeAvailable = (): boolean => playing.dataOf('referenceObjectChange') !== undefined;

/** Undefined also when the grid or the scene's origin is asked for. */
export const getAvailableReferenceObjectUUID = (): string | undefined =>
  playing.uuidOf(playing.dataOf('referenceObjectChange')?.objectKey);

/** The reference is an object's uuid, "grid" or "origin". */
export function validateObjectReference(reference: string): void {
  const data = playing.dataOf('referenceObjectChange');
  if (!data) return;
  // A key without a living object gives undefined, which equals no reference.
  completeIf(data.objectKey ? playing.uuidOf(data.objectKey) === reference : ['grid', 'origin'].includes(reference));
}
