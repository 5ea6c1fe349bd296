import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { REGION_LISTS } from '../../../kernel/tutorial/regionLists';
import { Services } from '../../core/services';
import type { RegionKind } from '../../selection/regionSelectionService';
import { isNameAsked } from '../../tools/tutorialGate';
import { KIND_OF_LIST } from '../tutorialOrder';
import { areRegionsExpected } from './goals';
import { completeIf, isNear, namesObject } from './matching';
import { playing } from './playing';

type Ids = readonly number[];

/** Undefined while the step is not about the selection. */
const isObjectWanted = (uuid: string) =>
  playing.dataOf('objectSelection')?.selectedObjects.some((key) => playing.uuidOf(key) === uuid);

export const canObjectBeSelected = (uuid: string): boolean => isObjectWanted(uuid) === true;
export const canObjectBeDeselected = (uuid: string): boolean => isObjectWanted(uuid) === false;

export const isDeselectAllObjectsAvailable = (): boolean =>
  playing.dataOf('objectSelection') !== undefined &&
  Services.threejsService.getSelectedObjectUUIDs().every(canObjectBeDeselected);

/** Steps know a part by its polygons. */
function findExpected(kind: RegionKind): ReadonlySet<number> | undefined {
  return playing.expected.regions?.[REGION_LISTS.find((name) => KIND_OF_LIST[name] === kind) ?? 'polygons'];
}

export const canRegionBeSelected = (kind: RegionKind, id: number): boolean => findExpected(kind)?.has(id) === true;
export const canRegionBeDeselected = (kind: RegionKind, id: number): boolean => findExpected(kind)?.has(id) === false;

export function filterRegionsForSelect(kind: RegionKind, ids: Ids): number[] {
  const expected = findExpected(kind);
  return expected ? ids.filter((id) => expected.has(id)) : [];
}

export function filterRegionsForDeselect(kind: RegionKind, ids: Ids): number[] {
  const expected = findExpected(kind);
  return expected ? ids.filter((id) => !expected.has(id)) : [];
}

export const isDeselectAllRegionsAvailable = (): boolean =>
  playing.dataOf('regionDeselection') !== undefined &&
  REGION_LISTS.every((name) => playing.expected.regions?.[name].size === 0);

export function validateToolRegionSelection(
  uuid: string,
  polygons: Ids,
  faces: Ids,
  edges: Ids,
  splines: Ids,
  arcs: Ids,
  vertices: Ids,
): boolean {
  const given = { vertices, edges, arcs, splines, polygons, faces, materials: [] };
  const compared = REGION_LISTS.filter((name) => name !== 'materials');
  return completeIf(namesObject(playing.dataOf('toolRegionSelection'), uuid) && areRegionsExpected(given, compared));
}

export const isPickingModeChangeAvailable = (name: string): boolean =>
  playing.dataOf('pickingModeChanged')?.pickingModeName === name;

export function isObjectButtonPressAvailable(buttonId: string, uuid: string): boolean {
  const data = playing.dataOf('pressObjectButton');
  return data?.buttonId === buttonId && namesObject(data, uuid);
}

export const validateObjectButtonPress = (buttonId: string, uuid: string): void =>
  void completeIf(isObjectButtonPressAvailable(buttonId, uuid));

export const canObjectBeRenamed = (uuid: string): boolean => namesObject(playing.dataOf('objectRename'), uuid);

export const validateObjectRename = (uuid: string, name: string): void =>
  void completeIf(canObjectBeRenamed(uuid) && isNameAsked(playing.dataOf('objectRename')?.newName, name));

export const isDoubleClickOnObjectAvailable = (uuid: string): boolean =>
  namesObject(playing.dataOf('doubleClickOnObject'), uuid);

export const validateDoubleClickOnObject = (uuid: string): void =>
  void completeIf(isDoubleClickOnObjectAvailable(uuid));

export const canDrawingProfileBeSelected = (uuid: string): boolean =>
  playing.uuidOf(playing.dataOf('drawingProfileSelect')?.selectedObject) === uuid;

export const validateDrawingProfileSelect = (uuid: string): void => void completeIf(canDrawingProfileBeSelected(uuid));

/** The id is that of a shape of the catalogue, or the uuid of an object of the scene. */
export function isDragToSceneAvailable(kind: 'primitives' | 'scene', id: string): boolean {
  const data = playing.dataOf('dragToScene');
  return data?.type === kind && (kind === 'scene' ? playing.uuidOf(data.objectData) : data.objectData) === id;
}

export const canObjectBeDraged = (uuid: string): boolean => isDragToSceneAvailable('scene', uuid);

export const isDragToPositionAvailable = (position: PlainPoint): boolean =>
  isNear(playing.dataOf('dragToScene')?.position, position);

export const validateDragObjectToScene = (position: PlainPoint): boolean =>
  completeIf(isDragToPositionAvailable(position));

export function isDragCopyAvailable(fromGizmo: boolean, direction?: string): boolean {
  const data = playing.dataOf('dragCopy');
  return data !== undefined && Boolean(data.fromGizmo) === fromGizmo && (!fromGizmo || data.direction === direction);
}

export const getDragCopyDelta = (): PlainPoint | undefined => playing.dataOf('dragCopy')?.delta;

/** The caller completes the step. */
export const isDragCopyCorrect = (delta: PlainPoint, fromGizmo: boolean, direction?: string): boolean =>
  isDragCopyAvailable(fromGizmo, direction) && isNear(getDragCopyDelta(), delta);
