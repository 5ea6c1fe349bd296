import { THREEkv } from '../base/namespace';
import type { Geometry, Group as GroupContract, Ids, ProfileGeometry } from '../geometry/contracts';
import { Group } from '../geometry/group';

function makeLeaf(name: string, groupId: number, parent: GroupContract): Group {
  const leaf = new Group();
  leaf._name = name;
  leaf._groupId = groupId;
  leaf._parent = parent as Group;
  return leaf;
}

/** The requested faces by the leaf they belong to; each once. */
function sortByLeaf(geometry: Geometry, leaves: GroupContract[], faceIds: Ids): Map<GroupContract, Set<number>> {
  const polygonsAndGroups = geometry.getFacePolygonsAndGroups();
  const leafOfGroup = new Map([...leaves].reverse().map((leaf) => [leaf._groupId, leaf]));
  const requested = new Map<GroupContract, Set<number>>();
  for (let index = 0; index < faceIds.length; index++) {
    const leaf = leafOfGroup.get(polygonsAndGroups[faceIds[index] * 2 + 1]);
    if (!leaf) continue;
    const faces = requested.get(leaf) ?? new Set();
    requested.set(leaf, faces.add(faceIds[index]));
  }
  return requested;
}

/** Makes new parts of faces: each part that loses only some of its faces is split in two. */
export function groupFaces(geometry: Geometry, faceIds: Ids): void {
  const polygonsAndGroups = geometry.getFacePolygonsAndGroups();
  const requested = sortByLeaf(geometry, geometry._groupObject.getAllLeaves(), faceIds);
  const facesInGroup = new Map<number, number>();
  for (let at = 1; at < polygonsAndGroups.length; at += 2) {
    facesInGroup.set(polygonsAndGroups[at], (facesInGroup.get(polygonsAndGroups[at]) ?? 0) + 1);
  }
  for (const [index, [leaf, faces]] of [...requested].entries()) {
    if (faces.size === facesInGroup.get(leaf._groupId)) continue;
    const groupId = ++geometry._groupIndex;
    const rest = makeLeaf(`${leaf._name}_part_${requested.size}`, leaf._groupId, leaf);
    leaf._children = [rest, makeLeaf(`${leaf._name}_leaf_${index}`, groupId, leaf)];
    leaf._groupId = -1;
    for (const face of faces) polygonsAndGroups[face * 2 + 1] = groupId;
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

declare module '../base/namespace' {
  interface KernelMembers {
    GroupUtils: Readonly<typeof functions>;
  }
}

THREEkv.GroupUtils = functions;
