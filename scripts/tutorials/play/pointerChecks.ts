import { Vector3 } from 'three';
import { isRecord } from '../../../kernel/base/isRecord';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { isPoint, type ParameterValues } from '../../../kernel/tutorial/steps';
import { getAdditionalData } from './activeStep';
import type { IslandFaces, SeamStates } from './expectations';
import { listSeamEdges, markSeams } from './marks';
import { completeIf, hasId, isAbout, isNear, isSameId, namesObject } from './matching';
import { playing } from './playing';

const toVector = (point: unknown) => (isPoint(point) ? new Vector3().copy(point) : null);

/** Whether the step asks for any click or drag in the view. */
export const isMouseActionAvailable = (): boolean =>
  playing.dataOf('mouseClick', 'mouseClickOnDetail', 'dragDetail') !== undefined;

export const getMouseClickAdditionalData = (): ParameterValues | null =>
  isMouseActionAvailable() ? getAdditionalData() : null;

/** In the world; a click on the cube counts as one at this point. */
export const getMouseClickPoint = (): Vector3 | undefined => playing.expected.point?.clone();

export function getMouseClickNormals(): { normal: Vector3 | null; normal2: Vector3 | null } {
  const { normal, normal2 } = playing.dataOf('mouseClick')?.additionalData ?? {};
  return { normal: toVector(normal), normal2: toVector(normal2) };
}

export const isMouseClickAvailable = (point: PlainPoint): boolean => isNear(playing.expected.point, point);

function isKeyStatusCorrect(name: 'isAltOrCtrlDown' | 'isShiftDown', isDown: boolean): boolean {
  const data = playing.dataOf('mouseClick');
  return data !== undefined && Boolean(data[name]) === isDown;
}

export const isCtrlAltStatusCorrect = (isDown: boolean): boolean => isKeyStatusCorrect('isAltOrCtrlDown', isDown);
export const isShiftStatusCorrect = (isDown: boolean): boolean => isKeyStatusCorrect('isShiftDown', isDown);
export const validateMouseClick = (point: PlainPoint): void => void completeIf(isMouseClickAvailable(point));

export function isMouseClickOnDetailAvailable(uuid: string, detailType: string, id: number): boolean {
  const data = playing.dataOf('mouseClickOnDetail');
  const askedId = data?.additionalData?.[`${detailType}Id`];
  return data?.detailType === detailType && namesObject(data, uuid) && isSameId(askedId, id);
}

/** The id counts as one of the kind of detail that the step names. */
export function validateMouseClickOnDetail(_detailType: string, id: number): void {
  const data = playing.dataOf('mouseClickOnDetail');
  completeIf(isSameId(data?.additionalData?.[`${data.detailType}Id`], id));
}

export function validateDragDetail(_detailType: string, id: number): void {
  const data = playing.dataOf('dragDetail');
  const mouseDown = data?.additionalData?.mouseDown;
  completeIf(isRecord(mouseDown) && isSameId(mouseDown[`${data?.detailType}Id`], id));
}

/** The tool has judged the drag of its own gizmo. */
export function validateDetailGizmoDrag(): void {
  const data = playing.dataOf('dragDetail');
  completeIf(data !== undefined && !data.detailType);
}

export const canMeasureLabelBeUsed = (labelId: string): boolean =>
  playing.dataOf('typeInMeasureValue')?.measurementLabelId === labelId;

export const isMeasureValueCorrect = (labelId: string, value: number): boolean =>
  canMeasureLabelBeUsed(labelId) && isAbout(playing.dataOf('typeInMeasureValue')?.value, value);

export const validateMeasurementValue = (labelId: string, value: number): void =>
  void completeIf(isMeasureValueCorrect(labelId, value));

function isSketchPointAsked(type: 'select' | 'deselect', vertexId: number): boolean {
  const data = playing.dataOf('updateDrawingSelect');
  return data?.type === type && hasId(data.vertices, vertexId);
}

export const canUpdateDrawingVertexBeSelected = (vertexId: number): boolean => isSketchPointAsked('select', vertexId);
export const canUpdateDrawingVertexBeDeselected = (vertexId: number): boolean =>
  isSketchPointAsked('deselect', vertexId);

/** All the points that are selected now. */
export function validateUpdateDrawingSelection(vertexIds: readonly number[]): void {
  const data = playing.dataOf('updateDrawingSelect');
  completeIf(data?.vertices.every((id) => hasId(vertexIds, id) === (data.type === 'select')) === true);
}

export const getUpdateDrawingDelta = (): Vector3 | undefined =>
  toVector(playing.dataOf('updateDrawingDrag')?.delta) ?? undefined;

export const validateUpdateDrawingDelta = (delta: PlainPoint): boolean =>
  completeIf(isNear(getUpdateDrawingDelta(), delta));

export const getAvailableUnwrappingSelection = (): IslandFaces | undefined => playing.expected.islandFaces;

export const canUnwrappingRegionBeSelected = (island: number, faceId: number): boolean =>
  playing.expected.islandFaces?.[island]?.[faceId] === true;

const listIslandFaces = (islands: IslandFaces) =>
  Object.entries(islands).flatMap(([island, faces]) =>
    Object.entries(faces).flatMap(([face, isSelected]) => (isSelected ? `${island}:${face}` : [])),
  );

export function validateUnwrappingSelection(islands: IslandFaces): boolean {
  const { islandFaces } = playing.expected;
  return completeIf(
    islandFaces !== undefined && listIslandFaces(islandFaces).join() === listIslandFaces(islands).join(),
  );
}

/** The edges of the step that are not yet what it asks them to be. */
function listOpenSeams(seams: SeamStates): number[] {
  const data = playing.dataOf('seamsEdit');
  const seamMap = seams[playing.uuidOf(data?.objectKey) ?? '']?.seamEdgeMap ?? {};
  return data ? listSeamEdges(data).filter((id) => Boolean(seamMap[id]) !== (data.type === 'select')) : [];
}

export const canSeamBeEdit = (uuid: string, edgeId: number, seams: SeamStates): boolean =>
  namesObject(playing.dataOf('seamsEdit'), uuid) && listOpenSeams(seams).includes(edgeId);

/** -1 when no loop is asked for. */
export const getFaceIdForLoopSeamsSelection = (): number => playing.dataOf('seamsEdit')?.loopFaceId ?? -1;

export function validateSeamsSelection(seams: SeamStates): boolean {
  const data = playing.dataOf('seamsEdit');
  if (!data) return false;
  const open = listOpenSeams(seams);
  if (open.length > 0) markSeams(data, open);
  return completeIf(open.length === 0);
}

export function validateSeamsLoopSelection(uuid: string, loopEdgeId: number, wasSeam: boolean): void {
  const data = playing.dataOf('seamsEdit');
  completeIf(
    namesObject(data, uuid) && isSameId(data?.loopEdgeId, loopEdgeId) && wasSeam !== (data?.type === 'select'),
  );
}

export function isMouseClickOnUnwrappedDetailAvailable(island: number, kind: 'edge', edgeId: number): boolean {
  const data = playing.dataOf('unwrappingMouseClickOnProfileDetail');
  return data?.regionType === kind && isSameId(data.profileId, island) && isSameId(data.edgeId, edgeId);
}

export const validateClickOnUnwrappedDetail = (island: number, kind: 'edge', edgeId: number): void =>
  void completeIf(isMouseClickOnUnwrappedDetailAvailable(island, kind, edgeId));
