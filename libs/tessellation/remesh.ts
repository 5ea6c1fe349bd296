import { BufferAttribute, BufferGeometry, Triangle, Vector3 } from 'three';
import { MeshBVH } from 'three-mesh-bvh';
import { GrowingNumbers } from '../../kernel/base/growingNumbers';
import {
  FIXED,
  FREE,
  FROZEN,
  HalfEdges,
  LINE,
  next,
  ON_LINE,
  previous,
  type RemeshInput,
  triangleOf,
} from './halfEdges';

/** Edges that bend by more keep their line: 40 degrees. */
const SHARP = Math.cos((40 * Math.PI) / 180);
/** Edges longer or shorter than these shares of the wanted length are split or collapsed. */
const LONG = 4 / 3;
const SHORT = 4 / 5;
/** Little has changed when fewer edges than this share were touched in a round. */
const SETTLED = 0.002;
/** Looking for the nearest place on the surface takes longer than all else. */
const ROUNDS_PER_PROJECTION = 4;
const FEWEST_ROUNDS = 5;
const MOST_ROUNDS = 12;
/** New triangles may lean against old ones by this cosine. */
const LEANING = 0.7;
/** The angles opposite an edge exceed a half turn when the sum of their cosines is below 0; by this much it counts. */
const TURN_GAIN = 1e-3;
/** A surface that keeps less of its area has fallen in on itself: a ball can't be built of edges as long as it is wide. */
const LEAST_AREA = 0.5;
/** So often its edges are halved. */
const MOST_HALVINGS = 3;

const point = new Vector3();
const target = { point: new Vector3(), distance: 0, faceIndex: 0 };

function treeOf(positions: Float64Array, index: Uint32Array): MeshBVH | undefined {
  if (index.length === 0) return undefined;
  const geometry = new BufferGeometry().setAttribute('position', new BufferAttribute(positions, 3));
  return new MeshBVH(geometry.setIndex(new BufferAttribute(index, 1)));
}

/** Works over the triangles of a surface until their sides have one length. */
class Remesher {
  readonly mesh: HalfEdges;
  readonly #length: number;
  readonly #surface: MeshBVH | undefined;
  readonly #lines: MeshBVH | undefined;
  readonly #normals = new Float64Array(6);
  readonly #hasFrozen: boolean;
  #marks = new Uint32Array(0);
  #mark = 0;

  constructor(input: RemeshInput, length: number) {
    this.mesh = new HalfEdges(input);
    this.#length = length;
    this.#markLines();
    this.#surface = treeOf(input.vertices, Uint32Array.from(input.faces));
    this.#lines = this.#findLines();
    this.#sortVertices();
    this.#hasFrozen = this.mesh.lines.includes(FROZEN);
  }

  run(rounds: number): void {
    this.#splitInStages();
    for (let round = 1; round <= rounds; round++) {
      const changes = this.#splitLong(LONG * this.#length) + this.#collapseShort() + this.#turnEdges();
      this.#relax(round % ROUNDS_PER_PROJECTION === 0);
      if (round >= FEWEST_ROUNDS && changes < SETTLED * this.mesh.sideAmount) break;
    }
    this.#relax(true);
    this.#turnEdges();
  }

  #isFree = (side: number): boolean => this.mesh.selected[triangleOf(side)] === 1;

  /** Twice the area of a triangle as a vector, whose first vertex may stand at `point` instead; answers its length. */
  #writeNormal(at: number, a: number, b: number, c: number, isMoved = false): number {
    const p = this.mesh.positions;
    const ax = isMoved ? point.x : p[a * 3];
    const ay = isMoved ? point.y : p[a * 3 + 1];
    const az = isMoved ? point.z : p[a * 3 + 2];
    const ux = p[b * 3] - ax;
    const uy = p[b * 3 + 1] - ay;
    const uz = p[b * 3 + 2] - az;
    const vx = p[c * 3] - ax;
    const vy = p[c * 3 + 1] - ay;
    const vz = p[c * 3 + 2] - az;
    const x = uy * vz - uz * vy;
    const y = uz * vx - ux * vz;
    const z = ux * vy - uy * vx;
    const n = this.#normals;
    n[at] = x;
    n[at + 1] = y;
    n[at + 2] = z;
    return Math.sqrt(x * x + y * y + z * z);
  }

  #areAlike(lengths: number, least: number): boolean {
    const n = this.#normals;
    return n[0] * n[3] + n[1] * n[4] + n[2] * n[5] > least * lengths;
  }

  #squaredLength(side: number): number {
    const { positions: p, starts } = this.mesh;
    const a = starts[side] * 3;
    const b = starts[next(side)] * 3;
    const x = p[a] - p[b];
    const y = p[a + 1] - p[b + 1];
    const z = p[a + 2] - p[b + 2];
    return x * x + y * y + z * z;
  }

  /** Open borders, sharp edges, and the borders of slots and of the selection keep their line. */
  #markLines(): void {
    const { mesh } = this;
    for (let side = 0; side < mesh.sideAmount; side++) {
      const twin = mesh.twins[side];
      if (mesh.lines[side] === FROZEN) continue;
      if (twin < 0) mesh.lines[side] = LINE;
      if (twin < side) continue;
      const [one, other] = [triangleOf(side), triangleOf(twin)];
      const isBorder = mesh.selected[one] !== mesh.selected[other] || mesh.slots[one] !== mesh.slots[other];
      const [a, b] = [mesh.starts[side], mesh.end(side)];
      const lengths =
        this.#writeNormal(0, a, b, mesh.starts[previous(side)]) *
        this.#writeNormal(3, b, a, mesh.starts[previous(twin)]);
      if (isBorder || (lengths > 0 && !this.#areAlike(lengths, SHARP))) mesh.lines[side] = mesh.lines[twin] = LINE;
    }
  }

  /** The lines as triangles without area, which a tree can find as well. */
  #findLines(): MeshBVH | undefined {
    const { mesh } = this;
    const index = new GrowingNumbers(new Uint32Array(0));
    for (let side = 0; side < mesh.sideAmount; side++) {
      if (!mesh.lines[side] || mesh.twins[side] > side) continue;
      index.push(mesh.starts[side]);
      index.push(mesh.end(side));
      index.push(mesh.end(side));
    }
    return treeOf(mesh.positions.slice(), index.finish());
  }

  #sortVertices(): void {
    const { mesh } = this;
    for (let vertex = 0; vertex < mesh.vertexAmount; vertex++) {
      if (mesh.kinds[vertex] === FIXED || mesh.outs[vertex] < 0) continue;
      const amount = mesh.listRing(vertex);
      const ends = this.#listLineEnds(amount);
      const isHeld = mesh.ring.subarray(0, amount).some((side) => !this.#isFree(side) || mesh.lines[side] === FROZEN);
      if (isHeld || (ends.length > 0 && (ends.length !== 2 || this.#isCorner(vertex, ends))))
        mesh.kinds[vertex] = FIXED;
      else mesh.kinds[vertex] = ends.length === 0 ? FREE : ON_LINE;
    }
  }

  /** The far ends of the lines at the vertex whose ring was listed last. */
  #listLineEnds(amount: number): number[] {
    const { mesh } = this;
    const ends: number[] = [];
    for (let at = 0; at < amount; at++) if (mesh.lines[mesh.ring[at]]) ends.push(mesh.end(mesh.ring[at]));
    if (mesh.rimAt >= 0) ends.push(mesh.starts[previous(mesh.ring[mesh.rimAt])]);
    return ends;
  }

  #isCorner(vertex: number, [one, other]: number[]): boolean {
    const p = this.mesh.positions;
    const [ux, uy, uz] = [0, 1, 2].map((axis) => p[vertex * 3 + axis] - p[one * 3 + axis]);
    const [vx, vy, vz] = [0, 1, 2].map((axis) => p[other * 3 + axis] - p[vertex * 3 + axis]);
    return ux * vx + uy * vy + uz * vz < SHARP * Math.hypot(ux, uy, uz) * Math.hypot(vx, vy, vz);
  }

  /** The longest edges first: else large triangles fall into splinters. */
  #splitInStages(): void {
    let longest = 0;
    for (let side = 0; side < this.mesh.sideAmount; side++) {
      if (this.#isFree(side)) longest = Math.max(longest, this.#squaredLength(side));
    }
    for (let limit = Math.sqrt(longest) / Math.SQRT2; limit > LONG * this.#length; limit /= Math.SQRT2) {
      this.#splitLong(limit);
      this.#turnEdges();
    }
  }

  #splitLong(limit: number): number {
    const { mesh } = this;
    let splits = 0;
    for (let side = 0; side < mesh.sideAmount; side++) {
      while (mesh.starts[side] >= 0 && mesh.lines[side] !== FROZEN && this.#squaredLength(side) > limit * limit) {
        const twin = mesh.twins[side];
        const isHeld = !this.#isFree(side) || (twin >= 0 && !this.#isFree(twin));
        if (!this.#isFree(side) && (twin < 0 || !this.#isFree(twin))) break;
        if (this.#hasFrozen && (!this.#isLongest(side) || (twin >= 0 && !this.#isLongest(twin)))) break;
        const middle = mesh.split(side);
        if (isHeld) mesh.kinds[middle] = FIXED;
        else mesh.kinds[middle] = mesh.lines[side] ? ON_LINE : FREE;
        splits++;
      }
    }
    return splits;
  }

  /** Beside an edge that can't be split, others would be split for ever unless the longest always went first. */
  #isLongest(side: number): boolean {
    const length = this.#squaredLength(side);
    return this.#squaredLength(next(side)) <= length && this.#squaredLength(previous(side)) <= length;
  }

  #collapseShort(): number {
    const { mesh } = this;
    const limit = (SHORT * this.#length) ** 2;
    let collapses = 0;
    for (let side = 0; side < mesh.sideAmount; side++) {
      if (mesh.starts[side] < 0 || !this.#isFree(side) || this.#squaredLength(side) >= limit) continue;
      if (!this.#mayCollapse(side)) continue;
      mesh.collapse(side);
      collapses++;
    }
    return collapses;
  }

  /** Whether the first vertex of the side may go to the second. */
  #mayCollapse(side: number): boolean {
    const { mesh } = this;
    const [gone, kept, twin] = [mesh.starts[side], mesh.end(side), mesh.twins[side]];
    const kind = mesh.kinds[gone];
    if (kind === FIXED || (kind === ON_LINE && (!mesh.lines[side] || mesh.kinds[kept] === FREE))) return false;
    const before = previous(side);
    const beyond = twin < 0 ? -1 : next(twin);
    // The other line at the vertex would fall onto one that is there.
    if (kind === ON_LINE && (mesh.lines[before] || (beyond >= 0 && mesh.lines[beyond]))) return false;
    if (!this.#canSpare(mesh.starts[before]) || (beyond >= 0 && !this.#canSpare(mesh.end(beyond)))) return false;
    return this.#hasLink(gone, kept, twin < 0 ? 1 : 2) && this.#keepsShape(gone, kept);
  }

  /** Whether the vertex stays part of a surface with one triangle less. */
  #canSpare(vertex: number): boolean {
    const amount = this.mesh.listRing(vertex);
    return amount > (this.mesh.rimAt < 0 ? 3 : 1);
  }

  /** The two vertices have no neighbours in common but those of their triangles. */
  #hasLink(gone: number, kept: number, triangles: number): boolean {
    const { mesh } = this;
    const mark = this.#markNeighbours(gone);
    let common = 0;
    const amount = mesh.listRing(kept);
    for (let at = 0; at < amount; at++) if (this.#marks[mesh.end(mesh.ring[at])] === mark) common++;
    if (mesh.rimAt >= 0 && this.#marks[mesh.starts[previous(mesh.ring[mesh.rimAt])]] === mark) common++;
    return common === triangles;
  }

  /** Answers what their places in `#marks` hold now. */
  #markNeighbours(vertex: number): number {
    const { mesh } = this;
    if (this.#marks.length < mesh.vertexAmount) this.#marks = new Uint32Array(mesh.outs.length);
    const mark = ++this.#mark;
    const amount = mesh.listRing(vertex);
    for (let at = 0; at < amount; at++) this.#marks[mesh.end(mesh.ring[at])] = mark;
    if (mesh.rimAt >= 0) this.#marks[mesh.starts[previous(mesh.ring[mesh.rimAt])]] = mark;
    return mark;
  }

  /** No new edge is long, and no triangle leans too far from what it was. */
  #keepsShape(gone: number, kept: number): boolean {
    const { mesh } = this;
    const limit = (LONG * this.#length) ** 2;
    point.fromArray(mesh.positions, kept * 3);
    const amount = mesh.listRing(gone);
    for (let at = 0; at < amount; at++) {
      const side = mesh.ring[at];
      const [after, before] = [mesh.end(side), mesh.starts[previous(side)]];
      if (after === kept || before === kept) continue;
      const p = mesh.positions;
      const reach =
        (p[after * 3] - point.x) ** 2 + (p[after * 3 + 1] - point.y) ** 2 + (p[after * 3 + 2] - point.z) ** 2;
      if (reach > limit || !this.#keepsNormal(gone, after, before, LEANING)) return false;
    }
    return true;
  }

  /** Whether the triangle looks the same way with its first vertex at `point`. */
  #keepsNormal(vertex: number, after: number, before: number, least: number): boolean {
    const old = this.#writeNormal(0, vertex, after, before);
    const now = this.#writeNormal(3, vertex, after, before, true);
    return old === 0 ? now > 0 : now > 0 && this.#areAlike(old * now, least);
  }

  /** Turns edges where that makes the smallest angles larger. */
  #turnEdges(): number {
    const { mesh } = this;
    let turns = 0;
    for (let side = 0; side < mesh.sideAmount; side++) {
      const twin = mesh.twins[side];
      if (twin < side || mesh.starts[side] < 0 || mesh.lines[side] || !this.#isFree(side)) continue;
      if (!this.#isWorthTurning(side, twin)) continue;
      mesh.flip(side);
      turns++;
    }
    return turns;
  }

  #isWorthTurning(side: number, twin: number): boolean {
    const { mesh } = this;
    const [a, b] = [mesh.starts[side], mesh.end(side)];
    const [c, d] = [mesh.starts[previous(side)], mesh.starts[previous(twin)]];
    if (c === d || this.#cosineAt(c, a, b) + this.#cosineAt(d, a, b) >= -TURN_GAIN) return false;
    const mark = this.#markNeighbours(c);
    if (this.#marks[d] === mark) return false;
    const old = this.#writeNormal(0, a, b, c);
    const [nx, ny, nz] = this.#normals;
    const oldTwin = this.#writeNormal(0, b, a, d);
    // Against the mean of both old triangles, which may lean against each other.
    this.#normals[0] = nx / (old || 1) + this.#normals[0] / (oldTwin || 1);
    this.#normals[1] = ny / (old || 1) + this.#normals[1] / (oldTwin || 1);
    this.#normals[2] = nz / (old || 1) + this.#normals[2] / (oldTwin || 1);
    const mean = Math.hypot(this.#normals[0], this.#normals[1], this.#normals[2]);
    const first = this.#writeNormal(3, a, d, c);
    if (first === 0 || !this.#areAlike(first * mean, LEANING)) return false;
    const second = this.#writeNormal(3, b, c, d);
    return second > 0 && this.#areAlike(second * mean, LEANING);
  }

  /** The cosine of a triangle's angle at its tip. */
  #cosineAt(tip: number, a: number, b: number): number {
    const p = this.mesh.positions;
    const ux = p[a * 3] - p[tip * 3];
    const uy = p[a * 3 + 1] - p[tip * 3 + 1];
    const uz = p[a * 3 + 2] - p[tip * 3 + 2];
    const vx = p[b * 3] - p[tip * 3];
    const vy = p[b * 3 + 1] - p[tip * 3 + 1];
    const vz = p[b * 3 + 2] - p[tip * 3 + 2];
    const lengths = Math.sqrt((ux * ux + uy * uy + uz * uz) * (vx * vx + vy * vy + vz * vz));
    return lengths > 0 ? (ux * vx + uy * vy + uz * vz) / lengths : 1;
  }

  /** Moves every vertex into the middle of its neighbours, and back onto its line; onto the surface on request. */
  #relax(isProjected: boolean): void {
    const { mesh } = this;
    for (let vertex = 0; vertex < mesh.vertexAmount; vertex++) {
      if (mesh.outs[vertex] < 0 || mesh.kinds[vertex] === FIXED) continue;
      const isPlaced = mesh.kinds[vertex] === FREE ? this.#placeFree(vertex, isProjected) : this.#placeOnLine(vertex);
      if (!isPlaced || !this.#keepsRing(vertex)) continue;
      point.toArray(mesh.positions, vertex * 3);
    }
  }

  #keepsRing(vertex: number): boolean {
    const { mesh } = this;
    const amount = mesh.listRing(vertex);
    for (let at = 0; at < amount; at++) {
      const side = mesh.ring[at];
      if (!this.#keepsNormal(vertex, mesh.end(side), mesh.starts[previous(side)], LEANING)) return false;
    }
    return true;
  }

  #placeFree(vertex: number, isProjected: boolean): boolean {
    const { mesh } = this;
    const { positions: p } = mesh;
    const amount = mesh.listRing(vertex);
    let x = 0;
    let y = 0;
    let z = 0;
    let nx = 0;
    let ny = 0;
    let nz = 0;
    let isFlat = true;
    for (let at = 0; at < amount; at++) {
      const side = mesh.ring[at];
      const end = mesh.end(side);
      x += p[end * 3];
      y += p[end * 3 + 1];
      z += p[end * 3 + 2];
      const length = this.#writeNormal(0, vertex, end, mesh.starts[previous(side)]);
      const u = this.#normals[0];
      const v = this.#normals[1];
      const w = this.#normals[2];
      isFlat &&= nx * u + ny * v + nz * w >= (1 - 1e-10) * length * Math.sqrt(nx * nx + ny * ny + nz * nz);
      nx += u;
      ny += v;
      nz += w;
    }
    const squared = nx * nx + ny * ny + nz * nz;
    if (squared === 0) return false;
    point.set(x / amount, y / amount, z / amount);
    const [dx, dy, dz] = [point.x - p[vertex * 3], point.y - p[vertex * 3 + 1], point.z - p[vertex * 3 + 2]];
    const off = (dx * nx + dy * ny + dz * nz) / squared;
    point.set(point.x - off * nx, point.y - off * ny, point.z - off * nz);
    if (!isFlat && isProjected && this.#surface?.closestPointToPoint(point, target, 0, this.#length))
      point.copy(target.point);
    return true;
  }

  #placeOnLine(vertex: number): boolean {
    const { mesh } = this;
    const ends = this.#listLineEnds(mesh.listRing(vertex));
    if (ends.length !== 2) return false;
    const p = mesh.positions;
    const [a, b] = [ends[0] * 3, ends[1] * 3];
    point.set((p[a] + p[b]) / 2, (p[a + 1] + p[b + 1]) / 2, (p[a + 2] + p[b + 2]) / 2);
    if (!this.#lines?.closestPointToPoint(point, target, 0, this.#length)) return false;
    point.copy(target.point);
    return true;
  }
}

function areaOf({ vertices, faces }: Pick<RemeshInput, 'vertices' | 'faces'>): number {
  const triangle = new Triangle();
  let area = 0;
  for (let at = 0; at < faces.length; at += 3) {
    triangle.a.fromArray(vertices, faces[at] * 3);
    triangle.b.fromArray(vertices, faces[at + 1] * 3);
    triangle.c.fromArray(vertices, faces[at + 2] * 3);
    area += triangle.getArea();
  }
  return area;
}

/** The surface with triangles whose sides have about the given length, or a shorter one where its form needs that. */
export function remesh(input: RemeshInput, length: number, rounds: number) {
  if (!(length > 0 && Number.isFinite(length))) throw new Error(`Edges cannot have the length ${length}.`);
  const vertices = input.vertices.length / 3;
  const unknown = input.faces.find((vertex) => vertex < 0 || vertex >= vertices);
  if (unknown !== undefined) throw new Error(`A triangle names vertex ${unknown}, but there are ${vertices}.`);
  const source = withoutEmptyTriangles(input);
  const leastArea = LEAST_AREA * areaOf(source);
  for (let halvings = 0; ; halvings++) {
    const remesher = new Remesher(source, length / 2 ** halvings);
    remesher.run(Math.min(rounds, MOST_ROUNDS));
    const result = remesher.mesh.finish();
    if (halvings === MOST_HALVINGS || !(areaOf(result) < leastArea)) return result;
  }
}

/** Triangles that name a vertex twice. */
function withoutEmptyTriangles(input: RemeshInput): RemeshInput {
  const isWhole = (triangle: number) => {
    const [a, b, c] = input.faces.subarray(triangle * 3, triangle * 3 + 3);
    return a !== b && b !== c && c !== a;
  };
  const keep = (values: Int32Array, size: number) => values.filter((_, at) => isWhole(Math.floor(at / size)));
  if (input.selected.every((_, triangle) => isWhole(triangle))) return input;
  return {
    ...input,
    faces: keep(input.faces, 3),
    selected: keep(input.selected, 1),
    material: keep(input.material, 1),
  };
}
