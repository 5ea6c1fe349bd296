import type { Vector3 } from 'three';
import { boxOf, largestExtent } from './solids/triangles';
import { countUp, sortByKey } from './sorting';

const FACES_PER_LEAF = 2;
/** Per axis; with more the numbers of the cells would not fit into two keys of half their bits. */
const CELLS = 1024;
const HALF = 2 ** 15;
/** Of the whole: a ray along the side of a box still meets what lies in it. */
const MARGIN = 1e-9;
/** Keeps 0 times infinity out of the reckoning. */
const FLATTEST = 1e-300;

/** Puts two empty bits behind each of ten. */
function spreadBits(number: number): number {
  let bits = (number | (number << 16)) & 0x030000ff;
  bits = (bits | (bits << 8)) & 0x0300f00f;
  bits = (bits | (bits << 4)) & 0x030c30c3;
  return (bits | (bits << 2)) & 0x09249249;
}

/** Along a curve that fills the space: neighbours in the list lie near each other. */
function sortAlongCurve(vertices: Float64Array, faces: Int32Array): Uint32Array {
  const box = boxOf(vertices);
  const scale = (CELLS - 1) / (largestExtent(box) || 1);
  const count = faces.length / 4;
  const [lower, upper] = [new Uint16Array(count), new Uint16Array(count)];
  for (let face = 0; face < count; face++) {
    const [a, c] = [faces[face * 4] * 3, faces[face * 4 + 2] * 3];
    let cell = 0;
    for (let axis = 0; axis < 3; axis++) {
      const middle = (vertices[a + axis] + vertices[c + axis]) / 2;
      cell |= spreadBits((middle - box[axis]) * scale) << axis;
    }
    lower[face] = cell % HALF;
    upper[face] = cell / HALF;
  }
  return sortByKey(sortByKey(countUp(count), lower, HALF), upper, HALF);
}

const invert = (part: number) => 1 / (Math.abs(part) < FLATTEST ? FLATTEST : part);

/**
 * Finds the faces along rays, for passes that send one from every face: it is built and asked several times as fast as a
 * pick tree, and keeps all digits of the vertices. Node 1 is the whole; the halves of node n are 2n and 2n + 1.
 */
export class RayTree {
  readonly #faceIds: Uint32Array;
  readonly #firstLeaf: number;
  /** Six numbers per node: the lowest corner, then the highest. */
  readonly #boxes: Float64Array;

  constructor(vertices: Float64Array, faces: Int32Array) {
    this.#faceIds = sortAlongCurve(vertices, faces);
    this.#firstLeaf = 2 ** Math.ceil(Math.log2(Math.max(1, this.#faceIds.length / FACES_PER_LEAF)));
    this.#boxes = new Float64Array(this.#firstLeaf * 12);
    for (let at = 0; at < this.#boxes.length; at++) this.#boxes[at] = at % 6 < 3 ? Infinity : -Infinity;
    this.#surroundFaces(vertices, faces);
    for (let node = this.#firstLeaf * 2 - 1; node > 1; node--)
      this.#grow(node >> 1, this.#boxes, node * 6, node * 6 + 3);
  }

  /** Hands over the faces whose boxes the ray meets, and some beside them. */
  visit(origin: Vector3, direction: Vector3, take: (face: number) => void): void {
    const { x: ox, y: oy, z: oz } = origin;
    const [x, y, z] = [invert(direction.x), invert(direction.y), invert(direction.z)];
    const [nearX, nearY, nearZ] = [x < 0 ? 3 : 0, y < 0 ? 4 : 1, z < 0 ? 5 : 2];
    const [farX, farY, farZ] = [3 - nearX, 5 - nearY, 7 - nearZ];
    const boxes = this.#boxes;
    const firstLeaf = this.#firstLeaf;
    let node = 1;
    do {
      const at = node * 6;
      const x1 = (boxes[at + nearX] - ox) * x;
      const y1 = (boxes[at + nearY] - oy) * y;
      const z1 = (boxes[at + nearZ] - oz) * z;
      const x2 = (boxes[at + farX] - ox) * x;
      const y2 = (boxes[at + farY] - oy) * y;
      const z2 = (boxes[at + farZ] - oz) * z;
      const isAhead = x2 >= 0 && y2 >= 0 && z2 >= 0;
      const isMet = isAhead && x1 <= y2 && x1 <= z2 && y1 <= x2 && y1 <= z2 && z1 <= x2 && z1 <= y2;
      if (isMet && node < firstLeaf) {
        node *= 2;
        continue;
      }
      if (isMet) this.#handOver(node - firstLeaf, take);
      // On to the next half that is still to visit, on this floor or above.
      node++;
      node >>= 31 - Math.clz32(node & -node);
    } while (node > 1);
  }

  #handOver(leaf: number, take: (face: number) => void): void {
    const end = Math.min((leaf + 1) * FACES_PER_LEAF, this.#faceIds.length);
    for (let place = leaf * FACES_PER_LEAF; place < end; place++) take(this.#faceIds[place]);
  }

  #surroundFaces(vertices: Float64Array, faces: Int32Array): void {
    const margin = MARGIN * largestExtent(boxOf(vertices));
    for (let place = 0; place < this.#faceIds.length; place++) {
      const leaf = this.#firstLeaf + Math.floor(place / FACES_PER_LEAF);
      for (let corner = this.#faceIds[place] * 4; corner < this.#faceIds[place] * 4 + 4; corner++)
        if (faces[corner] >= 0) this.#grow(leaf, vertices, faces[corner] * 3, faces[corner] * 3, margin);
    }
  }

  /** Takes in what reaches from the point at `low` to that at `high`. */
  #grow(node: number, points: Float64Array, low: number, high: number, margin = 0): void {
    const boxes = this.#boxes;
    for (let axis = 0; axis < 3; axis++) {
      const [from, to] = [node * 6 + axis, node * 6 + 3 + axis];
      if (points[low + axis] - margin < boxes[from]) boxes[from] = points[low + axis] - margin;
      if (points[high + axis] + margin > boxes[to]) boxes[to] = points[high + axis] + margin;
    }
  }
}
