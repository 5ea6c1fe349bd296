import { REGION_LISTS, type RegionListName, type RegionLists } from '../../../kernel/tutorial/regionLists';
import type { StepData } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { readStored } from '../taughtServices';
import { playing } from './playing';
import { NON_TOOL_FEATURES } from './setUps';

/** The one arc tool draws in three ways. */
export const isArcModeRight = ({ toolId, additionalData }: StepData<'toolActivation'>): boolean =>
  toolId !== 'arcDrawing' ||
  !additionalData?.arcMode ||
  additionalData.arcMode === readStored('drawingToolsService').activeArc;

export function isToolActive(data: StepData<'toolActivation'>): boolean {
  const { toolsAPI } = Services;
  const { toolId, typeId = '' } = data;
  const tool = toolsAPI.activeTool();
  if (NON_TOOL_FEATURES.includes(toolId) || tool?.id !== toolId || !tool.isActive()) return false;
  // The freehand tools and those of the sketch share their ids.
  const hasNamesake =
    typeId !== tool.typeId && toolsAPI.isKnownToolTypeId(typeId) && toolsAPI.isKnownToolId(typeId, toolId);
  return !hasNamesake && isArcModeRight(data);
}

/** Some tools pause by themselves, as soon as faces, edges or corners are to be picked. */
export function isToolPaused({ toolId }: StepData<'toolPause'>): boolean {
  const { dynamicTransform } = Services.toolsAPI;
  return !playing.isResuming && dynamicTransform.isPaused() && dynamicTransform.tryGetId() === toolId;
}

/** Saved, and gone: a cancel also makes a tool go. */
export const isToolFinalized = ({ toolId }: StepData<'toolFinalization'>): boolean =>
  playing.finalizedToolId === toolId && !Services.toolsAPI.complexTransform.chosen();

/** The panel of Move and its kin closes by itself when nothing is selected any more. */
export const isPanelGone = ({ panelTitle }: StepData<'panelClose'>): boolean =>
  panelTitle === 'Transformation' && !Services.toolsAPI.Transformation.isActive();

export function areObjectsSelected({ selectedObjects }: StepData<'objectSelection'>): boolean {
  const selected = Services.threejsService.getSelectedObjectUUIDs();
  const isSelected = (key: string) => selected.includes(playing.uuidOf(key) ?? '');
  return selected.length === selectedObjects.length && selectedObjects.every(isSelected);
}

export function areRegionsExpected(given: RegionLists, names: readonly RegionListName[]): boolean {
  const { regions } = playing.expected;
  if (!regions || names.some((name) => given[name].length !== regions[name].size)) return false;
  return names.every((name) => given[name].every((id) => regions[name].has(Number(id))));
}

export const isRegionSelectionComplete = (): boolean =>
  areRegionsExpected(Services.regionSelectionService.getAllSelectionIds(), REGION_LISTS);

export const isPickingModeActive = ({ pickingModeName }: StepData<'pickingModeChanged'>): boolean =>
  Services.regionSelectionService.getActivePickingModeName() === pickingModeName;
