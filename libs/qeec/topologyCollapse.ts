/*
 * Thins a triangle mesh by collapsing its cheapest edge again and again until the wanted number of
 * triangles is reached or no edge may go. Vertices collect error quadrics from their faces and
 * open borders, and a heap orders the edges by cost. A popped edge is checked first, then `b` is
 * merged into `a` and the edges of `a` are queued anew. Outdated heap entries stay until they come
 * up, where a version stamp gives them away. `#place` is scratch space, so `#choosePlace` must run
 * for an edge just before the checks and the collapse that read it.
 */
import { PairHeap } from '../../kernel/base/pairHeap';

interface CollapseOptions {
  normalCheck: boolean;
  normalThrRad: number;
  /**
   * When false, the merged vertex lands on one of the two ends instead of a computed place between
   * or beside them.
   */
  optimalPlacement: boolean;
  preserveBoundary: boolean;
  boundaryQuadricWeight: number;
  qualityQuadricWeight: number;
  /** How far the surface may move. */
  largestMove: number;
}

/**
 * Ends a chain, and in `#first` marks a vertex without triangles; the chain arrays are signed so
 * that they can hold it.
 */
const NONE = -1;
/** Numbers of a quadric: the upper half of a symmetric 4 × 4 matrix. */
const QUADRIC = 10;
const COLLAPSES_PER_REPORT = 10_000;
/** Of the squares of two edges: on flat ground, where nothing else decides, short edges go first. */
const SHORTNESS = 1e-3;

/** Triangles whose vertices know their corners, so that edges can be collapsed one by one. */
class CollapsingMesh {
  left: number;
  readonly positions: Float64Array;
  readonly #triangles: Uint32Array;
  readonly #isGone: Uint8Array;
  /** The corners at each vertex as a chain. */
  readonly #first: Int32Array;
  readonly #last: Int32Array;
  readonly #next: Int32Array;
  readonly #quadrics: Float64Array;
  /** Of all planes in the quadric of each vertex. */
  readonly #weights: Float64Array;
  readonly #isBorder: Uint8Array;
  /**
   * Raised by each collapse into a vertex. Versions only grow, so an unchanged sum of two means
   * that neither end has changed since the edge was queued.
   */
  readonly #versions: Uint32Array;
  readonly #heap = new PairHeap();
  /**
   * A vertex is marked while its entry equals the mark in use; raising `#mark` unmarks all
   * vertices without clearing the array.
   */
  readonly #marks: Uint32Array;
  readonly #options: CollapseOptions;
  readonly #place = new Float64Array(3);
  #mark = 0;

  constructor(positions: Float32Array, index: Uint32Array, options: CollapseOptions) {
    const vertices = positions.length / 3;
    this.#options = options;
    this.positions = Float64Array.from(positions);
    this.#triangles = index.slice();
    this.left = index.length / 3;
    this.#isGone = new Uint8Array(this.left);
    this.#first = new Int32Array(vertices).fill(NONE);
    this.#last = new Int32Array(vertices).fill(NONE);
    this.#next = new Int32Array(index.length).fill(NONE);
    this.#quadrics = new Float64Array(vertices * QUADRIC);
    this.#weights = new Float64Array(vertices);
    this.#isBorder = new Uint8Array(vertices);
    this.#versions = new Uint32Array(vertices);
    this.#marks = new Uint32Array(vertices);
    // The order matters: `#findBorders` counts triangles along the chains, and `#pushEdges` needs
    // finished quadrics and borders for its costs.
    for (let corner = 0; corner < index.length; corner++) this.#append(index[corner], corner);
    for (let triangle = 0; triangle < this.left; triangle++) this.#addFaceQuadric(triangle);
    this.#findBorders();
    for (let vertex = 0; vertex < vertices; vertex++) this.#pushEdges(vertex, true);
  }

  /** False when no edge may be collapsed any more. */
  collapseCheapest(): boolean {
    // Fetched once but read after each `pop`, so the heap has to put every popped entry into this
    // same array.
    const { top } = this.#heap;
    while (this.#heap.pop()) {
      const [a, b, stamp] = top;
      // Skips edges with an end that was merged away, and entries with an old cost; the collapse
      // that outdated them has queued the surviving edges again.
      if (this.#first[a] === NONE || this.#first[b] === NONE || stamp !== this.#versions[a] + this.#versions[b])
        continue;
      // Needed again although the cost is known, because other edges have overwritten `#place`
      // since this one was queued.
      this.#choosePlace(a, b);
      // A refused edge has left the heap and gets another chance only when a collapse into one of
      // its ends queues it again.
      if (!this.#mayCollapse(a, b)) continue;
      this.#collapse(a, b);
      return true;
    }
    return false;
  }

  /**
   * Merged vertices stay in the positions without being used, so the numbers in the index remain
   * valid as they are.
   */
  finish(): { positions: Float32Array; index: Uint32Array } {
    const index = new Uint32Array(this.left * 3);
    let size = 0;
    for (let triangle = 0; triangle < this.#isGone.length; triangle++) {
      if (this.#isGone[triangle]) continue;
      for (let corner = triangle * 3; corner < triangle * 3 + 3; corner++) index[size++] = this.#triangles[corner];
    }
    return { positions: Float32Array.from(this.positions), index };
  }

  #append(vertex: number, corner: number): void {
    if (this.#first[vertex] === NONE) this.#first[vertex] = corner;
    else this.#next[this.#last[vertex]] = corner;
    this.#last[vertex] = corner;
  }

  /** The other two vertices of a corner's triangle. */
  #following = (corner: number): number => this.#triangles[corner % 3 === 2 ? corner - 2 : corner + 1];
  /**
   * Corners 3, 4 and 5 form triangle 1: before corner 3 comes 3 + 2 = 5, and before corner 5 comes
   * 4.
   */
  #preceding = (corner: number): number => this.#triangles[corner % 3 === 0 ? corner + 2 : corner - 1];

  #addPlane(vertex: number, x: number, y: number, z: number, w: number, weight: number): void {
    const plane = [x, y, z, w];
    this.#weights[vertex] += weight;
    let at = vertex * QUADRIC;
    for (let row = 0; row < 4; row++) {
      // Stores xx, xy, xz, xw, yy, yz, yw, zz, zw, ww in this order; `#errorAt` and `#solve` pick
      // them by number.
      for (let column = row; column < 4; column++) this.#quadrics[at++] += weight * plane[row] * plane[column];
    }
  }

  /** Writes the normal, as long as twice the area, of three places. */
  #normalOf(a: ArrayLike<number>, ai: number, b: ArrayLike<number>, bi: number, c: ArrayLike<number>, ci: number) {
    const [ux, uy, uz] = [b[bi] - a[ai], b[bi + 1] - a[ai + 1], b[bi + 2] - a[ai + 2]];
    const [vx, vy, vz] = [c[ci] - a[ai], c[ci + 1] - a[ai + 1], c[ci + 2] - a[ai + 2]];
    return [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx];
  }

  #addFaceQuadric(triangle: number): void {
    const p = this.positions;
    const corners = [0, 1, 2].map((corner) => this.#triangles[triangle * 3 + corner]);
    const [x, y, z] = this.#normalOf(p, corners[0] * 3, p, corners[1] * 3, p, corners[2] * 3);
    const length = Math.hypot(x, y, z);
    // A face without area has no plane, and dividing by zero would spoil the quadrics with NaN.
    if (length === 0) return;
    const at = corners[0] * 3;
    const w = -(x * p[at] + y * p[at + 1] + z * p[at + 2]) / length;
    // The unit normal makes the quadric measure squared distances; half the length of the cross
    // product is the triangle's area, so large faces count for more.
    for (const vertex of corners) this.#addPlane(vertex, x / length, y / length, z / length, w, length / 2);
  }

  /** Open borders get planes that stand on their faces, or they would fray. */
  #findBorders(): void {
    const p = this.positions;
    for (let corner = 0; corner < this.#triangles.length; corner++) {
      const [a, b] = [this.#triangles[corner], this.#following(corner)];
      if (this.#countShared(a, b) !== 1) continue;
      this.#isBorder[a] = this.#isBorder[b] = 1;
      const [nx, ny, nz] = this.#normalOf(p, a * 3, p, b * 3, p, this.#preceding(corner) * 3);
      const [ux, uy, uz] = [p[b * 3] - p[a * 3], p[b * 3 + 1] - p[a * 3 + 1], p[b * 3 + 2] - p[a * 3 + 2]];
      // Edge cross face normal gives a plane that contains the edge and is upright on the face:
      // sliding along the border costs nothing, leaving it sideways does.
      const [x, y, z] = [uy * nz - uz * ny, uz * nx - ux * nz, ux * ny - uy * nx];
      const length = Math.hypot(x, y, z);
      if (length === 0) continue;
      const w = -(x * p[a * 3] + y * p[a * 3 + 1] + z * p[a * 3 + 2]) / length;
      const weight = this.#options.boundaryQuadricWeight * (ux * ux + uy * uy + uz * uz);
      for (const vertex of [a, b]) this.#addPlane(vertex, x / length, y / length, z / length, w, weight);
    }
  }

  /** How many triangles have both vertices. */
  #countShared(a: number, b: number): number {
    let amount = 0;
    for (let corner = this.#first[a]; corner !== NONE; corner = this.#next[corner]) {
      if (this.#following(corner) === b || this.#preceding(corner) === b) amount++;
    }
    return amount;
  }

  /**
   * `onlyHigher` lets the constructor queue each edge once, from its lower end. After a collapse
   * all edges of the vertex need a new entry.
   */
  #pushEdges(vertex: number, onlyHigher: boolean): void {
    const mark = ++this.#mark;
    for (let corner = this.#first[vertex]; corner !== NONE; corner = this.#next[corner]) {
      for (const other of [this.#following(corner), this.#preceding(corner)]) {
        // Inside a surface a neighbour turns up in two triangles; the mark stops the second entry.
        if (this.#marks[other] === mark || (onlyHigher && other < vertex)) continue;
        this.#marks[other] = mark;
        const cost = this.#choosePlace(vertex, other);
        this.#heap.push(cost, vertex, other, this.#versions[vertex] + this.#versions[other]);
      }
    }
  }

  /** How far a place lies from the planes of both vertices. */
  #errorAt(a: number, b: number, x: number, y: number, z: number): number {
    const q = this.#quadrics;
    const [i, j] = [a * QUADRIC, b * QUADRIC];
    // Entries off the diagonal are stored once and therefore count twice below. For a single plane
    // z = 0 of weight 1 only entry 7 is set, and a place at z = 3 costs 9.
    const of = (at: number) => q[i + at] + q[j + at];
    return (
      x * (of(0) * x + 2 * (of(1) * y + of(2) * z + of(3))) +
      y * (of(4) * y + 2 * (of(5) * z + of(6))) +
      z * (of(7) * z + 2 * of(8)) +
      of(9)
    );
  }

  /** Writes where the vertices would meet; answers what that costs. */
  #choosePlace(a: number, b: number): number {
    const p = this.positions;
    const { preserveBoundary, optimalPlacement, qualityQuadricWeight } = this.#options;
    const squared =
      (p[a * 3] - p[b * 3]) ** 2 + (p[a * 3 + 1] - p[b * 3 + 1]) ** 2 + (p[a * 3 + 2] - p[b * 3 + 2]) ** 2;
    // The fourth power of a length has the same unit as area times squared distance, so the
    // balance with the quadric error does not depend on the mesh's scale.
    const extra = qualityQuadricWeight * SHORTNESS * squared * squared;
    // With just one end on a preserved border, the vertices meet at that end and the outline stays
    // put.
    const isHeld = preserveBoundary && this.#isBorder[a] !== this.#isBorder[b];
    if (!isHeld && optimalPlacement && this.#solve(a, b, squared)) {
      const [x, y, z] = this.#place;
      return Math.max(0, this.#errorAt(a, b, x, y, z)) + extra;
    }
    const [atA, atB] = [a, b].map((one) => this.#errorAt(a, b, p[one * 3], p[one * 3 + 1], p[one * 3 + 2]));
    const stay = isHeld ? (this.#isBorder[a] ? a : b) : atA <= atB ? a : b;
    this.#place.set(p.subarray(stay * 3, stay * 3 + 3));
    return Math.max(0, stay === a ? atA : atB) + extra;
  }

  /** The place with the least error, when there is one near the edge. */
  #solve(a: number, b: number, squared: number): boolean {
    const q = this.#quadrics;
    const [i, j, p] = [a * QUADRIC, b * QUADRIC, this.positions];
    const of = (at: number) => q[i + at] + q[j + at];
    const [xx, xy, xz, yy, yz, zz] = [of(0), of(1), of(2), of(4), of(5), of(7)];
    const [x, y, z] = [-of(3), -of(6), -of(8)];
    // Cofactors of the first row. The matrix is symmetric, so they also serve as the first column
    // when Cramer's rule solves for the place where the error is least.
    const [c0, c1, c2] = [yy * zz - yz * yz, xz * yz - xy * zz, xy * yz - xz * yy];
    const determinant = xx * c0 + xy * c1 + xz * c2;
    const scale = xx + yy + zz;
    // Flat or straight surroundings leave the best place undetermined. On a plane z = 0 only zz is
    // set, the determinant is 0, and `#choosePlace` falls back to an end.
    if (Math.abs(determinant) < 1e-6 * scale * scale * scale) return false;
    this.#place[0] = (x * c0 + y * c1 + z * c2) / determinant;
    this.#place[1] = (x * c1 + y * (xx * zz - xz * xz) + z * (xy * xz - xx * yz)) / determinant;
    this.#place[2] = (x * c2 + y * (xy * xz - xx * yz) + z * (xx * yy - xy * xy)) / determinant;
    let away = 0;
    for (let axis = 0; axis < 3; axis++) {
      away += (this.#place[axis] - (p[a * 3 + axis] + p[b * 3 + axis]) / 2) ** 2;
    }
    // At most two edge lengths from the middle. Quadrics that are all zero pass the test above,
    // but give NaN here, which compares as false.
    return away <= squared * 4;
  }

  /** The link condition, and no face that turns over. */
  #mayCollapse(a: number, b: number): boolean {
    const { preserveBoundary, normalCheck } = this.#options;
    const bothBorder = this.#isBorder[a] === 1 && this.#isBorder[b] === 1;
    const shared = this.#countShared(a, b);
    // Two border vertices joined by an inner edge must not meet, as that would pinch the surface;
    // more than two triangles at an edge are refused too.
    if (shared === 0 || shared > 2 || (bothBorder && (preserveBoundary || shared !== 1))) return false;
    const mark = ++this.#mark;
    for (let corner = this.#first[a]; corner !== NONE; corner = this.#next[corner]) {
      this.#marks[this.#following(corner)] = this.#marks[this.#preceding(corner)] = mark;
    }
    // A second mark, so that a common neighbour met in two triangles of `b` is counted once.
    const counted = ++this.#mark;
    let common = 0;
    for (let corner = this.#first[b]; corner !== NONE; corner = this.#next[corner]) {
      for (const other of [this.#following(corner), this.#preceding(corner)]) {
        if (this.#marks[other] !== mark) continue;
        this.#marks[other] = counted;
        common++;
      }
    }
    // Each common neighbour must belong to a shared triangle. Three common neighbours with two
    // shared triangles mean a ring of three edges that the collapse would squash.
    if (common !== shared || this.#movesTooFar(a, b) || !this.#keepsOpposite(a, b)) return false;
    return !normalCheck || (this.#keepsNormals(a, b) && this.#keepsNormals(b, a));
  }

  #movesTooFar(a: number, b: number): boolean {
    const [x, y, z] = this.#place;
    const { largestMove } = this.#options;
    // Dividing the error by the weights would give the mean squared distance from the planes. With
    // weights 2 and 3 and a move of 0.1, the limit is 5 × 0.01 = 0.05.
    return this.#errorAt(a, b, x, y, z) > (this.#weights[a] + this.#weights[b]) * largestMove * largestMove;
  }

  /** The vertices beside the edge lose a triangle each, and need enough of them to stay part of a surface. */
  #keepsOpposite(a: number, b: number): boolean {
    for (let corner = this.#first[a]; corner !== NONE; corner = this.#next[corner]) {
      const [after, before] = [this.#following(corner), this.#preceding(corner)];
      if (after !== b && before !== b) continue;
      const opposite = after === b ? before : after;
      let amount = 0;
      for (let at = this.#first[opposite]; at !== NONE; at = this.#next[at]) amount++;
      // An inner vertex needs four triangles to keep three, a border vertex two to keep one. This
      // is why a tetrahedron is left alone.
      if (amount <= (this.#isBorder[opposite] ? 1 : 3)) return false;
    }
    return true;
  }

  #keepsNormals(moved: number, gone: number): boolean {
    const p = this.positions;
    // Angles beyond a right angle are cut to it, and the floor of 1e-3 below refuses faces that
    // turn by 90° even then.
    const least = Math.cos(Math.min(this.#options.normalThrRad, Math.PI / 2));
    for (let corner = this.#first[moved]; corner !== NONE; corner = this.#next[corner]) {
      const [after, before] = [this.#following(corner), this.#preceding(corner)];
      // Faces with both ends vanish in the collapse, so their normals don't matter.
      if (after === gone || before === gone) continue;
      const [x, y, z] = this.#normalOf(p, moved * 3, p, after * 3, p, before * 3);
      const [u, v, w] = this.#normalOf(this.#place, 0, p, after * 3, p, before * 3);
      const lengths = Math.hypot(x, y, z) * Math.hypot(u, v, w);
      // Faces that had no area may only get better.
      if (lengths > 0 ? x * u + y * v + z * w <= Math.max(least, 1e-3) * lengths : x !== 0 || y !== 0 || z !== 0)
        return false;
    }
    return true;
  }

  #collapse(a: number, b: number): void {
    this.positions.set(this.#place, a * 3);
    // Planes of shared faces are counted twice from here on, but the weights add up alike, so the
    // mean in `#movesTooFar` stays consistent.
    for (let at = 0; at < QUADRIC; at++) this.#quadrics[a * QUADRIC + at] += this.#quadrics[b * QUADRIC + at];
    this.#weights[a] += this.#weights[b];
    this.#isBorder[a] |= this.#isBorder[b];
    const touched = new Set<number>([a]);
    for (let corner = this.#first[b]; corner !== NONE; corner = this.#next[corner]) {
      if (this.#following(corner) !== a && this.#preceding(corner) !== a) continue;
      this.#isGone[Math.floor(corner / 3)] = 1;
      this.left--;
      touched.add(this.#following(corner)).add(this.#preceding(corner));
    }
    for (let corner = this.#first[b]; corner !== NONE; corner = this.#next[corner]) this.#triangles[corner] = a;
    // Hangs the chain of `b` onto that of `a`, which is never empty here because the two share a
    // triangle. `#first[b]` may be cleared only afterwards.
    this.#next[this.#last[a]] = this.#first[b];
    this.#last[a] = this.#last[b];
    this.#first[b] = NONE;
    // Must follow the joining, since the chain of `a` now holds corners of vanished triangles from
    // both ends.
    for (const vertex of touched) this.#dropGone(vertex);
    // Raised before the edges are queued, or the new entries would carry a stale stamp.
    this.#versions[a]++;
    this.#pushEdges(a, false);
  }

  #dropGone(vertex: number): void {
    let last = NONE;
    for (let corner = this.#first[vertex]; corner !== NONE; corner = this.#next[corner]) {
      if (this.#isGone[Math.floor(corner / 3)]) continue;
      if (last === NONE) this.#first[vertex] = corner;
      else this.#next[last] = corner;
      last = corner;
    }
    if (last === NONE) this.#first[vertex] = NONE;
    else this.#next[last] = NONE;
    this.#last[vertex] = last;
  }
}

/** Thins the mesh without closing a hole or joining parts; it may have to stop above the wanted number. */
export function collapseKeepingTopology(
  { positions, index }: { positions: Float32Array; index: Uint32Array },
  wanted: number,
  options: CollapseOptions,
  report: (triangles: number) => void,
): { positions: Float32Array; index: Uint32Array } {
  const mesh = new CollapsingMesh(positions, index, options);
  // An inner collapse removes two triangles, so the result can end one below `wanted`: from 101 to
  // 99 when 100 are wanted.
  for (let collapses = 1; mesh.left > wanted && mesh.collapseCheapest(); collapses++) {
    if (collapses % COLLAPSES_PER_REPORT === 0) report(mesh.left);
  }
  report(mesh.left);
  return mesh.finish();
}
