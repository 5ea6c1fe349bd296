import type { SelectionStatistics } from '../selectionStatistics';
import type { Tool } from '../tool';
import type { ToolFramework } from './toolFramework';

function acceptsKinds(tool: Tool, selection: SelectionStatistics): boolean {
  return (
    (tool._clearRegionSelectionOnActivation || !selection.regionSelected || tool._allowedForFaces) &&
    (!selection.meshSelected || tool._allowedForMeshes) &&
    (!selection.profileSelected || tool._allowedForProfiles) &&
    (!selection.groupsSelected || tool._allowedForGroups) &&
    (!selection.verticesSelected || tool._allowedForVertices)
  );
}

/** Surfaces of a mesh, or the lines of a profile, and nothing else. */
function isSpecialSelection(selection: SelectionStatistics): boolean {
  if (selection.verticesSelected) return false;
  if (!selection.meshSelected) return selection.edgesSelected || selection.splinesSelected || selection.arcsSelected;
  return !selection.edgesSelected && (selection.polygonsSelected || selection.facesSelected || selection.partsSelected);
}

function hasRequiredKinds(tool: Tool, selection: SelectionStatistics): boolean {
  const { meshSelected, profileSelected, verticesSelected, edgesSelected } = selection;
  const surfacesSelected = selection.facesSelected || selection.polygonsSelected || selection.partsSelected;
  return (
    (!tool._requiresProfileSelection || profileSelected) &&
    (!tool._requiresProfileAndMeshSelection || (meshSelected && profileSelected)) &&
    (!tool._requiresSpecialSelection || isSpecialSelection(selection)) &&
    (!tool._requiresWithoutVerticesSelection || !verticesSelected) &&
    (!tool._requiresWithoutProfileVerticesSelection || !verticesSelected || !profileSelected) &&
    (!tool._requiresObjectsOrEdges || (!verticesSelected && !surfacesSelected)) &&
    (!tool._requiresMeshOrPolygonsOrFaces ||
      (meshSelected && !profileSelected && !verticesSelected && !edgesSelected)) &&
    (!tool._requiresOneTypeObjectsSelection || meshSelected !== profileSelected)
  );
}

function isWithinLimits(tool: Tool, selection: SelectionStatistics): boolean {
  if (tool.isActive()) return true;
  return (
    (!tool._hasComplexityLimit || !selection.meshSelected || selection.meshComplexity < tool._complexityLimit) &&
    (!tool._hasProfileComplexityLimit ||
      !selection.profileSelected ||
      selection.profileComplexity < tool._profileComplexityLimit)
  );
}

const suitsSelection = (tool: Tool, selection: SelectionStatistics): boolean =>
  tool._selectionFilter(selection.selectedCount) && acceptsKinds(tool, selection) && hasRequiredKinds(tool, selection);

/** The tool would take the selection if there were less of it. */
export const isSelectionTooComplex = (tool: Tool, { statistics }: ToolFramework): boolean =>
  suitsSelection(tool, statistics) && !isWithinLimits(tool, statistics);

/** Runs for every button on every refresh: it reads flags and cached numbers only. */
export function isUsableNow(tool: Tool, framework: ToolFramework): boolean {
  const { statistics, tutorial } = framework;
  return (
    suitsSelection(tool, statistics) &&
    tool._renderingModeFilter(framework.surroundings.renderingMode()) &&
    isWithinLimits(tool, statistics) &&
    (!framework.isAnimationRecordingInProgress || tool._allowAnimationRecording) &&
    (!tutorial.recording || tool._allowTutorialRecording) &&
    (!tutorial.playing || tool.isAllowedByTutorial()) &&
    tool._isUsable()
  );
}
