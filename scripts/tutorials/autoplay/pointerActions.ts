import { readRegionLists } from '../../../kernel/tutorial/regionLists';
import type { StepData } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { playing } from '../play/playing';
import { taught } from '../taughtServices';
import type { StepAction } from './buttons';
import { findTool } from './toolActions';

/** By the id of the tool that recorded the step, the service that does it again. */
const byTool = <const Name extends string>(services: Readonly<Record<string, Name>>) =>
  new Map(Object.entries(services));

const CLICKING = byTool({
  addDetails: 'addDetailsService',
  cutWithPlane: 'cutWithPlaneService',
  revolve: 'revolveService',
  measurements: 'measurementsService',
  align: 'alignToolService',
  followPath: 'followPathService',
  textGenerator: 'textGeneratorService',
  mirror: 'mirrorService',
});

const CLICKING_DETAILS = byTool({
  addDetails: 'addDetailsService',
  loopSelection: 'selectionToolService',
  ringSelection: 'selectionToolService',
  extrusion: 'extrusionToolService',
  loft: 'loftService',
  align: 'alignToolService',
  textGenerator: 'textGeneratorService',
  mirror: 'mirrorService',
});

const DRAGGING = byTool({
  addDetails: 'addDetailsService',
  referenceImage: 'referenceImageService',
  material: 'uvUnwrappingService',
  revolve: 'revolveService',
});

const MEASURING = byTool({ addDetails: 'addDetailsService', measurements: 'measurementsService' });

const withArguments = <Arguments extends unknown[]>(
  act: ((...given: Arguments) => unknown) | undefined,
  ...given: Arguments
): StepAction | undefined => act && (() => act(...given));

const isDrawn = ({ typeId }: { typeId?: string }) => typeId === 'basicDrawing' || typeId === 'drawing';

function pickColor({ additionalData }: StepData<'mouseClick'>): void {
  const { eventManagerService, tutorialModeService: player } = Services;
  const point = player.getMouseClickPoint();
  if (!point) return;
  eventManagerService.colorSelectedFromObject(String(additionalData?.color).replace('#', ''), '', point);
  player.validateMouseClick(point);
}

export function click(data: StepData<'mouseClick'>): StepAction | undefined {
  const { toolId, typeId, isAltOrCtrlDown } = data;
  const member = 'invokeMouseClickFromTutorialAutoPlaying';
  const owner = CLICKING.get(toolId);
  if (isDrawn(data)) return withArguments(taught('drawingService', member), typeId === 'basicDrawing');
  if (owner) return taught(owner, member);
  if (toolId === 'snap') return withArguments(taught('snapToolService', member), isAltOrCtrlDown);
  if (toolId === 'colorPicker') return () => pickColor(data);
  return findTool(data)?.typeId === 'transformation' ? () => Services.transformationsService[member]() : undefined;
}

export function clickDetail({ toolId }: StepData<'mouseClickOnDetail'>): StepAction | undefined {
  const owner = CLICKING_DETAILS.get(toolId);
  return owner && taught(owner, 'invokeMouseClickOnDetailFromTutorialAutoPlaying');
}

export function dragDetail({ toolId }: StepData<'dragDetail'>): StepAction | undefined {
  const owner = DRAGGING.get(toolId);
  return owner && taught(owner, 'invokeDragDetailFromTutorialAutoPlaying');
}

export function typeMeasure(data: StepData<'typeInMeasureValue'>): StepAction | undefined {
  const member = 'invokeMeasureValueTypeInFromTutorialAutoPlaying';
  const owner = MEASURING.get(data.toolId);
  if (isDrawn(data)) return withArguments(taught('drawingService', member), data.typeId === 'basicDrawing');
  return owner && taught(owner, member);
}

export function pickInTool(data: StepData<'toolRegionSelection'>): StepAction | undefined {
  const { vertices, edges, faces } = readRegionLists(data);
  const uuid = playing.objectOf(data.objectKey)?.uuid;
  if (!uuid) return undefined;
  switch (data.toolId) {
    case 'revolve':
      return withArguments(taught('revolveService', 'selectEdgeToRevolveAround'), uuid, edges[0]);
    case 'mirror':
      return withArguments(taught('mirrorService', 'selectRegionToMirrorAround'), uuid, vertices, edges);
    case 'chamfer':
    case 'fillet':
      return withArguments(taught('bevelMeshToolService', 'selectFacesToRemove'), faces);
    default:
      return undefined;
  }
}

const isFreehand = () => Services.toolsAPI.complexTransform.is('basicDrawing');

export const selectSketchPoints = (data: StepData<'updateDrawingSelect'>): StepAction | undefined =>
  withArguments(taught('drawingService', 'invokeMovePointsSelectFromTutorialAutoPlaying'), isFreehand(), data);

export const dragSketchPoints = (data: StepData<'updateDrawingDrag'>): StepAction | undefined =>
  withArguments(taught('drawingService', 'invokeMovePointsDragFromTutorialAutoPlaying'), isFreehand(), data);
