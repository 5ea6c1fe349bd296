import { Services } from '../../core/services';
import type { RegionKind } from '../regionSelectionService';

/** Whether a playing tutorial, if there is one, lets the element be picked, or with `deselect` dropped. */
export function isRegionAllowed(kind: RegionKind, id: number, deselect: boolean): boolean {
  const player = Services.tutorialModeService;
  if (!player.isTutorialMode()) return true;
  return deselect ? player.canRegionBeDeselected(kind, id) : player.canRegionBeSelected(kind, id);
}

export function keepAllowedRegions(kind: RegionKind, ids: readonly number[], deselect: boolean): readonly number[] {
  const player = Services.tutorialModeService;
  if (ids.length === 0 || !player.isTutorialMode()) return ids;
  return deselect ? player.filterRegionsForDeselect(kind, ids) : player.filterRegionsForSelect(kind, ids);
}

export function isObjectAllowed(uuid: string, deselect: boolean): boolean {
  const player = Services.tutorialModeService;
  if (!player.isTutorialMode()) return true;
  return deselect ? player.canObjectBeDeselected(uuid) : player.canObjectBeSelected(uuid);
}
