import {
  areSameIds,
  hasRegions,
  idsMissingIn,
  mapRegionLists,
  REGION_LISTS,
  type RegionLists,
} from '../../../kernel/tutorial/regionLists';
import { Services } from '../../core/services';
import type { RegionPickingModeName } from '../../tools/regionPickingModes';
import { recording } from './recording';

const HOT_KEYS: Partial<Record<RegionPickingModeName, string>> = {
  findFace: 'faceSelection',
  findPolygon: 'polygonSelection',
  findEdge: 'edgeSelection',
  findVertex: 'vertexSelection',
  findObject: 'objectSelection',
  findMaterial: 'materialSelection',
};

const regions = () => Services.regionSelectionService;

const asStored = (lists: RegionLists) =>
  mapRegionLists((name) => Array.from(Int32Array.from(lists[name]).sort(), String));

function addObjectSelection(uuids: readonly string[]): void {
  refreshObjectsMap();
  recording.addStep('objectSelection', {
    title: 'Select Objects',
    description: 'Click on |objectsName| to select it.|part Click on |objectsName| to deselect it.',
    category: 'objectSelection',
    data: { selectedObjects: recording.keysOf(uuids) },
  });
}

function addRegionSteps(before: RegionLists, now: RegionLists): void {
  const deselected = mapRegionLists((name) => idsMissingIn(before[name], now[name]));
  const selected = mapRegionLists((name) => idsMissingIn(now[name], before[name]));
  if (hasRegions(deselected)) {
    const areAllGone = REGION_LISTS.every((name) => deselected[name].length === before[name].length);
    const otherWay = areAllGone
      ? 'click on grid to deselect all regions'
      : 'use marquee selection (Ctrl/Alt + right mouse button)';
    recording.addStep('regionDeselection', {
      title: 'Deselect Regions',
      description: `Click on highlighted region to deselect it. You can also ${otherWay}.`,
      category: 'regionSelection',
      data: asStored(deselected),
    });
  }
  if (hasRegions(selected)) {
    recording.addStep('regionSelection', {
      title: 'Select Regions',
      description: 'Click on highlighted region to select it. You can also use marquee selection (right mouse button).',
      category: 'regionSelection',
      data: asStored(selected),
    });
  }
}

function addPickingModeStep(): void {
  const pickingModeName = regions().getActivePickingModeName();
  const selectionModeName = regions().getActivePickingMode()?.getSelectionModeName() ?? '';
  const hotKey = HOT_KEYS[pickingModeName];
  const shortcut = hotKey ? Services.hotKeysService.getHotkeyTextById(hotKey) : '';
  const picksObjects = pickingModeName === 'findObject';
  recording.addStep('pickingModeChanged', {
    group: `Activate ${selectionModeName} and change selection.`,
    title: `Activate ${selectionModeName}`,
    description: picksObjects
      ? `Click highlighted part on selection cube or use shortcut${shortcut} to turn off region selection.`
      : `Click to activate ${selectionModeName} or use shortcut${shortcut}.`,
    category: picksObjects ? 'objectSelection' : 'regionSelection',
    data: { pickingModeName, selectionModeName },
  });
  refreshCurrentSelectionMap();
}

/** Turns what the user selected beforehand into steps; an empty selection only when forced. */
export function registerSelectionChangeIfNeeded(force = false): void {
  const uuids = Services.threejsService.getSelectedObjectUUIDs();
  if (!recording.isListening || (uuids.length === 0 && !force)) return;
  const { objectBaseline, regionBaseline } = recording;
  const ids = regions().getAllSelectionIds();
  const known = new Set(objectBaseline);
  const haveObjectsChanged = uuids.length !== known.size || uuids.some((uuid) => !known.has(uuid));
  if (!haveObjectsChanged && REGION_LISTS.every((name) => areSameIds(ids[name], regionBaseline[name]))) return;

  const picksObjects = regions().getActivePickingModeName() === 'findObject';
  if (haveObjectsChanged) addObjectSelection(uuids);
  else if (picksObjects && hasRegions(regionBaseline)) addPickingModeStep();
  if (!picksObjects) addRegionSteps(regionBaseline, ids);
  refreshCurrentSelectionMap();
}

/** Takes the selection as it is, so that what a command selected is not recorded as the user's doing. */
export function refreshCurrentSelectionMap(): void {
  if (recording.isRestoring) return;
  recording.objectBaseline = [...Services.threejsService.getSelectedObjectUUIDs()];
  recording.regionBaseline = regions().getAllSelectionIds();
}

export function refreshObjectsMap(): void {
  for (const uuid of Services.threejsService.getAllRealObjectUUIDs()) addObjectToTutorialMap(uuid);
}

export function addObjectToTutorialMap(uuid: string): void {
  recording.tutorial?.addObjectToMap(uuid);
}

/** The same change may be told twice, by the signal and directly. */
export function pickingModeChanged(): void {
  const isSketching = Services.toolsAPI.Drawing.isActive();
  if (!recording.isListening || isSketching || regions().isPickingModePaused()) return;
  const name = regions().getActivePickingModeName();
  if (name !== recording.lastPickingMode && name !== 'findObject') {
    if (recording.lastPickingMode === 'findObject') registerSelectionChangeIfNeeded();
    addPickingModeStep();
  }
  recording.lastPickingMode = name;
}

export function forceRecordPickingModeChange(): void {
  addPickingModeStep();
  refreshLastPickingMode();
}

export function refreshLastPickingMode(): void {
  if (!recording.isRestoring) recording.lastPickingMode = regions().getActivePickingModeName();
}
