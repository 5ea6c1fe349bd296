import type { Geometry, ProfileGeometry } from '../contracts';
import { polygonsAndGroupsOf } from '../layout';

/** Lists of parts are as long as the highest id: one beyond this only comes from a damaged file. */
export const HIGHEST_GROUP = 0xffff;

type AnyGeometry = Geometry | ProfileGeometry;

const elementsOf = (geometry: ProfileGeometry) => [
  ...geometry.getEdges(),
  ...geometry.getSplines(),
  ...geometry.getArcs(),
];

/** The highest number of a part that anything in the geometry belongs to. */
export function highestGroupInUse(geometry: AnyGeometry): number {
  let highest = 0;
  if (!geometry.isMesh()) {
    for (const { _groupID } of elementsOf(geometry)) highest = Math.max(highest, _groupID);
    return highest;
  }
  const polygonsAndGroups = polygonsAndGroupsOf(geometry);
  for (let at = 1; at < polygonsAndGroups.length; at += 2) {
    if (polygonsAndGroups[at] > highest) highest = polygonsAndGroups[at];
  }
  return highest;
}

/** Numbers the parts in use from 0 without gaps, in their order; answers the highest number. */
export function closeGroupGaps(geometry: AnyGeometry): number {
  const polygonsAndGroups = geometry.isMesh() ? polygonsAndGroupsOf(geometry) : new Uint32Array();
  const elements = geometry.isMesh() ? [] : elementsOf(geometry);
  const used = new Set(elements.map(({ _groupID }) => _groupID));
  for (let at = 1; at < polygonsAndGroups.length; at += 2) used.add(polygonsAndGroups[at]);
  const oldToNewGroup = new Map([...used].sort((a, b) => a - b).map((old, place) => [old, place]));

  for (const element of elements) element._groupID = oldToNewGroup.get(element._groupID) ?? 0;
  for (let at = 1; at < polygonsAndGroups.length; at += 2) {
    polygonsAndGroups[at] = oldToNewGroup.get(polygonsAndGroups[at]) ?? 0;
  }
  geometry._groupObject.reindexFromMap(oldToNewGroup);
  return oldToNewGroup.size - 1;
}
