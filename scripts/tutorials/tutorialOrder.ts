/*
 * Hands tools the selected objects in the order the tutorial has for them, not the order in which
 * they were clicked. Object keys are resolved to scene objects through the tutorial at hand, and
 * where none is active the plain selection is returned. Regions are treated alike: the recorded
 * lists of the active step are picked anew, one kind at a time.
 */
import { isRecord } from '../../kernel/base/isRecord';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { type RegionListName, type RegionLists, readRegionLists } from '../../kernel/tutorial/regionLists';
import type { Tutorial } from '../../kernel/tutorial/tutorial';
import { Services } from '../core/services';
import type { RegionKind } from '../selection/regionSelectionService';

/** What one element of each list is called where regions are picked. */
export const KIND_OF_LIST = {
  vertices: 'vertex',
  edges: 'edge',
  arcs: 'arc',
  splines: 'spline',
  polygons: 'polygon',
  faces: 'face',
  materials: 'material',
} as const satisfies Record<RegionListName, RegionKind>;

/**
 * Gives undefined when the tutorial has no uuid for the key, and then the scene is not asked at
 * all.
 */
export function findObjectByKey(tutorial: Tutorial, key: string | null | undefined): SceneObject | undefined {
  const uuid = tutorial.getObjectUUID(key);
  return uuid === undefined ? undefined : Services.threejsService.getObjectByUUID(uuid);
}

/** Keys that name no object are left out. */
const findObjectsByKeys = (tutorial: Tutorial, keys: readonly string[]): SceneObject[] =>
  keys.flatMap((key) => findObjectByKey(tutorial, key) ?? []);

/**
 * The played tutorial comes before the one being recorded. If the active step has a recorded
 * selection, its keys decide and the current selection is ignored; otherwise the selection is
 * sorted by object index, so indices 2, 0 come out as 0, 2.
 */
export function listInTutorialOrder(): SceneObject[] {
  const { tutorialModeService: player, tutorialRecordService: recorder, threejsService } = Services;
  const selected = threejsService.getSelectedObjects();
  const tutorial =
    player.getActiveTutorial() ?? (recorder.getTutorialRecordingStatus() && recorder.getActiveTutorial());
  if (!tutorial) return selected;
  const recorded = player.getActiveStep()?.data.selection;
  if (recorded) return findObjectsByKeys(tutorial, recorded.selectedObjects);
  // The copy matters because sort works in place and would reorder the array the service returned.
  return [...selected].sort((one, other) => tutorial.getObjectIndex(one.uuid) - tutorial.getObjectIndex(other.uuid));
}

/**
 * Both keys must be strings, or the plain selection is used. A key that finds no object is
 * dropped, so the result can be shorter than two.
 */
export function listFollowPathObjects(): SceneObject[] {
  const { tutorialModeService: player, threejsService } = Services;
  const tutorial = player.getActiveTutorial();
  const { firstObject, secondObject } = player.getAdditionalData() ?? {};
  if (!tutorial || typeof firstObject !== 'string' || typeof secondObject !== 'string') {
    return threejsService.getSelectedObjects();
  }
  return findObjectsByKeys(tutorial, [firstObject, secondObject]);
}

/**
 * The first filled list of the four wins alone: with vertices and edges both filled, only vertices
 * are picked. Line kinds can be combined, but a mesh is given edges only.
 */
function chooseLists(object: SceneObject, lists: RegionLists): RegionListName[] {
  const isFilled = (name: RegionListName) => lists[name].length > 0;
  const first = (['vertices', 'polygons', 'faces', 'materials'] as const).find(isFilled);
  if (first) return [first];
  const lines: RegionListName[] = isMesh(object) ? ['edges'] : ['edges', 'arcs', 'splines'];
  return lines.filter(isFilled);
}

/**
 * Acts only while a tutorial is played and exactly one object is selected. Without recorded
 * regions the present picks are merely sorted.
 */
export function prepareRegionSelection(): void {
  const { tutorialModeService: player, threejsService, regionSelectionService: regions, mainService } = Services;
  const [object, another] = threejsService.getSelectedObjects();
  if (!player.isTutorialMode() || !object || another) return;
  const recorded = player.getActiveStep()?.data.selection?.selectedRegions;
  if (!isRecord(recorded)) {
    mainService.getTransformations().sortSelectedRegions();
    return;
  }
  const lists = readRegionLists(recorded);
  // Old picks are dropped first, so that they do not mix with the recorded ones.
  if (regions.hasSelection()) regions.deselectRegions();
  for (const name of chooseLists(object, lists)) regions.selectRegion(object, lists[name], KIND_OF_LIST[name]);
}
