import { Vector3 } from 'three';
import type { StepData } from '../../../kernel/tutorial/steps';
import type { EventManagerService } from '../../core/eventManagerService';
import { Services } from '../../core/services';
import type { Tool } from '../../tools/tool';
import { roundAll } from '../../transform/stepParameters';
import { findToolPanel } from '../play/litControls';
import { playing } from '../play/playing';
import { takeGizmoAxes } from '../play/setUps';
import { readStored, taught } from '../taughtServices';
import { AUTO_PLAY_SOURCE, byCommand, type StepAction } from './buttons';

type AutoPlaySignal = keyof EventManagerService['Tutorial'] & `${string}FromAutoPlay`;

/** In the order in which an id is looked for. */
const TOOL_TYPES = [
  'Selection',
  'Transformation',
  'Primitives',
  'BasicDrawing',
  'Drawing',
  'Helpers',
  'Toolkit',
  'Utilities',
  'Rendering',
  'Sculpting',
] as const;

const FEATURE_COMMANDS = new Map([
  ['group', 'group'],
  ['ungroup', 'ungroup'],
  ['copyOffset', 'copyOffsetPanel'],
  ['unionCombine', 'unionCombine'],
  ['mergeCombine', 'mergeCombine'],
]);

const ARC_COMMANDS = new Map<unknown, string>([
  ['1point', 'arc1PointSketch'],
  ['2point', 'arc2PointSketch'],
]);

const PANEL_OWNERS = new Map<string, 'copyOffsetService' | 'referenceImageService' | 'selectionToolService'>([
  ['Copy offsets', 'copyOffsetService'],
  ['Reference image', 'referenceImageService'],
  ['Selection settings', 'selectionToolService'],
]);

const SEGMENT_OWNERS = new Map<string, 'copyOffsetService' | 'shapeCreationService' | 'extrusionToolService'>([
  ['copyOffset', 'copyOffsetService'],
  ['shapeGenerator', 'shapeCreationService'],
  ['extrusion', 'extrusionToolService'],
  ['inset', 'extrusionToolService'],
]);

/** The freehand tools and those of the sketch share their ids, and are told apart by the type. */
export function findTool({ toolId, typeId }: { toolId: string; typeId?: string }): Tool | undefined {
  const types = TOOL_TYPES.map((name) => Services.toolsAPI[name]);
  const isMeant = (id: string) => (id !== 'basicDrawing' && id !== 'drawing') || id === typeId;
  return types.find((type) => type.isKnownToolId(toolId) && isMeant(type._id))?.resolveTool(toolId);
}

function toggle(tool: Tool): Promise<unknown> {
  const { toolsAPI } = Services;
  const erases =
    toolsAPI.BasicDrawing.isActive() && readStored('basicDrawingToolsService').lastActivatedMode === 'Erase';
  if (erases && tool.typeId === 'basicDrawing') taught('basicDrawingToolsService', 'setEraseMode')?.(true);
  return toolsAPI.resolveToolsType(tool.typeId).toggle(tool, AUTO_PLAY_SOURCE);
}

const byKnownCommand = (id: string | undefined) =>
  id && Services.commandsManager.isKnownCommand(id) ? byCommand(id) : undefined;

export function activate(data: StepData<'toolActivation'>): StepAction | undefined {
  const tool = findTool(data);
  if (!tool) return byKnownCommand(FEATURE_COMMANDS.get(data.toolId));
  if (tool.is('drawing', 'arcDrawing')) {
    return byKnownCommand(ARC_COMMANDS.get(data.additionalData?.arcMode) ?? 'arc3PointSketch');
  }
  return () => toggle(tool);
}

export const finalize = (): StepAction => () => Services.toolsAPI.complexTransform.trySaveChanges(AUTO_PLAY_SOURCE);
export const pause = (): StepAction => () => Services.toolsAPI.dynamicTransform.tryPause();
export const resume = (): StepAction => () => Services.toolsAPI.dynamicTransform.tryResume();

export function closePanel({ panelTitle }: StepData<'panelClose'>): StepAction | undefined {
  const owner = PANEL_OWNERS.get(panelTitle);
  if (owner) return taught(owner, 'invokeCloseCallback');
  return () => (findToolPanel(panelTitle) ?? Services.toolsAPI.getSidebarClient())?.invokeCloseCallback();
}

/** The panel that listens reads the step, takes what it still asks for, and reports. */
export const signal = (name: AutoPlaySignal) => (): StepAction => () =>
  Services.eventManagerService.Tutorial[name].broadcast();

function applyTransformation(data: StepData<'transformation'>): void {
  const { mainService, objectTransformationsService, tutorialModeService } = Services;
  const { toolId, parameters, direction = '' } = data;
  const set = mainService.getTransformations()._modeMap.get(toolId);
  if (!set) return;
  set.updateDimensions();
  const shown = direction ? set._dimensions : roundAll(set._dimensions);
  const values = new Vector3(...(['x', 'y', 'z'] as const).map((axis) => Number(parameters[axis] ?? shown[axis])));
  const reported = { ...roundAll(values) };
  if (toolId === 'move' && set._manualTransformationDirection) {
    if (direction === 'XZfree') values.x = -values.x;
    if (direction === 'XZfree' || direction === 'X+Z-') values.z = -values.z;
  }
  takeGizmoAxes(data);
  if (objectTransformationsService.applyTypedValues(values, toolId, { direction })) {
    tutorialModeService.validateParameters(reported, true);
  }
}

export function transform(data: StepData<'transformation'>): StepAction | undefined {
  const tool = findTool(data);
  if (tool?.typeId !== 'transformation') return undefined;
  return async () => {
    // It has closed if the learner had nothing selected for a moment.
    if (!tool.isActive()) await toggle(tool);
    applyTransformation(data);
  };
}

export function addSegment({ toolId }: StepData<'addStepOrSegment'>): StepAction | undefined {
  const owner = SEGMENT_OWNERS.get(toolId);
  return owner && taught(owner, 'invokeAddSegment');
}

export function changeReference({ toolId, objectKey }: StepData<'referenceObjectChange'>): StepAction | undefined {
  const uuid = playing.uuidOf(objectKey);
  if (objectKey && !uuid) return undefined;
  const align = toolId === 'align' && taught('alignToolService', 'referenceChangedFromTutorialAutoPlaying');
  if (align) return () => align(uuid ? 'object' : 'grid', uuid ?? '');
  const aim = toolId === 'material' && taught('materialSectionService', 'referenceChangedFromTutorialAutoPlaying');
  return aim ? () => aim(uuid ?? 'origin') : undefined;
}
