import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { type LineIds, mapLineKinds } from '../../../kernel/region/elements';
import { LISTS_OF_FREE } from '../../../kernel/scene/partTree';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { RegionKind } from '../regionSelectionService';
import { keepAllowedRegions } from './tutorialGates';

/** What a click or a gesture does with the elements it has found. */
export type RegionChange = 'add' | 'replace' | 'remove';

/** Without Shift a pick replaces the selection, if the user's preferences say so. */
export function chooseChange(deselect: boolean, multi?: boolean, shift?: boolean): RegionChange {
  if (deselect) return 'remove';
  return multi && !shift ? 'replace' : 'add';
}

const hasListOfFree = (kind: RegionKind): kind is keyof typeof LISTS_OF_FREE => Object.hasOwn(LISTS_OF_FREE, kind);

/** Without those of locked parts. Tells the user when nothing else was asked for. */
export function keepFreeRegions(object: SceneObject, kind: RegionKind, ids: readonly number[]): readonly number[] {
  const free = isMesh(object) && hasListOfFree(kind) ? LISTS_OF_FREE[kind](object.geometry) : undefined;
  if (!free || ids.length === 0) return ids;
  const known = new Set(free);
  const kept = ids.filter((id) => known.has(id));
  if (kept.length === 0) warn('scene/selectLockedObject');
  return kept;
}

/** Answers whether any of the ids was left to work on. */
export function changeRegions(object: SceneObject, kind: RegionKind, ids: readonly number[], change: RegionChange) {
  const { regionSelectionService: regions } = Services;
  const free = change === 'remove' ? ids : keepFreeRegions(object, kind, ids);
  const allowed = keepAllowedRegions(kind, free, change === 'remove');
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
