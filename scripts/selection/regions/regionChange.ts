import type { SceneObject } from '../../../kernel/geometry/contracts';
import { type LineIds, mapLineKinds } from '../../../kernel/region/elements';
import { Services } from '../../core/services';
import type { RegionKind } from '../regionSelectionService';
import { keepAllowedRegions } from './tutorialGates';

/** What a click or a gesture does with the elements it has found. */
export type RegionChange = 'add' | 'replace' | 'remove';

/** Without Shift a pick replaces the selection, if the user's preferences say so. */
export function chooseChange(deselect: boolean, multi?: boolean, shift?: boolean): RegionChange {
  if (deselect) return 'remove';
  return multi && !shift ? 'replace' : 'add';
}

/** Answers whether any of the ids was left to work on. */
export function changeRegions(object: SceneObject, kind: RegionKind, ids: readonly number[], change: RegionChange) {
  const { regionSelectionService: regions } = Services;
  const allowed = keepAllowedRegions(kind, ids, change === 'remove');
  if (allowed.length === 0) return false;
  if (change === 'replace') regions.deselectRegions();
  if (change === 'remove') regions.deselectRegion(allowed, kind);
  else regions.selectRegion(object, allowed, kind);
  return true;
}

/** The same for the three kinds of lines at once. */
export function changeLines(object: SceneObject, ids: LineIds, change: RegionChange): boolean {
  const { regionSelectionService: regions, edgeSelectionService: edges } = Services;
  const allowed = mapLineKinds((kind, place) => keepAllowedRegions(kind, ids[place], change === 'remove'));
  if (allowed.every((list) => list.length === 0)) return false;
  if (change === 'replace') regions.deselectRegions();
  if (change === 'remove') edges.deselectEdgesByIds(...allowed);
  else edges.selectEdges(object, ...allowed);
  return true;
}
