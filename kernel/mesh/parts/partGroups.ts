import { THREEkv } from '../../base/namespace';
import type { Geometry, Group as GroupContract, Ids, ProfileGeometry } from '../../geometry/contracts';
import { Group } from '../../geometry/group';
import { polygonsAndGroupsOf } from '../../geometry/layout';

/** Hidden or locked like the part that it comes from. */
function makeLeaf(name: string, groupId: number, parent: GroupContract): Group {
  const leaf = new Group();
  leaf._name = name;
  leaf._groupId = groupId;
  leaf._parent = parent as Group;
  leaf._visible = parent._visible;
  leaf._locked = parent._locked;
  return leaf;
}

/** A leaf that some faces are to leave: how many, and the part that they go to. */
interface Departure {
  leaf: GroupContract;
  faces: number;
  newGroup: number;
}

/** Which faces leave which leaf: per face the place of its departure plus one, 0 for those that stay. */
function findDepartures(geometry: Geometry, faceIds: Ids): { departures: Departure[]; departureOf: Uint32Array } {
  const polygonsAndGroups = polygonsAndGroupsOf(geometry);
  const leaves = geometry._groupObject.getAllLeaves().reverse();
  const leafOfGroup = new Map(leaves.map((leaf) => [leaf._groupId, leaf]));
  const placeOfLeaf = new Map<GroupContract, number>();
  const departures: Departure[] = [];
  const departureOf = new Uint32Array(geometry.getFaceAmount());
  for (let index = 0; index < faceIds.length; index++) {
    const face = faceIds[index];
    const leaf = leafOfGroup.get(polygonsAndGroups[face * 2 + 1]);
    if (!leaf || departureOf[face] > 0) continue;
    const place = placeOfLeaf.get(leaf) ?? departures.push({ leaf, faces: 0, newGroup: -1 });
    placeOfLeaf.set(leaf, place);
    departureOf[face] = place;
    departures[place - 1].faces++;
  }
  return { departures, departureOf };
}

/** Makes new parts of faces: each part that loses only some of its faces is split in two. */
export function groupFaces(geometry: Geometry, faceIds: Ids): void {
  const polygonsAndGroups = polygonsAndGroupsOf(geometry);
  const { departures, departureOf } = findDepartures(geometry, faceIds);
  const facesInGroup = new Map(departures.map(({ leaf }) => [leaf._groupId, 0]));
  for (let at = 1; at < polygonsAndGroups.length; at += 2) {
    const known = facesInGroup.get(polygonsAndGroups[at]);
    if (known !== undefined) facesInGroup.set(polygonsAndGroups[at], known + 1);
  }
  for (const [index, departure] of departures.entries()) {
    const { leaf, faces } = departure;
    if (faces === facesInGroup.get(leaf._groupId)) continue;
    departure.newGroup = ++geometry._groupIndex;
    const rest = makeLeaf(`${leaf._name}_part_${departures.length}`, leaf._groupId, leaf);
    leaf._children = [rest, makeLeaf(`${leaf._name}_leaf_${index}`, departure.newGroup, leaf)];
    leaf._groupId = -1;
  }
  for (let face = 0; face < departureOf.length; face++) {
    const newGroup = departures[departureOf[face] - 1]?.newGroup ?? -1;
    if (newGroup >= 0) polygonsAndGroups[face * 2 + 1] = newGroup;
  }
}

/** The lines of a sketch that belong to the marked groups, by their places. */
export function getElementsFromGroupMap(geometry: ProfileGeometry, groups: Readonly<Record<number, unknown>>) {
  const placesOf = (elements: readonly { _groupID: number }[]) =>
    elements.flatMap(({ _groupID }, place) => (groups[_groupID] === true ? [place] : []));
  return {
    groupEdges: placesOf(geometry.getEdges()),
    groupArcs: placesOf(geometry.getArcs()),
    groupSplines: placesOf(geometry.getSplines()),
  };
}

const functions = { groupFaces, getElementsFromGroupMap };

declare module '../../base/namespace' {
  interface KernelMembers {
    GroupUtils: Readonly<typeof functions>;
  }
}

THREEkv.GroupUtils = functions;
