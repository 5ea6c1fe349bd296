import { BufferAttribute, BufferGeometry, type InterleavedBufferAttribute } from 'three';
import { MeshBVH, type SerializedBVH } from 'three-mesh-bvh';
import { copyInSlices } from './arrays';

interface KeptTree {
  tree: MeshBVH;
  positions: BufferAttribute | InterleavedBufferAttribute;
  length: number;
  version: number;
}

const trees = new WeakMap<BufferGeometry, KeptTree>();

/** It rises with every change. */
export const versionOf = (positions: KeptTree['positions']) =>
  'data' in positions ? positions.data.version : positions.version;

/**
 * The tree through which rays and boxes find the triangles of a geometry; the order of the triangles stays.
 * It follows the positions by itself: a new attribute gets a new tree, moved vertices a refit.
 */
export function pickTreeOf(geometry: BufferGeometry): MeshBVH {
  const positions = geometry.getAttribute('position');
  const version = versionOf(positions);
  const kept = trees.get(geometry);
  if (kept && kept.positions === positions && kept.length === positions.count) {
    if (kept.version !== version) kept.tree.refit();
    kept.version = version;
    return kept.tree;
  }
  const tree = new MeshBVH(geometry, { indirect: true });
  trees.set(geometry, { tree, positions, length: positions.count, version });
  return tree;
}

/** The tree of such positions in a form that can pass between threads. */
export function buildTreeData(positions: Float32Array): SerializedBVH {
  const geometry = new BufferGeometry().setAttribute('position', new BufferAttribute(positions, 3));
  return MeshBVH.serialize(new MeshBVH(geometry, { indirect: true }), { cloneBuffers: false });
}

/** Has the tree built elsewhere; the geometry may change meanwhile. */
export async function preparePickTree(
  geometry: BufferGeometry,
  build: (positions: Float32Array) => Promise<SerializedBVH>,
): Promise<void> {
  const positions = geometry.getAttribute('position');
  const version = versionOf(positions);
  const { array } = positions;
  const data = await build(array instanceof Float32Array ? await copyInSlices(array) : Float32Array.from(array));
  const tree = MeshBVH.deserialize(data, geometry, { setIndex: false });
  trees.set(geometry, { tree, positions, length: positions.count, version });
}
