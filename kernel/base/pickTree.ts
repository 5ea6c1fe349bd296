import type { BufferAttribute, BufferGeometry, InterleavedBufferAttribute } from 'three';
import { MeshBVH } from 'three-mesh-bvh';

interface KeptTree {
  tree: MeshBVH;
  positions: BufferAttribute | InterleavedBufferAttribute;
  length: number;
  version: number;
}

const trees = new WeakMap<BufferGeometry, KeptTree>();

const versionOf = (positions: KeptTree['positions']) =>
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

export function dropPickTree(geometry: BufferGeometry): void {
  trees.delete(geometry);
}
