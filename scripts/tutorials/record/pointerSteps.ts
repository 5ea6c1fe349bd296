import { type Matrix4, Vector3 } from 'three';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { plainPoint } from '../../../kernel/geometry/plainPoint';
import type { HitKind, ParameterValues } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { copyAsSaved, recording } from './recording';
import { nameSelection, type OfTool } from './stepTexts';

type OnDetail = [...OfTool, uuid: string, detailType: string, additionalData: ParameterValues | null, phrase: string];

function intoObject(point: PlainPoint, uuid = '', given?: Matrix4 | null): PlainPoint {
  const matrix = given ?? Services.threejsService.getObjectByUUID(uuid)?.matrix;
  return matrix ? new Vector3().copy(point).applyMatrix4(matrix.clone().invert()) : point;
}

function describeClick(ctrl: boolean, shift: boolean): string {
  if (ctrl) return 'Hold Ctrl / Cmd button and click';
  return shift ? 'Hold Shift and click' : 'Click';
}

/** The point lies in the world; without a matrix an object's own is taken. */
export function recordMouseClick(
  toolId: string,
  typeId: string,
  toolName: string,
  category: string,
  hitKind: HitKind,
  uuid: string | undefined,
  point: PlainPoint,
  matrix: Matrix4 | null | undefined,
  additionalData: ParameterValues | null | undefined,
  phrase: string,
  ctrl = false,
  shift = false,
): void {
  const isOnObject = hitKind === 'object';
  recording.addStep('mouseClick', {
    title: 'Click on point.',
    description: `${describeClick(ctrl, shift)} on highlighted point to ${phrase}.`,
    category,
    data: {
      toolId,
      typeId,
      toolName,
      intersetedObjectType: hitKind,
      objectKey: isOnObject ? recording.keyOf(uuid) : null,
      isAltOrCtrlDown: ctrl,
      isShiftDown: shift,
      additionalData: copyAsSaved(additionalData ?? null),
      point: plainPoint(isOnObject ? intoObject(point, uuid, matrix) : point),
    },
  });
}

const describeDetail = (...[toolId, toolName, , uuid, detailType, extra]: OnDetail) => ({
  toolId,
  toolName,
  objectKey: recording.keyOf(uuid),
  additionalData: copyAsSaved(extra),
  detailType,
});

export function recordMouseClickOnDetail(...click: OnDetail): void {
  const [, , category, , detailType, , phrase] = click;
  recording.addStep('mouseClickOnDetail', {
    title: `Click on ${detailType}.`,
    description: `Click on highlighted ${detailType} to ${phrase}.`,
    category,
    data: describeDetail(...click),
  });
}

export function recordDetailDrag(...drag: OnDetail): void {
  const [, , category, , detailType, , phrase] = drag;
  recording.addStep('dragDetail', {
    title: `Drag ${detailType}.`,
    description: `Drag green highlighted ${detailType} to yellow highlighted line to ${phrase}.`,
    category,
    data: describeDetail(...drag),
  });
}

export function recordMeasureValueTypedIn(
  toolId: string,
  typeId: string,
  toolName: string,
  category: string,
  measurementLabelId: string,
  measurementType: string,
  value: number,
  phrase = '',
  noPhrase = false,
): void {
  const purpose = noPhrase ? '' : ` to ${phrase} and press 'Enter' to confirm`;
  recording.addStep('typeInMeasureValue', {
    title: 'Type in value.',
    description: `Type in ${value} value into the ${measurementType} measurement${purpose}.`,
    category,
    data: { toolId, typeId, toolName, measurementType, measurementLabelId, value },
  });
}

export function recordDragDetaileGizmo(
  toolId: string,
  toolName: string,
  additionalData: ParameterValues | null,
  phrase: string,
): void {
  recording.addStep('dragDetail', {
    title: 'Drag Gizmo.',
    description: `Drag highlighted gizmo to highlighted point to ${phrase}.`,
    category: 'referenceImage',
    data: { toolId, toolName, additionalData: copyAsSaved(additionalData) },
  });
}

export function recordDragCopy(offset: PlainPoint, fromGizmo: boolean, direction?: string): void {
  const { activeToolId, activeToolName } = Services.toolsAPI;
  const word = nameSelection('parts');
  const held = fromGizmo ? 'green highlighted gizmo' : 'selected object';
  const purpose = `copy selected ${word} and adjust ${word === 'object' ? 'his' : 'their'} position`;
  const tool = { toolId: activeToolId() ?? '', toolName: activeToolName() ?? '' };
  recording.addStep('dragCopy', {
    title: `Drag ${fromGizmo ? 'gizmo' : word}.`,
    description: `Hold Ctrl / Cmd button and drag ${held} to yellow highlighted point to ${purpose}.`,
    category: 'editObject',
    data: { ...tool, delta: plainPoint(offset), fromGizmo, direction },
  });
}

/** The points of a sketch that were selected before the drag, and those that were dragged. */
export function recordUpdateDrawingDrag(
  ...[toolId, toolName, category, previousIds, ids, offset]: [
    ...OfTool,
    previousIds: readonly number[],
    ids: readonly number[],
    offset: PlainPoint,
  ]
): void {
  const changes = [
    ['deselect', 'Deselect', previousIds.filter((id) => !ids.includes(id))],
    ['select', 'Select', ids.filter((id) => !previousIds.includes(id))],
  ] as const;
  for (const [type, verb, vertices] of changes) {
    if (vertices.length === 0) continue;
    recording.addStep('updateDrawingSelect', {
      title: `${verb} vertices`,
      description: `Click on the highlighted vertices to ${type} them`,
      category,
      data: { toolId, toolName, type, vertices },
    });
  }
  recording.addStep('updateDrawingDrag', {
    title: 'Drag selected vertices',
    description: 'Drag highlighted vertices to highlighted point.',
    category,
    data: { toolId, toolName, delta: plainPoint(offset) },
  });
}
