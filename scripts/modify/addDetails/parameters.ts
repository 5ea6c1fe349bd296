import type { DetailSettings } from '../../../kernel/details/contracts';

interface Parameter {
  /** How a recorded step names it; else the recorder makes a name of the parameter's own. */
  label?: string;
  /** What a change of it sets besides. */
  entails?(settings: Readonly<DetailSettings>): Partial<DetailSettings>;
}

/** Everything that the panel sets, in the order in which lessons keep it. */
export const PARAMETERS: Readonly<Record<keyof DetailSettings, Parameter>> = {
  addRemoveMode: { label: 'Mode' },
  edgeVertexMode: { label: 'Part of Geometry' },
  edgeMode: { label: 'Action' },
  offset: { label: 'Mirror' },
  loopFinding: { entails: () => ({ ringFinding: false, useSelectionOnly: false }) },
  ringFinding: { entails: () => ({ loopFinding: false, useSelectionOnly: false }) },
  useSelectionOnly: { entails: () => ({ loopFinding: false, ringFinding: false }) },
  basedOn: {},
  autoPrecision: { label: 'Minimum Step Size' },
  minStepSize: { label: 'Minimum Step Size' },
  autoAnglePrecision: { label: 'Minimum Angle Size' },
  minAngleStep: { label: 'Minimum Angle Size' },
  moveOption: { label: 'Move' },
  removeMode: { label: 'Part of Geometry' },
  removeModeProfile: { label: 'Part of Geometry' },
  keepObjectManifold: { entails: ({ keepObjectManifold }) => (keepObjectManifold ? { removeMode: 'edge' } : {}) },
  offsetValue: { label: 'Offset' },
  segmentsAmountValue: { label: 'Segments Amount' },
  automaticPathFinding: {},
  snapToAllObjects: { entails: ({ keepObjectManifold }) => (keepObjectManifold ? { moveOption: 'start' } : {}) },
  snapToNeighbors: {},
};

const NAMES = Object.keys(PARAMETERS) as (keyof DetailSettings)[];

export const findLabels = (): Record<string, string> =>
  Object.fromEntries(NAMES.flatMap((name) => (PARAMETERS[name].label ? [[name, PARAMETERS[name].label]] : [])));

/** What else changes with what the user has changed. */
export const findEntailed = (
  before: Readonly<DetailSettings>,
  now: Readonly<DetailSettings>,
): Partial<DetailSettings> =>
  Object.assign({}, ...NAMES.map((name) => now[name] !== before[name] && PARAMETERS[name].entails?.(now)));

/** What the panel shows for these settings. */
export function findVisibleControls(
  settings: Readonly<DetailSettings>,
  isMeshSelected: boolean,
  hadSelectedEdges: boolean,
) {
  const { addRemoveMode, edgeVertexMode, edgeMode, removeMode } = settings;
  const [isAddMode, isRemoveMode] = [addRemoveMode === 'add', addRemoveMode === 'remove'];
  const isEdgeMode = isAddMode && edgeVertexMode === 'edge';
  const showMinStepSizeEdge = isEdgeMode && edgeMode === 'drag';
  const showLoopFindingAdd = isMeshSelected && showMinStepSizeEdge;
  const showLoopFindingRemove = isMeshSelected && isRemoveMode && removeMode === 'edge';
  const showMinStepSize = showMinStepSizeEdge || (isAddMode && edgeVertexMode === 'face');
  return {
    isMeshSelected,
    isAddMode,
    isRemoveMode,
    isCollapseMode: addRemoveMode === 'collapse',
    isVertexMode: isAddMode && edgeVertexMode === 'vertex',
    isEdgeMode,
    isFaceMode: isAddMode && edgeVertexMode === 'face',
    isDragMode: isEdgeMode && edgeMode === 'drag',
    isDrawMode: isEdgeMode && edgeMode === 'draw',
    showLoopFindingAdd,
    showLoopFindingRemove,
    showRingFinding: showLoopFindingAdd,
    showMinStepSize,
    showStepSize: showMinStepSize && settings.autoPrecision,
    showSnapToNeighbors: isMeshSelected && isAddMode && edgeVertexMode === 'vertex',
    showMinAngleStep: isEdgeMode && edgeMode === 'draw',
    showAngleStep: isEdgeMode && edgeMode === 'draw' && settings.autoAnglePrecision,
    showUseSelectionOnly: hadSelectedEdges && showMinStepSizeEdge,
  };
}
