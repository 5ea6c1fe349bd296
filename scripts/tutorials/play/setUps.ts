/*
 * Turns the data of a step into the goal that the player waits for, and shows that goal where it
 * can be seen. Values pass through `awaitAll`, which gives each a `validated` flag, and `expect`,
 * which stores them in `playing.expected.parameters` and announces the change. Points, regions,
 * island faces and segment orders go to fields of their own in `playing.expected`, while tool ids
 * go to the tools API. The checks that compare reports with these goals rely on a set-up having
 * run for the step.
 */
import { Vector3 } from 'three';
import { isRecord } from '../../../kernel/base/isRecord';
import { mapRegionLists, readRegionLists, type StoredRegionLists } from '../../../kernel/tutorial/regionLists';
import { isPoint, type ParameterValues, type StepData } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { taught } from '../taughtServices';
import type { ExpectedParameters } from './expectations';
import { readSegmentOrder } from './keywords';
import { inWorld, markRegions } from './marks';
import { playing } from './playing';

/** Used without a panel, and reported by `validateToolActivation` when they are done. */
export const NON_TOOL_FEATURES = [
  'group',
  'ungroup',
  'split',
  'unionCombine',
  'mergeCombine',
  'cut',
  'flip',
  'copyOffset',
];

const AXES = ['x', 'y', 'z'] as const;
/**
 * With an underscore in front these are the fields of `_gizmoAxisDirections`, so a new name here
 * needs a field to match.
 */
const GIZMO_AXES = ['xAxis', 'yAxis', 'zAxis', 'xpzpAxis', 'xpzmAxis'] as const;
/** These count places and sizes, where 0 is a target like any other. */
const WITH_OPEN_AXES = ['move', 'scale', 'flatten'];

const showCube = (point: Vector3) => Services.tutorialVisualizationHelperService.showPreviewCube(point);

/**
 * `{ x: 5 }` becomes `{ x: { value: 5, validated: false } }`. The flags start as false, so even a
 * value that already fits has to be reported once.
 */
const awaitAll = (values: ParameterValues) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, { value, validated: false }]));

/**
 * Replaces the whole set, so no value of an earlier step lives on. It is stored before the signal,
 * because whoever reads it on hearing the signal must find the new set.
 */
function expect(parameters: ExpectedParameters): void {
  playing.expected.parameters = parameters;
  Services.eventManagerService.availableParametersChanged();
}

export const expectValues = ({ parameters }: { parameters: ParameterValues }): void => expect(awaitAll(parameters));
export const expectNoValues = (): void => expect({});

/**
 * Builds the shape that `validateBooleanParameters` reads: a nested map from uuid to a flagged
 * `true`. Keys that lead to the same uuid fall together into one entry.
 */
export function expectObjects(keys: readonly (string | undefined)[], values: ParameterValues = {}): void {
  // A key that names nothing stays in the list, where no choice can ever meet it.
  const selectedObjects = awaitAll(Object.fromEntries(keys.map((key) => [playing.uuidOf(key) ?? key, true])));
  // The map joins after `awaitAll` has run on the values; passed through it, the map would get a
  // single flag as a whole instead of one per object.
  expect(Object.assign(awaitAll(values), { selectedObjects }));
}

/** The list of sketches lights up. */
export const expectSketch = ({ selectedObject }: StepData<'drawingProfileSelect'>): void =>
  expectObjects([selectedObject], { activeProfile: playing.uuidOf(selectedObject) });

export function expectTool({ toolId }: { toolId: string }): void {
  const { toolsAPI } = Services;
  if (NON_TOOL_FEATURES.includes(toolId)) toolsAPI.setExpectedByTutorialNonToolFeatureId(toolId);
  else toolsAPI.setExpectedByTutorialToolId(toolId);
  expectNoValues();
}

export function expectPause(data: StepData<'toolPause'>): void {
  Services.toolsAPI.setExpectedByTutorialToolPauseId(data.toolId);
  expectTool(data);
}

/** Turns the handles as they stood for the author. */
export function takeGizmoAxes({ additionalData }: StepData<'transformation'>): void {
  const { _gizmoAxisDirections } = Services.mainService.getTransformations();
  const recorded = additionalData?.axisDirection;
  // An axis that was not recorded, or is no point, keeps the direction it has now.
  for (const name of GIZMO_AXES) {
    const axis = isRecord(recorded) && recorded[name];
    if (isPoint(axis)) _gizmoAxisDirections[`_${name}`].copy(axis);
  }
}

/**
 * Parameters are either coordinates or distances along the handles. With the origin at (1, 2, 3),
 * unturned handles and `{ x: 5 }`, the first reading gives (5, 2, 3) and the second (6, 2, 3).
 */
function findFreeDragTarget(data: StepData<'transformation'>): Vector3 {
  const { _origin, _moveTransformation: move, _gizmoAxisDirections: axes } = Services.mainService.getTransformations();
  const { toolId, parameters } = data;
  const isMove = toolId === 'move';
  if (isMove && move._mode === 'moveTo' && !move._localTransformation && !move._manualTransformationDirection) {
    return new Vector3(...AXES.map((axis) => Number(parameters[axis] ?? _origin[axis])));
  }
  // With a manual direction x and z count backwards while y keeps its sign: `x: 4` goes 4 against
  // `_xAxis`.
  const sign = isMove && move._manualTransformationDirection ? -1 : 1;
  // Has to come before the sum, which reads these directions.
  takeGizmoAxes(data);
  // `addScaledVector` changes its vector in place; without the clone the origin of the gizmo
  // itself would move.
  return _origin
    .clone()
    .addScaledVector(axes._xAxis, sign * Number(parameters.x ?? 0))
    .addScaledVector(axes._yAxis, Number(parameters.y ?? 0))
    .addScaledVector(axes._zAxis, sign * Number(parameters.z ?? 0));
}

export function expectTransformation(data: StepData<'transformation'>): void {
  const { toolId, parameters, direction } = data;
  // For a move with `{ x: 0 }`, y and z become `Number.MAX_SAFE_INTEGER`, which tells them apart
  // from a real target of 0. A rotation with `{ x: 90 }` simply gets (90, 0, 0).
  const noTarget = WITH_OPEN_AXES.includes(toolId) ? Number.MAX_SAFE_INTEGER : 0;
  const target = new Vector3(...AXES.map((axis) => Number(parameters[axis] ?? noTarget)));
  expectValues(data);
  Services.mainService.getTransformations().setTutorialDimensions(target);
  if (direction === 'XZfree' && (toolId === 'move' || toolId === 'bend')) showCube(findFreeDragTarget(data));
}

export function expectDrop({ type, objectData, position }: StepData<'dragToScene'>): void {
  if (type === 'primitives') Services.toolsAPI.setForceHighlightedByTutorialToolId(objectData ?? '');
  showCube(new Vector3().copy(position));
}

export function expectClick({ intersetedObjectType, objectKey, point }: StepData<'mouseClick'>): void {
  const object = playing.objectOf(objectKey);
  // The point is stored relative to its object, so without the object there is no place to expect
  // or show.
  if (intersetedObjectType === 'object' && !object) return;
  playing.expected.point = object ? inWorld(point, object) : new Vector3().copy(point);
  showCube(playing.expected.point);
}

/**
 * The goal is the whole selection after the step, not the change. With 1 and 2 selected and 2 and
 * 3 stored, selecting expects 1, 2 and 3, and deselecting expects 1 alone.
 */
function expectRegions(stored: StoredRegionLists, toDeselect: boolean): void {
  const lists = readRegionLists(stored);
  const selected = Services.regionSelectionService.getAllSelectionIds();
  playing.expected.regions = mapRegionLists((name) => {
    // A copy, so that adding and deleting below leave the ids of the service alone.
    const ids = new Set(selected[name]);
    for (const id of lists[name]) ids[toDeselect ? 'delete' : 'add'](id);
    return ids;
  });
  const [object] = Services.threejsService.getSelectedObjects();
  if (object) markRegions(object, lists, toDeselect, false);
}

export const expectRegionSelection = (data: StoredRegionLists): void => expectRegions(data, false);
export const expectRegionDeselection = (data: StoredRegionLists): void => expectRegions(data, true);

export function expectToolRegions(data: StepData<'toolRegionSelection'>): void {
  const lists = readRegionLists(data);
  const object = playing.objectOf(data.objectKey);
  // Unlike `expectRegions`, this takes the stored lists as the full goal, whatever is selected
  // now.
  playing.expected.regions = mapRegionLists((name) => new Set(lists[name]));
  if (object) markRegions(object, lists, false, true);
}

export function expectIslandFaces({ selection }: StepData<'unwrappingSelection'>): void {
  // One map per island, in the order of the selection: `[[3, 4], null]` gives `{ 3: true, 4: true
  // }` under 0 and an empty map under 1.
  const islands = selection.map((faces) => Object.fromEntries((faces ?? []).map((face) => [Number(face), true])));
  playing.expected.islandFaces = { ...islands };
  Services.eventManagerService.availableUnwrappingSelectionChanged();
}

export function expectIslandDetail(data: StepData<'unwrappingMouseClickOnProfileDetail'>): void {
  const show = taught('uvUnwrappingService', 'setTutorialClickOnProfileDetailPreview');
  show?.(data.profileId, data.regionType, data.edgeId);
}

export function expectSegmentOrder({ toolId, additionalData }: StepData<'dragSegment'>): void {
  const moved = String(additionalData.segmentId);
  const others = readSegmentOrder(toolId)?.filter((id) => id !== moved);
  // The index counts places after the segment was taken out: moving a to 2 in a, b, c, d leaves b,
  // c, d and gives b, c, a, d. Where no order can be read the goal stays undefined, which no
  // reported order equals.
  playing.expected.segmentOrder = others?.toSpliced(additionalData.segmentIndex, 0, moved);
}
