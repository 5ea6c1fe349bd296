import { hooks } from '../../base/hooks';
import { THREEkv } from '../../base/namespace';
import { cancelOnly, type LongOperation, runInSlices, yieldWhenDue } from '../../base/slices';
import { countUp, rankIds, sortByKey } from '../../base/sorting';
import { publish } from '../../base/utilities';
import type { Geometry, Group, Mesh } from '../../geometry/contracts';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import { lockNode, showNode } from '../../scene/partTree';
import { FaceCopy, VertexSubset } from './faceSubsets';

const SLICE = 2500;

interface SeparatedGroups {
  /** One geometry per part. */
  group: Geometry[];
  /** Per part, the slot that each material slot of the whole becomes. */
  materialMap: Record<number, number>[];
}

const NONE: SeparatedGroups = { group: [], materialMap: [] };

/** Which part each face goes to, and the trees of the parts; none when the object's own tree is of no use. */
interface Division {
  partOfFace: Uint32Array;
  parts: number;
  trees: Group[] | null;
}

/** The children of the root are the parts; a face that no part knows stays with the first. */
function divideByTree(groups: Uint32Array, root: Group): Division | null {
  const trees = [...root._children];
  const partOfGroup = new Map(trees.flatMap((tree, part) => [...tree.getAllGroupIds()].map((group) => [group, part])));
  if (trees.length === 0 || !groups.some((group) => partOfGroup.has(group))) return null;
  const unknown = groups.find((group) => !partOfGroup.has(group));
  if (unknown !== undefined) hooks.trace(`Couldn't find correct group: ${unknown}, for geometry: `, -1);
  return { partOfFace: groups.map((group) => partOfGroup.get(group) ?? 0), parts: trees.length, trees };
}

function divideByGroup(groups: Uint32Array): Division {
  hooks.trace('Incorrect group tree structure, forced topology based ungrouping.');
  const { ranks, ids } = rankIds(groups);
  return { partOfFace: ranks, parts: ids.length, trees: null };
}

/** What was hidden or locked as a part of the whole is now an object of its own, which is neither. */
function takeTree(geometry: Geometry, tree: Group, groups: ReadonlyMap<number, number>): void {
  geometry._groupObject = tree.clone();
  geometry._groupObject.reindexFromMap(groups);
  geometry._groupObject.cleanUpTree();
  const { _groupObject: root } = geometry;
  if (root._locked) lockNode(root, false);
  if (!root._visible) showNode(root, true);
}

/** Splits a mesh into its parts; into none when it was cancelled. The mesh itself stays as it is. */
export async function separateGroups(mesh: Mesh, operation?: LongOperation | null): Promise<SeparatedGroups> {
  const { geometry } = mesh;
  const count = geometry.getFaceAmount();
  const polygonsAndGroups = polygonsAndGroupsOf(geometry);
  const groups = new Uint32Array(count).map((_, face) => polygonsAndGroups[face * 2 + 1] ?? 0);
  const { partOfFace, parts, trees } = divideByTree(groups, geometry._groupObject) ?? divideByGroup(groups);
  const order = sortByKey(countUp(count), partOfFace, parts);
  const vertices = new VertexSubset(geometry.getVertexAmount());
  const result: SeparatedGroups = { group: [], materialMap: [] };
  let start = 0;
  for (let part = 0; part < parts; part++) {
    let end = start;
    while (end < count && partOfFace[order[end]] === part) end++;
    const copy = new FaceCopy(geometry, end - start, vertices);
    const first = start;
    const addFaces = (from: number, to: number) => {
      for (let place = first + from; place < first + to; place++) copy.add(order[place]);
    };
    if (!(await runInSlices(end - start, SLICE, addFaces, cancelOnly(operation)))) return NONE;
    await yieldWhenDue();
    const separated = copy.finish();
    if (trees) takeTree(separated, trees[part], copy.groups.map);
    else separated._groupIndex = 0;
    result.group.push(separated);
    result.materialMap.push(geometry.areFaceTexturesUsed() ? Object.fromEntries(copy.slots.map) : { 0: 0 });
    start = end;
  }
  return result;
}

const functions = { separateGroups };

declare module '../../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
