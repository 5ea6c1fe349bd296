import { share } from './sharedArrays';
import type { Triangles } from './triangles';

/** A node holds the boxes of its two children (six numbers each) and then the links to them. */
const NODE_SIZE = 16;
export const LINKS = 12;
/** A link below zero is a leaf: its complement holds the first slot, and the count in the lowest bits. */
export const COUNT_BITS = 2;
export const DEEPEST = 128;

const LEAF_SIZE = 3;
const MOST_BINS = 16;
/** From here on ranges are halved, whatever that costs, so that the depth stays bounded. */
const DEEPEST_BY_AREA = 64;

export interface Tree {
  boxes: Float32Array;
  /** The same memory as `boxes`. */
  links: Int32Array;
  /** The triangle in each slot of the leaves. */
  slotToTriangle: Uint32Array;
  /** The corners again, by slot, so that a leaf's lie together. */
  corners: Float32Array;
}

function emptyBox(boxes: Float32Array, at: number): void {
  for (let axis = 0; axis < 3; axis++) {
    boxes[at + axis] = Infinity;
    boxes[at + axis + 3] = -Infinity;
  }
}

function growBox(boxes: Float32Array, at: number, others: Float32Array, from: number): void {
  for (let axis = 0; axis < 3; axis++) {
    if (others[from + axis] < boxes[at + axis]) boxes[at + axis] = others[from + axis];
    if (others[from + axis + 3] > boxes[at + axis + 3]) boxes[at + axis + 3] = others[from + axis + 3];
  }
}

function halfArea(box: Float32Array): number {
  const x = box[3] - box[0];
  const y = box[4] - box[1];
  const z = box[5] - box[2];
  return x * y + y * z + z * x;
}

/** Splits where the surface areas promise the fewest tests, among a few places on each axis. */
class TreeBuilder {
  readonly tree: Tree;
  /** The box of the triangle in each slot. */
  readonly #bounds: Float32Array;
  #nodeCount = 0;
  readonly #binBoxes = new Float32Array(MOST_BINS * 6);
  readonly #binCounts = new Uint32Array(MOST_BINS);
  readonly #costsAbove = new Float64Array(MOST_BINS);
  readonly #box = new Float32Array(6);
  readonly #best = { cost: 0.5, axis: 0, low: 0.5, scale: 0.5, bin: 0 };

  constructor({ count, corners }: Triangles) {
    const boxes = share(Float32Array, Math.max(1, count) * NODE_SIZE);
    const slotToTriangle = share(Uint32Array, count);
    this.tree = { boxes, links: new Int32Array(boxes.buffer), slotToTriangle, corners: share(Float32Array, count * 9) };
    this.#bounds = new Float32Array(count * 6);
    for (let triangle = 0; triangle < count; triangle++) {
      slotToTriangle[triangle] = triangle;
      for (let axis = 0; axis < 3; axis++) {
        const at = triangle * 9 + axis;
        this.#bounds[triangle * 6 + axis] = Math.min(corners[at], corners[at + 3], corners[at + 6]);
        this.#bounds[triangle * 6 + axis + 3] = Math.max(corners[at], corners[at + 3], corners[at + 6]);
      }
    }
  }

  /** Answers where the node stands. */
  addNode(start: number, end: number, depth: number): number {
    const node = this.#nodeCount++ * NODE_SIZE;
    const middle = depth < DEEPEST_BY_AREA ? this.#split(start, end) : (start + end) >>> 1;
    this.#addChild(node, 0, start, middle, depth);
    this.#addChild(node, 1, middle, end, depth);
    return node;
  }

  #addChild(node: number, side: number, start: number, end: number, depth: number): void {
    const { boxes, links } = this.tree;
    const box = node + side * 6;
    emptyBox(boxes, box);
    if (end - start <= LEAF_SIZE) {
      links[node + LINKS + side] = ~((start << COUNT_BITS) | (end - start));
      for (let slot = start; slot < end; slot++) growBox(boxes, box, this.#bounds, slot * 6);
      return;
    }
    const child = this.addNode(start, end, depth + 1);
    links[node + LINKS + side] = child;
    growBox(boxes, box, boxes, child);
    growBox(boxes, box, boxes, child + 6);
  }

  #split(start: number, end: number): number {
    const best = this.#best;
    best.cost = Infinity;
    for (let axis = 0; axis < 3; axis++) this.#tryAxis(axis, start, end);
    if (best.cost === Infinity) return (start + end) >>> 1;
    let middle = start;
    for (let slot = start; slot < end; slot++) {
      const bin = ((this.#centre(slot, best.axis) - best.low) * best.scale) | 0;
      if (bin <= best.bin) this.#swap(slot, middle++);
    }
    return middle;
  }

  #centre(slot: number, axis: number): number {
    return this.#bounds[slot * 6 + axis] + this.#bounds[slot * 6 + axis + 3];
  }

  #tryAxis(axis: number, start: number, end: number): void {
    let low = Infinity;
    let high = -Infinity;
    for (let slot = start; slot < end; slot++) {
      const centre = this.#centre(slot, axis);
      if (centre < low) low = centre;
      if (centre > high) high = centre;
    }
    if (!(high > low)) return;
    const bins = Math.min(MOST_BINS, end - start);
    const scale = (bins * 0.999999) / (high - low);
    for (let bin = 0; bin < bins; bin++) {
      this.#binCounts[bin] = 0;
      emptyBox(this.#binBoxes, bin * 6);
    }
    for (let slot = start; slot < end; slot++) {
      const bin = ((this.#centre(slot, axis) - low) * scale) | 0;
      this.#binCounts[bin]++;
      growBox(this.#binBoxes, bin * 6, this.#bounds, slot * 6);
    }
    if (!this.#findCheaperBin(bins)) return;
    this.#best.axis = axis;
    this.#best.low = low;
    this.#best.scale = scale;
  }

  /** The first and the last bin are never empty, so no side of a split is. */
  #findCheaperBin(bins: number): boolean {
    const box = this.#box;
    emptyBox(box, 0);
    for (let bin = bins - 1, count = 0; bin > 0; bin--) {
      growBox(box, 0, this.#binBoxes, bin * 6);
      count += this.#binCounts[bin];
      this.#costsAbove[bin - 1] = count * halfArea(box);
    }
    emptyBox(box, 0);
    let isFound = false;
    for (let bin = 0, count = 0; bin < bins - 1; bin++) {
      growBox(box, 0, this.#binBoxes, bin * 6);
      count += this.#binCounts[bin];
      const cost = count * halfArea(box) + this.#costsAbove[bin];
      if (!(cost < this.#best.cost)) continue;
      this.#best.cost = cost;
      this.#best.bin = bin;
      isFound = true;
    }
    return isFound;
  }

  #swap(one: number, other: number): void {
    const { slotToTriangle } = this.tree;
    const triangle = slotToTriangle[one];
    slotToTriangle[one] = slotToTriangle[other];
    slotToTriangle[other] = triangle;
    const bounds = this.#bounds;
    for (let at = 0; at < 6; at++) {
      const value = bounds[one * 6 + at];
      bounds[one * 6 + at] = bounds[other * 6 + at];
      bounds[other * 6 + at] = value;
    }
  }
}

export function buildTree(triangles: Triangles): Tree {
  const builder = new TreeBuilder(triangles);
  builder.addNode(0, triangles.count, 0);
  const { tree } = builder;
  for (let slot = 0; slot < triangles.count; slot++) {
    const from = tree.slotToTriangle[slot] * 9;
    for (let at = 0; at < 9; at++) tree.corners[slot * 9 + at] = triangles.corners[from + at];
  }
  return tree;
}
