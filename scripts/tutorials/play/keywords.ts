import type { SceneObject } from '../../../kernel/geometry/contracts';
import { type OfPlane, predefinedTutorialKeywords, type StepData } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { taught } from '../taughtServices';
import { playing } from './playing';

type Names = Partial<Record<keyof typeof predefinedTutorialKeywords, string>>;

/** Replaces each keyword once, at its first place. */
function fill(description: string, names: Names): string {
  return Object.entries(names).reduce((text, [keyword, name]) => text.replace(`|${keyword}|`, () => name), description);
}

/** A rule that says what the keywords of a kind of step stand for. */
export const naming =
  <Data>(findNames: (data: Data) => Names) =>
  (description: string, data: Data): string =>
    fill(description, findNames(data));

const listNames = (objects: readonly SceneObject[]) => objects.map(({ name }) => name).join(', ');
const findObjects = (keys: readonly string[]) => keys.flatMap((key) => playing.objectOf(key) ?? []);

export const nameObject = (key: string | null | undefined): string => playing.objectOf(key)?.name ?? '';
export const nameObjects = (keys: readonly string[]): string => listNames(findObjects(keys));

/** Of the two halves, those that have something to do. */
export function describeSelection(description: string, { selectedObjects }: StepData<'objectSelection'>): string {
  const wanted = findObjects(selectedObjects);
  const selected = Services.threejsService.getSelectedObjects();
  const lists = [
    wanted.filter((object) => !selected.includes(object)),
    selected.filter((object) => !wanted.includes(object)),
  ];
  const halves = description.split(predefinedTutorialKeywords.part);
  const told = lists.map((objects, half) =>
    objects.length > 0 ? fill(halves[half] ?? '', { objectsName: listNames(objects) }) : '',
  );
  return told.join('').trim();
}

function listPlanes({ isBasicDrawing, isCutWithPlane }: OfPlane) {
  if (isCutWithPlane) return taught('cutWithPlaneService', 'getPlanes')?.();
  return taught('drawingService', isBasicDrawing ? 'getBasicDrawingPlanes' : 'getDrawingPlanes')?.();
}

export function namePlane(data: OfPlane, isToSave = false): string {
  const plane = listPlanes(data)?.[data.planeIndex];
  return (isToSave ? plane?._nameToSave : plane?._name) ?? '';
}

const segmentToolOf = (toolId: string) => (toolId === 'loft' ? 'loftService' : 'bridgeToolService');

export const readSegmentOrder = (toolId: string): string[] | undefined =>
  taught(segmentToolOf(toolId), 'getSegmentIndices')?.().map(String);

export function nameSegment(toolId: string, segmentId: number | string): string {
  const segments = taught(segmentToolOf(toolId), 'getSegments')?.();
  return segments?.find(({ _ID }) => String(_ID) === String(segmentId))?.name ?? '';
}

/** A loft's list shows the number of each segment before its name. */
export function namePreviousSegment({ toolId, additionalData }: StepData<'dragSegment'>): string {
  const id = readSegmentOrder(toolId)?.[additionalData.segmentIndex - 1];
  if (id === undefined) return '';
  return toolId === 'loft' ? `${id}.${nameSegment(toolId, id)}` : nameSegment(toolId, id);
}

export const nameSelectedSegments = ({ segments }: StepData<'segmentSelect'>): string =>
  Object.entries(playing.segmentNames)
    .filter(([id]) => segments.some((segment) => String(segment) === id))
    .map(([, name]) => name)
    .join(', ');
