import { extendArray } from '../../kernel/base/arrays';
import { PairTable } from '../../kernel/base/pairTable';

export interface RemeshInput {
  vertices: Float64Array;
  /** Three vertices for each triangle. */
  faces: Int32Array;
  /** Per triangle: 1 when it may get a new shape. */
  selected: Int32Array;
  /** Per triangle: its material slot. */
  material: Int32Array;
}

const NONE = -1;

/** What a vertex may do: go anywhere on the surface, slide along a line that stays, or nothing. */
export const FREE = 0;
export const ON_LINE = 1;
export const FIXED = 2;

/** An edge that keeps its line, and one that isn't even split. */
export const LINE = 1;
export const FROZEN = 2;

export const next = (side: number): number => (side % 3 === 2 ? side - 2 : side + 1);
export const previous = (side: number): number => (side % 3 === 0 ? side + 2 : side - 1);
export const triangleOf = (side: number): number => Math.floor(side / 3);

/** Triangles that can be split, turned and taken out one by one. A side goes by its place in the list of corners. */
export class HalfEdges {
  positions: Float64Array;
  vertexAmount: number;
  /** Per vertex FREE, ON_LINE or FIXED. */
  kinds: Uint8Array;
  /** Per vertex a side that begins there; -1 for one that is gone. */
  outs: Int32Array;
  /** Per side the vertex where it begins; -1 for one that is gone. */
  starts: Int32Array;
  twins: Int32Array;
  /** Per side 0, LINE or FROZEN. */
  lines: Uint8Array;
  sideAmount: number;
  selected: Uint8Array;
  slots: Int32Array;
  /** Of the given vertices: one that several parts of the surface touch is there once for each. */
  readonly #sources: Int32Array;
  ring = new Int32Array(64);
  /** The place in the last ring behind which there is an open border; -1 when the ring is closed. */
  rimAt = NONE;

  constructor({ vertices, faces, selected, material }: RemeshInput) {
    this.starts = faces.slice();
    this.sideAmount = faces.length;
    this.selected = Uint8Array.from(selected);
    this.slots = material.slice();
    this.lines = new Uint8Array(faces.length);
    this.twins = new Int32Array(faces.length).fill(NONE);
    this.#joinSides();
    const { outs, sources } = this.#partFans(vertices.length / 3);
    this.outs = outs;
    this.#sources = sources;
    this.vertexAmount = sources.length;
    this.kinds = new Uint8Array(sources.length);
    this.positions = new Float64Array(sources.length * 3);
    for (let vertex = 0; vertex < sources.length; vertex++) {
      for (let axis = 0; axis < 3; axis++) this.positions[vertex * 3 + axis] = vertices[sources[vertex] * 3 + axis];
      if (sources[vertex] !== vertex) this.kinds[vertex] = this.kinds[sources[vertex]] = FIXED;
    }
  }

  end = (side: number): number => this.starts[next(side)];

  /** Writes the sides that begin at the vertex into `ring`; answers how many. */
  listRing(vertex: number): number {
    const first = this.outs[vertex];
    let amount = 0;
    let side = first;
    do {
      if (amount + 1 >= this.ring.length) this.ring = extendArray(this.ring, amount + 1);
      this.ring[amount++] = side;
      side = this.twins[previous(side)];
    } while (side >= 0 && side !== first);
    this.rimAt = side === first ? NONE : amount - 1;
    if (side === first) return amount;
    for (side = this.twins[first]; side >= 0; side = this.twins[next(side)]) {
      if (amount + 1 >= this.ring.length) this.ring = extendArray(this.ring, amount + 1);
      this.ring[amount++] = next(side);
    }
    return amount;
  }

  /** Puts a vertex into the middle of the side's edge. */
  split(side: number): number {
    const middle = this.#addVertex(side);
    const [after, opposite] = [next(side), this.starts[previous(side)]];
    const [b, twin, line] = [this.starts[after], this.twins[side], this.lines[side]];
    const one = this.#addTriangle(middle, b, opposite, triangleOf(side));
    this.#link(one + 1, this.twins[after], this.lines[after]);
    this.starts[after] = middle;
    this.#link(after, one + 2, 0);
    this.outs[middle] = one;
    this.outs[b] = one + 1;
    this.outs[this.starts[side]] = side;
    this.#link(one, NONE, line);
    this.#link(side, NONE, line);
    if (twin < 0) return middle;
    const [beyond, far] = [next(twin), this.starts[previous(twin)]];
    const other = this.#addTriangle(middle, this.starts[side], far, triangleOf(twin));
    this.#link(other + 1, this.twins[beyond], this.lines[beyond]);
    this.starts[beyond] = middle;
    this.#link(beyond, other + 2, 0);
    this.#link(side, other, line);
    this.#link(one, twin, line);
    return middle;
  }

  /** Moves the side's first vertex into its second; the triangles beside the edge go. */
  collapse(side: number): void {
    const [gone, kept] = [this.starts[side], this.end(side)];
    const twin = this.twins[side];
    const amount = this.listRing(gone);
    for (let at = 0; at < amount; at++) this.starts[this.ring[at]] = kept;
    this.outs[gone] = NONE;
    this.#closeTriangle(next(side), previous(side), kept);
    if (twin >= 0) this.#closeTriangle(previous(twin), next(twin), kept);
  }

  /** Turns the edge between two triangles so that it joins their other corners. */
  flip(side: number): void {
    const twin = this.twins[side];
    const [after, before, beyond, behind] = [next(side), previous(side), next(twin), previous(twin)];
    const [opposite, far] = [this.starts[before], this.starts[behind]];
    const [afterTwin, afterLine] = [this.twins[after], this.lines[after]];
    const [beyondTwin, beyondLine] = [this.twins[beyond], this.lines[beyond]];
    this.starts[after] = far;
    this.starts[beyond] = opposite;
    this.#link(side, beyondTwin, beyondLine);
    this.#link(twin, afterTwin, afterLine);
    this.#link(after, beyond, 0);
    this.outs[this.starts[side]] = side;
    this.outs[this.starts[twin]] = twin;
    this.outs[opposite] = before;
    this.outs[far] = behind;
  }

  /** The triangles that are left, with the vertices that they use. */
  finish(): { vertices: Float64Array; faces: Int32Array; material: Int32Array } {
    const oldToNew = new Int32Array(this.vertexAmount).fill(NONE);
    const sourceToNew = new Int32Array(this.#sources.length).fill(NONE);
    const vertices = new Float64Array(this.vertexAmount * 3);
    const faces = new Int32Array(this.sideAmount);
    const material = new Int32Array(this.sideAmount / 3);
    let [used, size] = [0, 0];
    for (let side = 0; side < this.sideAmount; side++) {
      const vertex = this.starts[side];
      if (vertex < 0) continue;
      if (oldToNew[vertex] < 0) {
        // Parts that touched in a vertex that never moved touch there again.
        const source = vertex < this.#sources.length && this.kinds[vertex] === FIXED ? this.#sources[vertex] : NONE;
        if (source >= 0 && sourceToNew[source] >= 0) oldToNew[vertex] = sourceToNew[source];
        else {
          vertices.set(this.positions.subarray(vertex * 3, vertex * 3 + 3), used * 3);
          oldToNew[vertex] = used++;
          if (source >= 0) sourceToNew[source] = oldToNew[vertex];
        }
      }
      if (size % 3 === 0) material[size / 3] = this.slots[triangleOf(side)];
      faces[size++] = oldToNew[vertex];
    }
    return {
      vertices: vertices.slice(0, used * 3),
      faces: faces.slice(0, size),
      material: material.slice(0, size / 3),
    };
  }

  /** An edge with more than two triangles, or with two that look to opposite sides, joins none and stays still. */
  #joinSides(): void {
    const edges = new PairTable(this.sideAmount / 2);
    const firsts = new Int32Array(this.sideAmount).fill(NONE);
    const isBroken = new Uint8Array(this.sideAmount);
    const edgeOf = new Int32Array(this.sideAmount);
    for (let side = 0; side < this.sideAmount; side++) {
      const edge = edges.add(this.starts[side], this.end(side));
      edgeOf[side] = edge;
      const first = firsts[edge];
      if (first < 0) firsts[edge] = side;
      else if (this.twins[first] >= 0 || this.starts[first] === this.starts[side]) isBroken[edge] = 1;
      else this.#link(first, side, 0);
    }
    for (let side = 0; side < this.sideAmount; side++) {
      if (!isBroken[edgeOf[side]]) continue;
      this.twins[side] = NONE;
      this.lines[side] = FROZEN;
    }
  }

  /** Gives every fan of triangles round a vertex a vertex of its own. */
  #partFans(amount: number): { outs: Int32Array; sources: Int32Array } {
    let outs = new Int32Array(amount).fill(NONE);
    let sources = Int32Array.from({ length: amount }, (_, vertex) => vertex);
    const isSeen = new Uint8Array(this.sideAmount);
    for (let side = 0; side < this.sideAmount; side++) {
      if (isSeen[side]) continue;
      let vertex = this.starts[side];
      if (outs[vertex] >= 0) {
        outs = extendArray(outs, [side]);
        sources = extendArray(sources, [vertex]);
        vertex = outs.length - 1;
      }
      outs[vertex] = side;
      this.outs = outs;
      const count = this.listRing(vertex);
      for (let at = 0; at < count; at++) {
        isSeen[this.ring[at]] = 1;
        this.starts[this.ring[at]] = vertex;
      }
    }
    return { outs, sources };
  }

  #link(side: number, twin: number, line: number): void {
    this.twins[side] = twin;
    this.lines[side] = line;
    if (twin < 0) return;
    this.twins[twin] = side;
    this.lines[twin] = line;
  }

  #addVertex(side: number): number {
    const vertex = this.vertexAmount++;
    if (vertex === this.outs.length) {
      this.outs = extendArray(this.outs, vertex);
      this.kinds = extendArray(this.kinds, this.outs.length - this.kinds.length);
      this.positions = extendArray(this.positions, this.outs.length * 3 - this.positions.length);
    }
    const [a, b] = [this.starts[side] * 3, this.end(side) * 3];
    for (let axis = 0; axis < 3; axis++) {
      this.positions[vertex * 3 + axis] = (this.positions[a + axis] + this.positions[b + axis]) / 2;
    }
    return vertex;
  }

  /** Answers its first side. */
  #addTriangle(a: number, b: number, c: number, like: number): number {
    const side = this.sideAmount;
    if (side === this.starts.length) {
      const added = Math.max(side, 3);
      this.starts = extendArray(this.starts, added);
      this.twins = extendArray(this.twins, added);
      this.lines = extendArray(this.lines, added);
      this.selected = extendArray(this.selected, added / 3);
      this.slots = extendArray(this.slots, added / 3);
    }
    this.sideAmount += 3;
    this.starts[side] = a;
    this.starts[side + 1] = b;
    this.starts[side + 2] = c;
    this.selected[side / 3] = this.selected[like];
    this.slots[side / 3] = this.slots[like];
    return side;
  }

  /** Joins what was beyond the two sides of a triangle that has lost its third one. */
  #closeTriangle(side: number, other: number, kept: number): void {
    const [one, two] = [this.twins[side], this.twins[other]];
    const line = Math.max(this.lines[side], this.lines[other]);
    // Both sides have the corner opposite the collapsed edge in common.
    const opposite = this.starts[side] === kept ? this.starts[other] : this.starts[side];
    if (one >= 0) this.#link(one, two, line);
    else if (two >= 0) this.#link(two, NONE, line);
    for (const rim of [one, two]) {
      if (rim < 0) continue;
      const isFromKept = this.starts[rim] === kept;
      this.outs[kept] = isFromKept ? rim : next(rim);
      this.outs[opposite] = isFromKept ? next(rim) : rim;
    }
    const first = triangleOf(side) * 3;
    this.starts.fill(NONE, first, first + 3);
  }
}
