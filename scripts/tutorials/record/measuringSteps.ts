import type { Matrix4 } from 'three';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { plainPoint } from '../../../kernel/geometry/plainPoint';
import type { ParameterValues } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { recordMeasureValueTypedIn, recordMouseClick } from './pointerSteps';
import { ToolUse } from './toolUse';

export interface MeasurementPoint {
  setFromVertex: boolean;
  vertexId: number;
  objectUuid: string;
  matrix?: Matrix4 | null;
  startPos: PlainPoint;
  /** Of the first point only. */
  planeCenter?: PlainPoint;
  planeNormal?: PlainPoint;
  lengthFromKeyboardUsed: boolean;
  lengthFromKeyboard: number;
  angleFromKeyboardUsed: boolean;
  angleFromKeyboard: number;
}

type Corner = 'A' | 'B' | 'C';

/** An id of -1 means none: the element was drawn, or the point is a free one. */
export type AlignElement = { edgeId: number; faceId: number; objectUUID: string } & Record<
  `vertex${Corner}ID`,
  number
> &
  Record<`vertex${Corner}ObjUUID`, string> &
  Record<`point${Corner}`, PlainPoint>;

type Tool = [toolId: string, typeId: string, toolName: string];

const MEASURING = 'editObject';

function clickMeasured(tool: Tool, point: MeasurementPoint, role: string, plane?: ParameterValues): void {
  const { setFromVertex, vertexId, objectUuid, matrix, startPos } = point;
  const onVertex = setFromVertex && { detailType: 'vertex', vertexId, point: plainPoint(startPos) };
  const extra = { ...onVertex, ...plane };
  const phrase = `set measurement ${role} point`;
  recordMouseClick(...tool, MEASURING, onVertex ? 'object' : 'grid', objectUuid, startPos, matrix, extra, phrase);
}

function typeMeasure(tool: Tool, label: 1 | 2, measurementType: string, value: number): void {
  const labelId = Services.measurementLabelsService[`getLabel${label}Controls`]()?.getLabelId() ?? '';
  recordMeasureValueTypedIn(...tool, MEASURING, labelId, measurementType, value, '', true);
}

export function recordMeasurementsPoints(
  ...[toolId, typeId, toolName, , kind, first, second, third]: [
    ...Tool,
    mode: string,
    kind: 'length' | 'angle',
    first: MeasurementPoint,
    second: MeasurementPoint,
    third?: MeasurementPoint,
  ]
): void {
  const tool: Tool = [toolId, typeId, toolName];
  const isAngle = kind === 'angle';
  clickMeasured(tool, first, 'start', { planeCenter: first.planeCenter, planeNormal: first.planeNormal });
  if (!second.setFromVertex && second.lengthFromKeyboardUsed) {
    typeMeasure(tool, isAngle ? 2 : 1, 'Length', second.lengthFromKeyboard);
  }
  clickMeasured(tool, second, isAngle ? 'middle' : 'end');
  if (!isAngle || !third) return;
  if (!third.setFromVertex && third.angleFromKeyboardUsed) typeMeasure(tool, 1, 'Angle', third.angleFromKeyboard);
  if (!third.setFromVertex && third.lengthFromKeyboardUsed) typeMeasure(tool, 2, 'Length', third.lengthFromKeyboard);
  clickMeasured(tool, third, 'end');
}

function clickCorner(use: ToolUse, element: AlignElement, corner: Corner, phrase: string): void {
  use.clickPoint(element[`point${corner}`], element[`vertex${corner}ID`], element[`vertex${corner}ObjUUID`], phrase);
}

function giveEdge(use: ToolUse, element: AlignElement, phrase: string): void {
  const { edgeId, objectUUID } = element;
  if (edgeId !== -1) {
    use.clickDetail(objectUUID, 'edge', { detailType: 'edge', edgeId }, phrase);
    return;
  }
  use.press('changePickingMode', 'Draw', 'draw an edge');
  clickCorner(use, element, 'A', 'start drawing edge');
  clickCorner(use, element, 'B', 'finish drawing edge');
}

function givePlane(use: ToolUse, element: AlignElement): void {
  const { faceId, objectUUID } = element;
  if (faceId !== -1) {
    use.clickDetail(objectUUID, 'face', { detailType: 'face', faceId }, 'choose an face');
    return;
  }
  use.press('changePickingMode', 'Draw', 'draw 3 points to create a plane');
  clickCorner(use, element, 'A', 'set first plane point');
  clickCorner(use, element, 'B', 'set second plane point');
  clickCorner(use, element, 'C', 'set third plane point');
}

export function recordAnglePlaneAlign(
  mode: 'angle' | 'plane',
  previous: ParameterValues,
  parameters: ParameterValues,
  origin: AlignElement,
  reference: AlignElement,
  offsets: PlainPoint,
): void {
  const tool = Services.toolsAPI.Transformation.resolveTool('align');
  const use = ToolUse.inside(tool.id, tool.typeId, tool.getName(), 'adjustPosition');
  if (mode === 'angle') {
    use.press('originSelection', 'Set origin edge', 'select the edge to align to another object');
    giveEdge(use, origin, 'choose an edge to align to an angle');
    use.press('referenceSelection', 'Set reference edge', 'select the edge to align');
    giveEdge(use, reference, 'set origin edge');
  } else {
    use.press('originSelection', 'Set origin element', 'select the point of the object to align');
    clickCorner(use, origin, 'A', 'choose a point to align to a plane');
    use.press('referenceSelection', 'Set reference plane', 'select the plane to align the object');
    givePlane(use, reference);
  }
  const labels = {
    swapOrigin: 'Origin Direction',
    swapReference: 'Reference Direction',
    translate: 'Translate to reference',
  };
  use.set(parameters, previous, { labels });
  use.set({ ...plainPoint(offsets) }, { x: 0, y: 0, z: 0 });
  use.press('applyAlign', 'Apply', 'select the edge to align to another object');
}

export function recordSetPlaneFromPoints(
  ...[toolId, typeId, toolName, points]: [...Tool, points: readonly PlainPoint[]]
): void {
  const use = ToolUse.inside(toolId, typeId, toolName, 'objectCreate');
  const drawingButton = typeId === 'basicDrawing' ? 'setPlaneFromPointsBasic' : 'setPlaneFromPoints3d';
  const [buttonId, place] =
    toolId === 'cutWithPlane'
      ? ['setPlaneFromPointsCut', 'Plane Settings']
      : [drawingButton, 'Plane list in Plane Settings'];
  use.press(buttonId, 'Draw Plane', 'add custom plane', place);
  for (const point of points) use.click('plane', point, 'set plane by using points');
}

/** The faces that a chamfer or fillet removes, by face id. */
export function recordBevelRemoveFaceSelection(
  ...[toolId, typeId, toolName, uuid, isRemoved, selectedFaces, deletesSelected]: [
    ...Tool,
    uuid: string,
    faces: Readonly<Record<number, boolean>>,
    selectedFaces: readonly number[],
    deleteSelected: boolean,
  ]
): void {
  const use = ToolUse.inside(toolId, typeId, toolName, 'editObject');
  const usesButton = deletesSelected && selectedFaces.every((face) => isRemoved[face]);
  if (usesButton) use.press('bevelDeleteSelected', 'Remove Selected Faces', 'delete selected faces.');
  const covered = new Set(usesButton ? selectedFaces : []);
  const faces = Object.keys(isRemoved)
    .map(Number)
    .filter((face) => isRemoved[face] && !covered.has(face));
  if (faces.length > 0) use.pickRegions('Remove Faces', 'Click on highlighted faces to remove them', uuid, { faces });
}
