import type { LongOperation } from '../../../kernel/base/slices';
import type { Mesh as SceneMesh, SceneObject } from '../../../kernel/geometry/contracts';
import { rebuildFromTopology } from '../../../kernel/geometry/drawn/completion';
import { Group } from '../../../kernel/geometry/group';
import { Mesh } from '../../../kernel/geometry/mesh';
import { copySlots } from '../../../kernel/mesh/parts/faceSubsets';
import { addToGroup } from '../../../kernel/mesh/parts/grouping';
import { separateGroups } from '../../../kernel/mesh/parts/separating';
import { lockNode, showNode } from '../../../kernel/scene/partTree';
import { finishMesh, setSlots } from './resultMeshes';

export const hasParts = ({ geometry }: SceneObject): boolean => geometry._groupObject._children.length > 0;

/** A mesh for each part at the top of the object's tree, named, hidden and locked like it; the object stays as it is. */
export async function splitIntoParts(whole: SceneMesh, operation: LongOperation): Promise<Mesh[]> {
  const { group, materialMap } = await separateGroups(whole, operation);
  const parts: Mesh[] = [];
  for (const [index, geometry] of group.entries()) {
    if (geometry.getFaceAmount() === 0) continue;
    const part = new Mesh(geometry, []);
    const oldSlots = Object.entries(materialMap[index]).sort(([, first], [, second]) => first - second);
    setSlots(part, [
      copySlots(
        whole,
        oldSlots.map(([old]) => Number(old)),
      ),
    ]);
    part.name = geometry._groupObject._name;
    const node = whole.geometry._groupObject._children[index];
    part.visible = node?._visible ?? true;
    part.locked = node?._locked ?? false;
    part.position.copy(whole.position);
    part.quaternion.copy(whole.quaternion);
    part.scale.copy(whole.scale);
    await rebuildFromTopology(geometry);
    parts.push(part);
  }
  return parts;
}

/** The first becomes a group of them all, with its own parts below it; one alone stays a plain object. */
export async function regroup([first, ...others]: readonly Mesh[]): Promise<Mesh> {
  if (others.length === 0) return first;
  const { geometry } = first;
  const root = new Group();
  const own = hasParts(first) ? (geometry._groupObject as Group) : new Group();
  root._groupId = -1;
  root._children.push(own);
  own._name = first.name;
  own._origin = geometry._groupObject._origin;
  own._parent = root;
  geometry._groupObject = root;
  for (const other of others) await addToGroup(first, other, false);
  return finishMesh(first);
}

/** An object with its parts, down to the single solids. */
export interface PartTree {
  whole: SceneMesh;
  parts: PartTree[];
}

export async function takeApart(whole: SceneMesh, operation: LongOperation): Promise<PartTree> {
  const parts: PartTree[] = [];
  if (hasParts(whole))
    for (const part of await splitIntoParts(whole, operation)) parts.push(await takeApart(part, operation));
  return { whole, parts };
}

const takePlaceOf = (whole: SceneMesh, mesh: Mesh): Mesh => {
  mesh.geometry._groupObject._origin = whole.geometry._groupObject._origin;
  return Object.assign(mesh, { name: whole.name });
};

export const listSolids = ({ whole, parts }: PartTree): SceneMesh[] =>
  parts.length > 0 ? parts.flatMap(listSolids) : [whole];

interface Rebuilt {
  mesh: Mesh;
  flags: Pick<Group, '_visible' | '_locked'>;
}

async function rebuild(
  { whole, parts }: PartTree,
  results: ReadonlyMap<SceneMesh, Mesh | undefined>,
  flags: Rebuilt['flags'],
): Promise<Rebuilt | undefined> {
  if (parts.length === 0) {
    const result = results.get(whole);
    return result && { mesh: takePlaceOf(whole, result), flags };
  }
  const left: Rebuilt[] = [];
  for (const part of parts) {
    const { visible, locked } = part.whole;
    const own = { _visible: flags._visible && visible, _locked: flags._locked || locked };
    const rebuilt = await rebuild(part, results, own);
    if (rebuilt) left.push(rebuilt);
  }
  if (left.length === 0) return undefined;
  const mesh = takePlaceOf(whole, await regroup(left.map((one) => one.mesh)));
  // One alone has taken the place of the group, with its own parts.
  if (left.length === 1) return { mesh, flags: left[0].flags };
  for (const [place, node] of mesh.geometry._groupObject._children.entries()) Object.assign(node, left[place].flags);
  const _visible = left.some((one) => one.flags._visible);
  return { mesh, flags: { _visible, _locked: left.every((one) => one.flags._locked) } };
}

/** The same tree of what the solids have become, named, hidden and locked as before; nothing when nothing is left. */
export async function putTogether(
  tree: PartTree,
  results: ReadonlyMap<SceneMesh, Mesh | undefined>,
): Promise<Mesh | undefined> {
  const rebuilt = await rebuild(tree, results, { _visible: true, _locked: false });
  if (!rebuilt) return undefined;
  const { mesh, flags } = rebuilt;
  const { _groupObject: root } = mesh.geometry;
  // What is left of an object can be seen and selected.
  if (flags._locked) lockNode(root, false);
  if (!flags._visible) showNode(root, true);
  mesh.drawParts();
  return mesh;
}
