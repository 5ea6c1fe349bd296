import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { PickingParameters, RegionPickingModeName } from '../../tools/regionPickingModes';
import { createButtonHandlers } from './settingsButtons';

export type ParameterName = keyof PickingParameters;
export type ParameterValue = boolean | number;

export const PARAMETER_NAMES = [
  'segmentBased',
  'partSelection',
  'deepSelection',
  'loopSelection',
  'ringSelection',
  'fullSelection',
  'step',
  'gap',
  'segmentsAmount',
  'selectRatio',
  'tolerance',
] as const satisfies ParameterName[];

/** The most segments, and the most elements of one, until a loop says how many there can be. */
export const FIRST_LIMIT = 10;

const LIMITS: Partial<Record<ParameterName, readonly [min: number, max: number]>> = {
  step: [1, 50],
  gap: [1, 50],
  segmentsAmount: [1, FIRST_LIMIT],
  selectRatio: [1, FIRST_LIMIT],
  tolerance: [0, 10],
};

export interface Control {
  name: ParameterName;
  value: ParameterValue;
  min: number;
  max: number;
  valueChanged(): void;
}

/** The box "custom pattern" is ticked while `fullSelection` is off. The way from the control to the mode is the same. */
export const asShown = (name: ParameterName, value: ParameterValue): ParameterValue =>
  name === 'fullSelection' ? !value : value;

const byName = <Value>(make: (name: ParameterName) => Value) =>
  Object.fromEntries(PARAMETER_NAMES.map((name) => [name, make(name)])) as Record<ParameterName, Value>;

function describe(mode: RegionPickingModeName): string {
  if (mode === 'findFace') return text('selection/settings/description/face');
  if (mode === 'findPolygon') return text('selection/settings/description/polygon');
  if (mode === 'findEdge') return text('selection/settings/description/edge');
  if (mode === 'findVertex') return text('selection/settings/description/vertex');
  if (mode === 'findMaterial') return text('selection/settings/description/material');
  return text('selection/settings/description/object');
}

export const hasParts = (objects: readonly SceneObject[]): boolean =>
  objects.length === 1 && objects[0].geometry._groupObject._children.length > 0;

/** Which settings mean anything for a mode and the selected objects. */
export function chooseSettings(mode: RegionPickingModeName, objects: readonly SceneObject[]) {
  const areMeshes = objects.every(isMesh);
  return {
    showLoopSelection: mode === 'findEdge' || mode === (areMeshes ? 'findFace' : 'findVertex'),
    showRingSelection: mode === 'findEdge' && areMeshes,
    showLooseSelection: (mode === 'findEdge' || mode === 'findVertex') && areMeshes,
    showPartSelection: mode === 'findObject' ? hasParts(objects) : mode === 'findPolygon' && areMeshes,
    showTolerance: mode === 'findPolygon' && areMeshes,
  };
}

export function createSettingsModel(
  mode: RegionPickingModeName,
  parameters: PickingParameters,
  change: (name: ParameterName) => void,
  closeCallback: () => Promise<void>,
) {
  const controls = byName((name): Control => {
    const [min, max] = LIMITS[name] ?? [0, 1];
    const value = asShown(name, parameters[name]);
    return {
      name,
      value,
      min,
      max: typeof value === 'number' ? Math.max(max, value) : max,
      valueChanged: () => change(name),
    };
  });
  return {
    ...chooseSettings(mode, Services.threejsService.getSelectedObjects()),
    showRingLoopSettings: false,
    selectAllText: text('selection/settings/selectAll'),
    deselectAllText: text('selection/settings/deselectAll'),
    descriptionText: describe(mode),
    blockedByTutorialsFeatures: byName(() => false),
    blockedByTutorialsButtons: {
      selectAllSelectionSettings: false,
      deselectAllSelectionSettings: false,
      selectLooseSelectionSettings: false,
    },
    isTutorialPlaying: Services.tutorialModeService.isTutorialMode(),
    tool: {
      ...controls,
      ...createButtonHandlers(),
      submitForm: (event: Event) => event.preventDefault(),
      isStartPointSelected: false,
      loopOrRingSelected: false,
    },
    closeCallback,
  };
}

export type SettingsModel = ReturnType<typeof createSettingsModel>;

/** Only what the step of a playing tutorial still waits for can be used. */
export function lockForTutorial({ blockedByTutorialsFeatures, blockedByTutorialsButtons }: SettingsModel): void {
  const player = Services.tutorialModeService;
  if (!player.isTutorialMode()) return;
  const expected = player.getAvailableParameters();
  for (const name of PARAMETER_NAMES) blockedByTutorialsFeatures[name] = expected?.[name]?.validated !== false;
  for (const id of Object.keys(blockedByTutorialsButtons)) {
    Object.assign(blockedByTutorialsButtons, { [id]: !player.isButtonPressAvailable(id) });
  }
}
