import {
  BufferAttribute,
  BufferGeometry,
  type InterleavedBufferAttribute,
  type Intersection,
  type Ray,
  type Side,
  Vector3,
} from 'three';
import { MeshBVH, type SerializedBVH } from 'three-mesh-bvh';
import { copyInSlices } from './arrays';

interface KeptTree {
  tree: MeshBVH;
  positions: BufferAttribute | InterleavedBufferAttribute;
  length: number;
  version: number;
}

const trees = new WeakMap<BufferGeometry, KeptTree>();
/** The positions whose tree is being built elsewhere. */
const underway = new WeakMap<BufferGeometry, KeptTree['positions']>();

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

const [across, up] = [new Vector3(), new Vector3()];
/** How far beside the ray a triangle is still tried, as a part of the distances involved. */
const ROUNDING = 1e-6;

/** The triangles whose box, seen along the ray, lies over it. */
function listTrianglesOnLine({ array }: KeptTree['positions'], { origin, direction }: Ray): number[] {
  up.set(0, 1, 0);
  if (Math.abs(direction.y) > 0.9 * direction.length()) up.set(1, 0, 0);
  across.crossVectors(direction, up).normalize();
  up.crossVectors(across, direction).normalize();
  const [ax, ay, az] = across.toArray();
  const [ux, uy, uz] = up.toArray();
  const [centerX, centerY] = [across.dot(origin), up.dot(origin)];
  const slack = ROUNDING * (1 + origin.length());
  const found: number[] = [];
  for (let at = 0; at < array.length; at += 9) {
    let sides = 0;
    for (let place = at; place < at + 9; place += 3) {
      const x = ax * array[place] + ay * array[place + 1] + az * array[place + 2] - centerX;
      const y = ux * array[place] + uy * array[place + 1] + uz * array[place + 2] - centerY;
      if (x <= slack) sides |= 1;
      if (x >= -slack) sides |= 2;
      if (y <= slack) sides |= 4;
      if (y >= -slack) sides |= 8;
    }
    if (sides === 15) found.push(at / 9);
  }
  return found;
}

/**
 * Everything that the ray meets. While the tree of a large geometry is being built elsewhere all its triangles are
 * tried: that takes a frame, the tree a second.
 */
export function castRay(geometry: BufferGeometry, ray: Ray, side: Side): Intersection[] {
  const positions = geometry.getAttribute('position');
  if (underway.get(geometry) !== positions) return pickTreeOf(geometry).raycast(ray, side);
  const triangles = listTrianglesOnLine(positions, ray);
  if (triangles.length === 0) return [];
  const few = new BufferGeometry().setIndex(triangles.flatMap((triangle) => [0, 1, 2].map((at) => triangle * 3 + at)));
  for (const [name, attribute] of Object.entries(geometry.attributes)) few.setAttribute(name, attribute);
  const hits = new MeshBVH(few, { indirect: true }).raycast(ray, side);
  return hits.map((hit) => ({ ...hit, faceIndex: triangles[hit.faceIndex ?? 0] }));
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
  underway.set(geometry, positions);
  try {
    const data = await build(array instanceof Float32Array ? await copyInSlices(array) : Float32Array.from(array));
    const tree = MeshBVH.deserialize(data, geometry, { setIndex: false });
    trees.set(geometry, { tree, positions, length: positions.count, version });
  } finally {
    if (underway.get(geometry) === positions) underway.delete(geometry);
  }
}
