/*
 * Sorts the faces of a geometry into nested cells by their centres, so that ray and sphere queries
 * can pass over what is out of reach. A cell has a fixed share of space, which decides where faces
 * go, and a looser box around the faces below, which queries test. After a full build, changed
 * faces move from leaf to leaf, while two tables record the leaf of a face and its place there.
 * Face boxes and centres must be current before a build or an update.
 */
import type { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { SculptUtils } from '../sculpt/sculptUtils';
import type { Geometry, Ids } from './contracts';

/** Minimum x, y, z, then maximum x, y, z. */
type Box = Float64Array;

const LOOSE_MARGIN = 0.3;
const FLAT_MARGIN = 0.2;

/**
 * Starts inside out, so that the first point or box compared replaces both bounds and needs no
 * case of its own.
 */
const emptyBox = (): Box => {
  const { POSITIVE_INFINITY: above, NEGATIVE_INFINITY: below } = Number;
  return Float64Array.of(above, above, above, below, below, below);
};

/**
 * The lower bound is excluded and the upper one included, as in `constructChildren`: with cells
 * from 0 to 5 and 5 to 10, a centre at 5 belongs to the first alone.
 */
const includesPoint = (box: Box, points: ArrayLike<number>, at: number): boolean =>
  box[0] < points[at] &&
  points[at] <= box[3] &&
  box[1] < points[at + 1] &&
  points[at + 1] <= box[4] &&
  box[2] < points[at + 2] &&
  points[at + 2] <= box[5];

/** Where the queries gather faces: a view of the shared scratch memory, whose used part they copy out. */
interface Collector {
  faces: Uint32Array;
  amount: number;
}

function collect(out: Collector, faces: readonly number[]): void {
  for (const face of faces) out.faces[out.amount++] = face;
}

/** One cell: a leaf with faces, or eight smaller cells. */
export class OctreeCell {
  static readonly MAX_DEPTH = 8;
  /**
   * A leaf with 100 faces stays whole, one with 101 is split. At the greatest depth a leaf takes
   * any number, which ends the splitting even where all centres coincide.
   */
  static readonly MAX_FACES = 100;
  /** The cells still to visit; one list for all trees. */
  static readonly STACK: OctreeCell[] = new Array(
    OctreeCell.MAX_DEPTH * OctreeCell.MAX_DEPTH + OctreeCell.MAX_DEPTH,
  ).fill(null);

  readonly _parent: OctreeCell | null;
  readonly _depth: number;
  _children: OctreeCell[] = [];
  /** Encloses the boxes of all faces below; queries test it. */
  _aabbLoose = emptyBox();
  /** The share of space; a face belongs where its centre lies. */
  _aabbSplit = emptyBox();
  _iFaces: number[] = [];

  constructor(parent: OctreeCell | null = null) {
    this._parent = parent;
    this._depth = parent ? parent._depth + 1 : 0;
  }

  build(geometry: Geometry, faces: number[]): void {
    // `_aabbSplit` must be set by now. The loose box restarts from it and can only grow from here,
    // as the leaves below add the boxes of their faces.
    this._aabbLoose.set(this._aabbSplit);
    this._iFaces = faces;
    const leaves: OctreeCell[] = [];
    const stack = OctreeCell.STACK;
    let height = 1;
    stack[0] = this;
    while (height > 0) {
      const cell = stack[--height];
      if (cell._iFaces.length > OctreeCell.MAX_FACES && cell._depth < OctreeCell.MAX_DEPTH) {
        cell.constructChildren(geometry);
        for (const child of cell._children) stack[height++] = child;
      } else if (cell._iFaces.length > 0) {
        leaves.push(cell);
      }
    }
    for (const leaf of leaves) leaf.constructLeaf(geometry);
  }

  constructLeaf(geometry: Geometry): void {
    // The tables come from `geometry._octree`, so that must be the tree this cell belongs to, with
    // its arrays already allocated.
    const { _faceLeaf: leaves, _facePosInLeaf: places } = geometry._octree;
    const boxes = geometry._faceData._faceBoxes;
    for (let place = 0; place < this._iFaces.length; place++) {
      const face = this._iFaces[place];
      leaves[face] = this;
      places[face] = place;
      this.expandsAabbLoose(boxes, face * 6);
    }
  }

  constructChildren(geometry: Geometry): void {
    const [minX, minY, minZ, maxX, maxY, maxZ] = this._aabbSplit;
    const [x, y, z] = [(minX + maxX) / 2, (minY + maxY) / 2, (minZ + maxZ) / 2];
    const cells = Array.from({ length: 8 }, () => new OctreeCell(this));
    cells[0].setAabbSplit(minX, minY, minZ, x, y, z);
    cells[1].setAabbSplit(x, minY, minZ, maxX, y, z);
    cells[2].setAabbSplit(x, minY, z, maxX, y, maxZ);
    cells[3].setAabbSplit(minX, minY, z, x, y, maxZ);
    cells[4].setAabbSplit(minX, y, minZ, x, maxY, z);
    cells[5].setAabbSplit(x, y, minZ, maxX, maxY, z);
    cells[6].setAabbSplit(x, y, z, maxX, maxY, maxZ);
    cells[7].setAabbSplit(minX, y, z, x, maxY, maxZ);
    const centers = geometry._faceData._faceCenters;
    for (const face of this._iFaces) {
      // A centre on a dividing plane goes to the lower side. In a cell from 0 to 10 on all axes,
      // the centre (7, 8, 9) is right and near, which gives 2, and above the middle, which makes
      // it 6: the cell from 5 to 10 on all axes.
      const right = centers[face * 3] > x;
      const near = centers[face * 3 + 2] > z;
      const lower = near ? (right ? 2 : 3) : right ? 1 : 0;
      cells[centers[face * 3 + 1] > y ? lower + 4 : lower]._iFaces.push(face);
    }
    this._iFaces = [];
    this._children = cells;
  }

  setAabbSplit(minX: number, minY: number, minZ: number, maxX: number, maxY: number, maxZ: number): void {
    this._aabbSplit.set([minX, minY, minZ, maxX, maxY, maxZ]);
  }

  collectIntersectRay(origin: Vector3, direction: Vector3, out: Collector): void {
    // A zero component gives an infinite factor. If the origin then lies exactly on a plane of the
    // box, the product is NaN, both comparisons below fail and the cell is kept: one candidate too
    // many rather than one too few.
    const [x, y, z] = [1 / direction.x, 1 / direction.y, 1 / direction.z];
    this.#visit((cell) => {
      const box = cell._aabbLoose;
      const [x1, x2] = [(box[0] - origin.x) * x, (box[3] - origin.x) * x];
      const [y1, y2] = [(box[1] - origin.y) * y, (box[4] - origin.y) * y];
      const [z1, z2] = [(box[2] - origin.z) * z, (box[5] - origin.z) * z];
      // The ray is inside the box from its last entry to its first exit. Entries at 2, 1 and 0
      // with exits at 4, 6 and 3 leave the stretch from 2 to 3; with an exit at 1.5 instead of 3
      // the ray misses.
      const near = Math.max(Math.min(x1, x2), Math.min(y1, y2), Math.min(z1, z2));
      const far = Math.min(Math.max(x1, x2), Math.max(y1, y2), Math.max(z1, z2));
      if (far < 0 || far < near) return false;
      collect(out, cell._iFaces);
      return true;
    });
  }

  collectIntersectSphere(center: Vector3, squaredRadius: number, leaves: OctreeCell[], out: Collector): void {
    this.#visit((cell) => {
      const box = cell._aabbLoose;
      // The distance to the box along one axis, zero between its bounds: for a box from 0 to 4, a
      // centre at 7 gives max(-7, 0, 3) = 3. If the other axes give zero, a squared radius of 9
      // still reaches the cell and 8 does not.
      const dx = Math.max(box[0] - center.x, 0, center.x - box[3]);
      const dy = Math.max(box[1] - center.y, 0, center.y - box[4]);
      const dz = Math.max(box[2] - center.z, 0, center.z - box[5]);
      if (squaredRadius < dx * dx + dy * dy + dz * dz) return false;
      if (cell._children.length === 0) leaves.push(cell);
      collect(out, cell._iFaces);
      return true;
    });
  }

  /** The leaf that took the face, nothing when its centre lies outside this cell. */
  addFace(face: number, boxes: ArrayLike<number>, centers: ArrayLike<number>): OctreeCell | undefined {
    let taken: OctreeCell | undefined;
    this.#visit((cell) => {
      if (taken || !includesPoint(cell._aabbSplit, centers, face * 3)) return false;
      cell.growLoose(boxes, face * 6);
      if (cell._children.length > 0) return true;
      cell._iFaces.push(face);
      taken = cell;
      return false;
    });
    return taken;
  }

  /** Folds parents whose eight children have all run empty. */
  checkEmptiness(): void {
    // A folded parent is an empty leaf itself, so its own parent may fold next. The loop also ends
    // where the call for a sibling has folded the parent already.
    for (let parent = this._parent; parent && parent._children.length > 0; parent = parent._parent) {
      if (parent._children.some((child) => child._children.length > 0 || child._iFaces.length > 0)) return;
      parent._children = [];
    }
  }

  expandsAabbLoose(boxes: ArrayLike<number>, at = 0): void {
    let cell: OctreeCell | null = this;
    // Stops at the first cell that encloses the box already, which relies on the cells above
    // enclosing it too.
    while (cell?.growLoose(boxes, at)) cell = cell._parent;
  }

  /** False when the box lay inside already. */
  growLoose(boxes: ArrayLike<number>, at: number): boolean {
    const loose = this._aabbLoose;
    let grew = false;
    for (let axis = 0; axis < 3; axis++) {
      if (boxes[at + axis] < loose[axis]) {
        loose[axis] = boxes[at + axis];
        grew = true;
      }
      if (boxes[at + 3 + axis] > loose[3 + axis]) {
        loose[3 + axis] = boxes[at + 3 + axis];
        grew = true;
      }
    }
    return grew;
  }

  /**
   * Goes on to the children only where `enter` answers true. The stack is shared, so `enter` must
   * not start another visit or a build. Each level takes one cell off and puts eight on, so eight
   * levels need at most 1 + 8 * 7 = 57 places.
   */
  #visit(enter: (cell: OctreeCell) => boolean): void {
    const stack = OctreeCell.STACK;
    let height = 1;
    stack[0] = this;
    while (height > 0) {
      const cell = stack[--height];
      if (!enter(cell)) continue;
      for (let child = 0; child < cell._children.length; child++) stack[height++] = cell._children[child];
    }
  }
}

/** Finds the faces near a ray or in a sphere, and follows a brush stroke without being built anew. */
export class Octree {
  _root: OctreeCell | null = null;
  /**
   * The place of a face in the `_iFaces` of its leaf, so that `#takeOut` needs no search.
   */
  _facePosInLeaf: Uint32Array = new Uint32Array(0);
  _faceLeaf: (OctreeCell | null)[] = [];
  /** Leaves that brushes have touched since the last check. */
  _leavesUpdate: OctreeCell[] = [];
  _collectedFaces: Uint32Array = new Uint32Array(0);
  readonly _geometry: Geometry;

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  /**
   * Forgets where all faces lie. It has to run before a build once the face amount has grown,
   * because writes past the end of `_facePosInLeaf` are lost silently.
   */
  allocateArrays(): void {
    const count = this._geometry.getFaceAmount();
    this._facePosInLeaf = new Uint32Array(count);
    this._faceLeaf = new Array(count).fill(null);
  }

  computeAabb(): Box {
    if (this._geometry.getVertexAmount() === 0) return new Float64Array(6);
    const box = emptyBox();
    const vertices = this._geometry.getVertices();
    for (let at = 0; at < this._geometry.getVertexAmount() * 3; at += 3) {
      for (let axis = 0; axis < 3; axis++) {
        box[axis] = Math.min(box[axis], vertices[at + axis]);
        box[axis + 3] = Math.max(box[axis + 3], vertices[at + axis]);
      }
    }
    return box;
  }

  computeOctree(margin = 0): void {
    const box = this.computeAabb();
    const extents = [box[3] - box[0], box[4] - box[1], box[5] - box[2]];
    const flatMargin = FLAT_MARGIN * Math.hypot(...extents);
    for (let axis = 0; axis < 3; axis++) {
      // For extents 3, 4 and 0 the diagonal is 5, so a margin of 0.3 adds 0.9, 1.2 and, on the
      // flat axis, 1 to either side. Without that last one `includesPoint` could accept no centre,
      // as minimum and maximum would be equal.
      const added = extents[axis] * margin || (extents[axis] === 0 ? flatMargin : 0);
      box[axis] -= added;
      box[axis + 3] += added;
    }
    // These leaves belong to the tree that is being replaced.
    this._leavesUpdate.length = 0;
    this._root = new OctreeCell();
    this._root._aabbSplit.set(box);
    this._root.build(
      this._geometry,
      Array.from({ length: this._geometry.getFaceAmount() }, (_, face) => face),
    );
  }

  updateOctree(faceIds?: Ids | null): void {
    if (faceIds) this.updateOctreeAdd(this.updateOctreeRemove(faceIds));
    else this.computeOctree(LOOSE_MARGIN);
  }

  /** Takes out the faces whose centres have left their leaves, and answers them. */
  updateOctreeRemove(faceIds: Ids): Uint32Array {
    const { _faceBoxes: boxes, _faceCenters: centers } = this._geometry._faceData;
    const out = this.#startCollecting(faceIds.length);
    for (let index = 0; index < faceIds.length; index++) {
      const face = faceIds[index];
      const leaf = this._faceLeaf[face];
      if (leaf && includesPoint(leaf._aabbSplit, centers, face * 3)) {
        leaf.expandsAabbLoose(boxes, face * 6);
        continue;
      }
      if (leaf) this.#takeOut(face, leaf);
      // `_faceLeaf` still names the old leaf, which `#returnToLeaf` needs if no cell accepts the
      // face.
      out.faces[out.amount++] = face;
    }
    return out.faces.slice(0, out.amount);
  }

  updateOctreeAdd(faceIds: Ids): void {
    const root = this._root;
    if (!root) return;
    // A copy, because `addFace` grows the loose box of the root during the loop, and the faces are
    // to be measured against its extent from before.
    const bound = root._aabbLoose.slice();
    const { _faceBoxes: boxes, _faceCenters: centers } = this._geometry._faceData;
    for (let index = 0; index < faceIds.length; index++) {
      const face = faceIds[index];
      if (this.#isOutside(bound, boxes, face * 6)) {
        // The rebuild places all faces of the geometry, also those taken out and not yet reached
        // here, so nothing is left to add.
        this.computeOctree(LOOSE_MARGIN);
        return;
      }
      const leaf = root.addFace(face, boxes, centers) ?? this.#returnToLeaf(face);
      if (!leaf) continue;
      this._faceLeaf[face] = leaf;
      this._facePosInLeaf[face] = leaf._iFaces.length - 1;
    }
  }

  /** A face that was split off another one joins its leaf, until the next update places it. */
  addBeside(face: number, other: number): void {
    const leaf = this._faceLeaf[other];
    this._faceLeaf[face] = leaf;
    if (leaf) this._facePosInLeaf[face] = leaf._iFaces.push(face) - 1;
  }

  removeFace(face: number): void {
    const leaf = this._faceLeaf[face];
    if (leaf) this.#takeOut(face, leaf);
    this._faceLeaf[face] = null;
  }

  /** Splits the touched leaves that hold too many faces and folds the empty ones, at the end of a stroke. */
  checkLeavesUpdate(): void {
    SculptUtils.tidy(this._leavesUpdate);
    for (const leaf of this._leavesUpdate) {
      if (!leaf) break;
      const { length } = leaf._iFaces;
      if (length === 0) leaf.checkEmptiness();
      else if (length > OctreeCell.MAX_FACES && leaf._depth < OctreeCell.MAX_DEPTH) {
        leaf.build(this._geometry, leaf._iFaces);
      }
    }
    this._leavesUpdate.length = 0;
  }

  /** The faces in the cells that the ray from `origin` towards `point` crosses; candidates, not hits. */
  intersectRay(origin: Vector3, point: Vector3, capacity = this._geometry.getFaceAmount()): Uint32Array {
    const out = this.#startCollecting(capacity);
    this._root?.collectIntersectRay(origin, point.clone().sub(origin).normalize(), out);
    return out.faces.slice(0, out.amount);
  }

  /** The faces in the cells that come within the radius; the cells are added to `leaves`. */
  intersectSphere(
    center: Vector3,
    squaredRadius: number,
    leaves: OctreeCell[],
    capacity = this._geometry.getFaceAmount(),
  ): Uint32Array {
    const out = this.#startCollecting(capacity);
    this._root?.collectIntersectSphere(center, squaredRadius, leaves, out);
    return out.faces.slice(0, out.amount);
  }

  /**
   * Hands out the root's own array, not a copy; writing to it would change which centres the tree
   * accepts. It includes the margins of the last build.
   */
  getLocalBound(): Box {
    return this._root?._aabbSplit ?? new Float64Array(6);
  }

  /**
   * A face id takes four bytes. A typed array ignores writes past its end, so too small a capacity
   * shortens the answer instead of failing. The memory is used again by the next call, which is
   * why callers slice their result.
   */
  #startCollecting(capacity: number): Collector {
    this._collectedFaces = new Uint32Array(SculptUtils.getMemory(capacity * 4), 0, capacity);
    return { faces: this._collectedFaces, amount: 0 };
  }

  /**
   * The last face fills the gap: taking 4 out of [4, 9, 7] leaves [7, 9], and the place of 7
   * becomes 0. The order within a leaf therefore carries no meaning.
   */
  #takeOut(face: number, leaf: OctreeCell): void {
    const last = leaf._iFaces.pop();
    if (last === undefined || last === face) return;
    leaf._iFaces[this._facePosInLeaf[face]] = last;
    this._facePosInLeaf[last] = this._facePosInLeaf[face];
  }

  #returnToLeaf(face: number): OctreeCell | null {
    const leaf = this._faceLeaf[face];
    leaf?._iFaces.push(face);
    return leaf;
  }

  #isOutside(bound: Box, boxes: ArrayLike<number>, at: number): boolean {
    for (let axis = 0; axis < 3; axis++) {
      if (boxes[at + axis] > bound[axis + 3] || boxes[at + 3 + axis] < bound[axis]) return true;
    }
    return false;
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    Octree: typeof Octree;
    OctreeCell: typeof OctreeCell;
  }
}

THREEkv.Octree = Octree;
THREEkv.OctreeCell = OctreeCell;
