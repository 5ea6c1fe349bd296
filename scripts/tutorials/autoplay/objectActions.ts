import { Vector3 } from 'three';
import { isRecord } from '../../../kernel/base/isRecord';
import { THREEkv } from '../../../kernel/base/namespace';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { isMesh } from '../../../kernel/geometry/isMesh';
import {
  type RegionListName,
  type RegionLists,
  readRegionLists,
  type StoredRegionLists,
} from '../../../kernel/tutorial/regionLists';
import { isPoint, type StepData } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import type { FacePickingKind } from '../../selection/regionSelectionService';
import { SceneListRow } from '../../workspace/sceneListRow';
import { playing } from '../play/playing';
import { taught } from '../taughtServices';
import { KIND_OF_LIST } from '../tutorialOrder';
import type { StepAction } from './buttons';

const FACE_KINDS = new Map<string, FacePickingKind>([
  ['findFace', 'face'],
  ['findPolygon', 'polygon'],
  ['findMaterial', 'material'],
]);

const regions = () => Services.regionSelectionService;

function changeSelection(action: string, change: () => void): void {
  const operation = Services.undoRedoLogService.beginActionForUndo(action).captureCurrentSelection();
  change();
  operation.operationCompleted();
}

export function select({ selectedObjects }: StepData<'objectSelection'>): StepAction | undefined {
  const wanted = selectedObjects.flatMap((key) => playing.objectOf(key) ?? []);
  if (wanted.length < selectedObjects.length) return undefined;
  const { threejsService, eventManagerService } = Services;
  return () =>
    changeSelection('tutorialAutoPlaying', () => {
      const selected = [...threejsService.getSelectedObjects()];
      if (regions().hasSelection()) regions().deselectRegions();
      // In this order: an open tool closes when nothing is selected.
      threejsService.selectObjects(wanted.filter((object) => !selected.includes(object)));
      threejsService.deselectObjects(selected.filter((object) => !wanted.includes(object)));
      eventManagerService.selectedObjectsLengthChanged(wanted.length);
    });
}

/** A material brings its faces or lines along. */
function listFilled(lists: RegionLists): RegionListName[] {
  const first: RegionListName[] = lists.materials.length > 0 ? ['materials'] : ['faces', 'edges', 'splines', 'arcs'];
  return [...first, 'polygons' as const, 'vertices' as const].filter((name) => lists[name].length > 0);
}

function countElements(object: SceneObject): Partial<Record<RegionListName, number>> {
  const shared = { vertices: object.geometry.getVertexAmount(), edges: object.geometry.getEdgeAmount() };
  if (!isMesh(object)) {
    return {
      ...shared,
      splines: object.geometry.getSplineAmount(),
      arcs: object.geometry.getArcAmount(),
      materials: 1,
    };
  }
  const faces = object.geometry.getFaceAmount();
  return { ...shared, faces, polygons: object.geometry.getPolygonAmount(), materials: object.getMaterialCount() };
}

export const selectRegions =
  (data: StoredRegionLists): StepAction =>
  () => {
    const [object] = Services.threejsService.getSelectedObjects();
    if (!object) return;
    const lists = readRegionLists(data);
    const counts = countElements(object);
    changeSelection('tutorialAutoPlaying', () => {
      for (const name of listFilled(lists)) {
        const ids = lists[name].filter((id) => id >= 0 && id < (counts[name] ?? 0));
        if (ids.length > 0) regions().selectRegion(object, ids, KIND_OF_LIST[name]);
      }
    });
  };

export const deselectRegions =
  (data: StoredRegionLists): StepAction =>
  () => {
    const lists = readRegionLists(data);
    changeSelection('tutorialAutoPlaying', () => {
      for (const name of listFilled(lists)) regions().deselectRegion(lists[name], KIND_OF_LIST[name]);
    });
  };

export function changePickingMode({ pickingModeName }: StepData<'pickingModeChanged'>): StepAction | undefined {
  const mode = Object.values(Services.toolsAPI.regionPickingModes).find((one) => one.getName() === pickingModeName);
  return mode && (() => regions().trySetPickingMode(mode.getName(), true, FACE_KINDS.get(pickingModeName)));
}

export function selectProfile({ selectedObject }: StepData<'drawingProfileSelect'>): StepAction | undefined {
  const profile = playing.objectOf(selectedObject);
  if (!profile) return undefined;
  const { threejsService, tutorialModeService } = Services;
  return () => {
    taught('drawingService', 'cancelCurrentStroke')?.(false);
    changeSelection('changeActivePlane', () => {
      regions().deselectRegions();
      threejsService.deselectAllObjects();
      threejsService.selectObject(profile);
    });
    tutorialModeService.validateDrawingProfileSelect(profile.uuid);
  };
}

function onRow(key: string | null | undefined, act: (row: SceneListRow) => unknown): StepAction | undefined {
  const object = playing.objectOf(key);
  return object && (() => act(new SceneListRow(object, Services.threejsService.getSelectedObjects().includes(object))));
}

export function pressRowButton({ buttonId, objectKey }: StepData<'pressObjectButton'>): StepAction | undefined {
  if (buttonId === 'unlockSelected') return onRow(objectKey, (row) => row.toggleLock());
  return buttonId === 'showSelected' ? onRow(objectKey, (row) => row.toggleVisibility()) : undefined;
}

export const doubleClickRow = ({ objectKey }: StepData<'doubleClickOnObject'>): StepAction | undefined =>
  onRow(objectKey, (row) => row.onDoubleclick());

export const rename = ({ objectKey, newName }: StepData<'objectRename'>): StepAction | undefined =>
  onRow(objectKey, (row) => row.rename(newName));

function readDropPlane({ additionalData }: StepData<'dragToScene'>): IntersectionPlane | undefined {
  const { center, normal, dx, dy } = isRecord(additionalData?.planeData) ? additionalData.planeData : {};
  if (!isPoint(center) || !isPoint(normal) || !isPoint(dx) || !isPoint(dy)) return undefined;
  const plane = new IntersectionPlane(false);
  plane.setFromPointAndNormal(new Vector3().copy(center), new Vector3().copy(normal));
  plane._dx.copy(dx);
  plane._dy.copy(dy);
  return plane;
}

export function drop(data: StepData<'dragToScene'>): StepAction | undefined {
  const { type, objectData, position } = data;
  const { toolsAPI, sceneCellBrowserService, dragAndDropService: dragging } = Services;
  const isShape = [toolsAPI.Primitives, toolsAPI.Helpers].some((tools) => tools.isKnownToolId(objectData ?? ''));
  const uuid = type === 'primitives' ? isShape && objectData : playing.objectOf(objectData)?.uuid;
  if (!uuid) return undefined;
  return async () => {
    const shape = await sceneCellBrowserService.getFromDndObjects(type, uuid);
    if (!shape) throw new Error(`There is no shape ${objectData} to drop.`);
    const plane = readDropPlane(data);
    THREEkv.GeometryUtils.centerGeometry(shape.geometry);
    dragging.setLimits();
    await dragging.setShapeAsync(shape, { type, uuid }, plane);
    dragging.setShapeParam();
    dragging.setShapePosition(new Vector3().copy(position), false, undefined, true);
    await dragging.onMouseUp(true, plane);
  };
}

export const dragCopy =
  (data: StepData<'dragCopy'>): StepAction =>
  () =>
    Services.dragCopyService.dragCopyFromAutoPlay(data);
