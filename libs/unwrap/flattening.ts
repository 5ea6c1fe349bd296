import { nextCorner } from '../../kernel/base/solids/triangles';
import { BlockSolver } from './blockSolver';
import { findBorders, lengthOfSide, type Surface, triangleCount, type Vertices } from './surface';

const MOST_STEPS = 120;
/** The layout is finished when a step lowers the energy by less than this share. */
const SLIGHT_GAIN = 2e-5;
/** The share of the way to the first triangle that would turn over. */
const SAFE_SHARE = 0.9;
/** Of the usual edge: what flat triangles are thickened to, since no layout keeps a shape without area. */
const LEAST_HEIGHT = 1e-3;

/** What a triangle's layout is measured by: its area, and how its corners' places make up the two directions. */
interface Shapes {
  areas: Float64Array;
  /** Six per triangle: for each corner its share of the first and of the second direction. */
  gradients: Float64Array;
  area: number;
}

function measureShapes(surface: Surface): Shapes {
  const count = triangleCount(surface);
  const areas = new Float64Array(count);
  const gradients = new Float64Array(count * 6);
  let total = 0;
  for (let side = 0; side < count * 3; side++) total += lengthOfSide(surface, side);
  const least = (total / (count * 3) || 1) * LEAST_HEIGHT;
  let area = 0;
  for (let triangle = 0; triangle < count; triangle++) {
    const [ab, bc, ca] = [0, 1, 2].map((slot) => lengthOfSide(surface, triangle * 3 + slot));
    const base = Math.max(ab, least);
    const along = (base * base + ca * ca - bc * bc) / (2 * base);
    const height = Math.max(Math.sqrt(Math.max(0, ca * ca - along * along)), least);
    areas[triangle] = (base * height) / 2;
    area += areas[triangle];
    const slope = along / (base * height);
    gradients.set([-1 / base, slope - 1 / height, 1 / base, -slope, 0, 1 / height], triangle * 6);
  }
  return { areas, gradients, area };
}

/** How the layout maps the two directions of one triangle: a and b are along u, c and d along v. */
const mapping = { a: 0, b: 0, c: 0, d: 0 };

function measureMapping(
  ofCorner: Uint32Array,
  { gradients }: Shapes,
  uvs: Float64Array,
  triangle: number,
): typeof mapping {
  let [a, b, c, d] = [0, 0, 0, 0];
  for (let slot = 0; slot < 3; slot++) {
    const vertex = ofCorner[triangle * 3 + slot] * 2;
    const [along, across] = [gradients[triangle * 6 + slot * 2], gradients[triangle * 6 + slot * 2 + 1]];
    a += uvs[vertex] * along;
    b += uvs[vertex] * across;
    c += uvs[vertex + 1] * along;
    d += uvs[vertex + 1] * across;
  }
  mapping.a = a;
  mapping.b = b;
  mapping.c = c;
  mapping.d = d;
  return mapping;
}

/** How the layout stretches one triangle: greatest and least lengthening, and the directions of both sides. */
interface Stretching {
  most: number;
  least: number;
  cosU: number;
  sinU: number;
  cosV: number;
  sinV: number;
}
const stretching: Stretching = { most: 1, least: 1, cosU: 1, sinU: 0, cosV: 1, sinV: 0 };

function measureStretching(ofCorner: Uint32Array, shapes: Shapes, uvs: Float64Array, triangle: number): Stretching {
  const { a, b, c, d } = measureMapping(ofCorner, shapes, uvs, triangle);
  const [sum, difference] = [Math.hypot(a + d, c - b) / 2, Math.hypot(a - d, c + b) / 2];
  const [turn, fold] = [Math.atan2(c - b, a + d), Math.atan2(c + b, a - d)];
  const [left, right] = [(turn + fold) / 2, (fold - turn) / 2];
  stretching.most = sum + difference;
  stretching.least = sum - difference;
  stretching.cosU = Math.cos(left);
  stretching.sinU = Math.sin(left);
  stretching.cosV = Math.cos(right);
  stretching.sinV = Math.sin(right);
  return stretching;
}

/** Twice the area of the triangle in the layout, negative when it is turned over. */
function doubleAreaOf(ofCorner: Uint32Array, uvs: Float64Array, triangle: number): number {
  const [a, b, c] = [ofCorner[triangle * 3] * 2, ofCorner[triangle * 3 + 1] * 2, ofCorner[triangle * 3 + 2] * 2];
  return (uvs[b] - uvs[a]) * (uvs[c + 1] - uvs[a + 1]) - (uvs[c] - uvs[a]) * (uvs[b + 1] - uvs[a + 1]);
}

/** Per triangle the larger of its lengthening and its shortening, with the layout at its true size; and their mean by area. */
export function measureStretch(surface: Surface, vertices: Vertices, uvs: Float64Array) {
  const shapes = measureShapes(surface);
  const stretches = new Float64Array(triangleCount(surface));
  let area = 0;
  for (let triangle = 0; triangle < stretches.length; triangle++)
    area += Math.abs(doubleAreaOf(vertices.ofCorner, uvs, triangle)) / 2;
  const scale = Math.sqrt(shapes.area / area);
  let sum = 0;
  for (let triangle = 0; triangle < stretches.length; triangle++) {
    const { most, least } = measureStretching(vertices.ofCorner, shapes, uvs, triangle);
    stretches[triangle] = Math.max(most * scale, 1 / (Math.abs(least) * scale));
    sum += stretches[triangle] * shapes.areas[triangle];
  }
  return { stretches, mean: sum / shapes.area };
}

/** The edges of the surface, and those that fill its holes for the first layout. */
function listEdges({ opposite }: Surface, { ofCorner }: Vertices): { ends: Uint32Array; ofSide: Uint32Array } {
  const ofSide = new Uint32Array(opposite.length);
  const ends: number[] = [];
  for (let side = 0; side < opposite.length; side++) {
    const other = opposite[side];
    if (other >= 0 && other < side) ofSide[side] = ofSide[other];
    else {
      ofSide[side] = ends.length / 2;
      ends.push(ofCorner[side], ofCorner[nextCorner(side)]);
    }
  }
  return { ends: Uint32Array.from(ends), ofSide };
}

function placesOf({ positions, corners }: Surface, vertices: Vertices, extra = 0): Float64Array {
  const places = new Float64Array((vertices.count + extra) * 3);
  for (let vertex = 0; vertex < vertices.count; vertex++) {
    const at = corners[vertices.corners[vertices.starts[vertex]]] * 3;
    for (let axis = 0; axis < 3; axis++) places[vertex * 3 + axis] = positions[at + axis];
  }
  return places;
}

function layOnCircle(surface: Surface, { ofCorner }: Vertices, border: readonly number[], uvs: Float64Array): void {
  const lengths = border.map((side) => lengthOfSide(surface, side));
  const mean = lengths.reduce((sum, length) => sum + length, 0) / border.length || 1;
  // No two places may coincide, however short an edge is.
  const shares = lengths.map((length) => Math.max(length, mean * 0.05));
  const whole = shares.reduce((sum, share) => sum + share, 0);
  let angle = 0;
  for (const [at, side] of border.entries()) {
    uvs[ofCorner[side] * 2] = Math.cos(angle);
    uvs[ofCorner[side] * 2 + 1] = Math.sin(angle);
    angle += (shares[at] / whole) * 2 * Math.PI;
  }
}

/**
 * A layout without turned triangles: the longest border on a circle, every other vertex in the middle of its neighbours.
 * Holes are filled for that. Nothing when the numbers don't carry that far, or the border is too short.
 */
export function findStart(surface: Surface, vertices: Vertices): Float64Array | undefined {
  const [outline, ...holes] = findBorders(surface, vertices);
  if (!outline || outline.length < 3) return undefined;
  const count = vertices.count + holes.length;
  const places = placesOf(surface, vertices, holes.length);
  const { ends } = listEdges(surface, vertices);
  const fillings = holes.flatMap((hole, at) => {
    const centre = vertices.count + at;
    const first = vertices.ofCorner[hole[0]] * 3;
    places.copyWithin(centre * 3, first, first + 3);
    return hole.flatMap((side) => [vertices.ofCorner[side], centre]);
  });
  const edges = new Uint32Array(ends.length + fillings.length);
  edges.set(ends);
  edges.set(fillings, ends.length);
  const uvs = new Float64Array(count * 2);
  layOnCircle(surface, vertices, outline, uvs);
  const isFixed = new Uint8Array(count);
  for (const side of outline) isFixed[vertices.ofCorner[side]] = 1;
  const diagonal = new Float64Array(count * 4);
  const offDiagonal = new Float64Array(edges.length * 2);
  const right = uvs.slice();
  for (let vertex = 0; vertex < count; vertex++) {
    if (isFixed[vertex]) diagonal[vertex * 4] = diagonal[vertex * 4 + 3] = 1;
  }
  for (let at = 0; at < edges.length; at += 2) {
    const [a, b] = [edges[at], edges[at + 1]];
    if (!isFixed[a] && !isFixed[b]) offDiagonal[at * 2] = offDiagonal[at * 2 + 3] = -1;
    for (const [own, other] of [
      [a, b],
      [b, a],
    ]) {
      if (isFixed[own]) continue;
      diagonal[own * 4]++;
      diagonal[own * 4 + 3]++;
      if (!isFixed[other]) continue;
      right[own * 2] += uvs[other * 2];
      right[own * 2 + 1] += uvs[other * 2 + 1];
    }
  }
  const solver = new BlockSolver(count, edges, places);
  if (!solver.factor(diagonal, offDiagonal)) return undefined;
  const start = solver.solve(right).slice(0, vertices.count * 2);
  return isUnfolded(surface, vertices, start) ? start : undefined;
}

/** A triangle this much smaller than its share is lost to rounding. */
const LOST = 1e-13;

function isUnfolded(surface: Surface, { ofCorner }: Vertices, uvs: Float64Array): boolean {
  const count = triangleCount(surface);
  for (let triangle = 0; triangle < count; triangle++)
    if (!(doubleAreaOf(ofCorner, uvs, triangle) > LOST / count)) return false;
  return true;
}

/**
 * Lowers what a layout does to lengths in either direction until little is gained. Every step is Newton's on the convex
 * part of the energy, and none turns a triangle over.
 */
export class Flattener {
  readonly #surface: Surface;
  readonly #vertices: Vertices;
  readonly #shapes: Shapes;
  readonly #ofSide: Uint32Array;
  readonly #ends: Uint32Array;
  readonly #solver: BlockSolver;

  constructor(surface: Surface, vertices: Vertices) {
    this.#surface = surface;
    this.#vertices = vertices;
    this.#shapes = measureShapes(surface);
    const { ends, ofSide } = listEdges(surface, vertices);
    this.#ofSide = ofSide;
    this.#ends = ends;
    this.#solver = new BlockSolver(vertices.count, ends, placesOf(surface, vertices));
  }

  /** Answers the layout at the surface's own size. */
  flatten(start: Float64Array, slightGain = SLIGHT_GAIN): Float64Array {
    let uvs = this.#scaleToArea(start);
    let energy = this.#measureEnergy(uvs);
    for (let step = 0; step < MOST_STEPS; step++) {
      const direction = this.#findDirection(uvs);
      if (!direction) break;
      const next = this.#search(uvs, direction, energy);
      if (!next) break;
      const gain = energy - next.energy;
      [uvs, energy] = [next.uvs, next.energy];
      if (gain < slightGain * energy) break;
    }
    return this.#scaleToArea(uvs);
  }

  #scaleToArea(uvs: Float64Array): Float64Array {
    let area = 0;
    for (let triangle = 0; triangle < triangleCount(this.#surface); triangle++)
      area += doubleAreaOf(this.#vertices.ofCorner, uvs, triangle) / 2;
    const scale = Math.sqrt(this.#shapes.area / area);
    return uvs.map((value) => value * scale);
  }

  #measureEnergy(uvs: Float64Array): number {
    let energy = 0;
    const { ofCorner } = this.#vertices;
    const { areas } = this.#shapes;
    for (let triangle = 0; triangle < areas.length; triangle++) {
      const { a, b, c, d } = measureMapping(ofCorner, this.#shapes, uvs, triangle);
      const determinant = a * d - b * c;
      if (!(determinant > 0)) return Number.POSITIVE_INFINITY;
      const lengths = a * a + b * b + c * c + d * d;
      energy += areas[triangle] * lengths * (1 + 1 / (determinant * determinant));
    }
    return energy;
  }

  #slope: Float64Array = new Float64Array(0);

  #findDirection(uvs: Float64Array): Float64Array | undefined {
    const { count, ofCorner } = this.#vertices;
    const { areas, gradients } = this.#shapes;
    const diagonal = new Float64Array(count * 4);
    const offDiagonal = new Float64Array(this.#ends.length * 2);
    const slope = new Float64Array(count * 2);
    // Of the four ways in which a triangle can change: its weight, and how each corner takes part.
    const weights = new Float64Array(4);
    const parts = new Float64Array(24);
    for (let triangle = 0; triangle < areas.length; triangle++) {
      const { most: s, least: t, cosU, sinU, cosV, sinV } = measureStretching(ofCorner, this.#shapes, uvs, triangle);
      const area = areas[triangle];
      const cubes = (s * t) ** 3;
      weights[0] = area * (2 + 6 / s ** 4);
      weights[1] = area * (2 + 6 / t ** 4);
      weights[2] = (area * (2 + (2 * (s * s + s * t + t * t)) / cubes)) / 2;
      weights[3] = (area * Math.max(0, 2 - (2 * (s * s - s * t + t * t)) / cubes)) / 2;
      const [slopeS, slopeT] = [area * (2 * s - 2 / s ** 3), area * (2 * t - 2 / t ** 3)];
      for (let slot = 0; slot < 3; slot++) {
        const [along, across] = [gradients[triangle * 6 + slot * 2], gradients[triangle * 6 + slot * 2 + 1]];
        // The corner's share in the triangle's own two directions of stretching.
        const p = cosV * along + sinV * across;
        const q = -sinV * along + cosV * across;
        const at = slot * 2;
        parts[at] = cosU * p;
        parts[at + 1] = sinU * p;
        parts[6 + at] = -sinU * q;
        parts[6 + at + 1] = cosU * q;
        parts[12 + at] = cosU * q - sinU * p;
        parts[12 + at + 1] = sinU * q + cosU * p;
        parts[18 + at] = -cosU * q - sinU * p;
        parts[18 + at + 1] = -sinU * q + cosU * p;
        const vertex = ofCorner[triangle * 3 + slot] * 2;
        slope[vertex] += slopeS * parts[at] + slopeT * parts[6 + at];
        slope[vertex + 1] += slopeS * parts[at + 1] + slopeT * parts[6 + at + 1];
      }
      for (let slot = 0; slot < 3; slot++) {
        const side = triangle * 3 + slot;
        const [own, next] = [slot * 2, ((slot + 1) % 3) * 2];
        const block = ofCorner[side] * 4;
        const edge = this.#ofSide[side] * 4;
        const isTurned = this.#ends[edge / 2] !== ofCorner[side];
        for (let way = 0; way < 4; way++) {
          const weight = weights[way];
          const [a0, a1] = [parts[way * 6 + own] * weight, parts[way * 6 + own + 1] * weight];
          const [b0, b1] = [parts[way * 6 + next], parts[way * 6 + next + 1]];
          diagonal[block] += a0 * parts[way * 6 + own];
          diagonal[block + 1] += a0 * parts[way * 6 + own + 1];
          diagonal[block + 3] += a1 * parts[way * 6 + own + 1];
          offDiagonal[edge] += a0 * b0;
          offDiagonal[edge + (isTurned ? 2 : 1)] += a0 * b1;
          offDiagonal[edge + (isTurned ? 1 : 2)] += a1 * b0;
          offDiagonal[edge + 3] += a1 * b1;
        }
      }
    }
    // Moving the whole layout changes nothing; a trace of weight makes the answer one.
    for (let at = 0; at < diagonal.length; at += 4) {
      const trace = 1e-9 * (diagonal[at] + diagonal[at + 3]);
      diagonal[at] += trace;
      diagonal[at + 3] += trace;
    }
    if (!this.#solver.factor(diagonal, offDiagonal)) return undefined;
    this.#slope = slope;
    return this.#solver.solve(slope.map((value) => -value));
  }

  #search(uvs: Float64Array, direction: Float64Array, energy: number) {
    let descent = 0;
    for (let at = 0; at < direction.length; at++) descent += direction[at] * this.#slope[at];
    let share = Math.min(1, SAFE_SHARE * this.#findFirstFlip(uvs, direction));
    for (let attempt = 0; attempt < 30; attempt++, share /= 2) {
      const moved = uvs.map((value, at) => value + direction[at] * share);
      const reached = this.#measureEnergy(moved);
      if (reached <= energy + 1e-4 * share * descent) return { uvs: moved, energy: reached };
    }
    return undefined;
  }

  /** How far the vertices can go along the direction before a triangle loses its area. */
  #findFirstFlip(uvs: Float64Array, direction: Float64Array): number {
    const { ofCorner } = this.#vertices;
    let first = Number.POSITIVE_INFINITY;
    for (let at = 0; at < ofCorner.length; at += 3) {
      const [a, b, c] = [ofCorner[at] * 2, ofCorner[at + 1] * 2, ofCorner[at + 2] * 2];
      const [px, py, qx, qy] = [uvs[b] - uvs[a], uvs[b + 1] - uvs[a + 1], uvs[c] - uvs[a], uvs[c + 1] - uvs[a + 1]];
      const [dpx, dpy] = [direction[b] - direction[a], direction[b + 1] - direction[a + 1]];
      const [dqx, dqy] = [direction[c] - direction[a], direction[c + 1] - direction[a + 1]];
      const [square, linear, constant] = [
        dpx * dqy - dpy * dqx,
        px * dqy + dpx * qy - py * dqx - dpy * qx,
        px * qy - py * qx,
      ];
      first = Math.min(first, findFirstRoot(square, linear, constant));
    }
    return first;
  }
}

/** The smallest positive root of the polynomial, whose constant is positive. */
function findFirstRoot(square: number, linear: number, constant: number): number {
  const inner = linear * linear - 4 * square * constant;
  if (inner < 0) return Number.POSITIVE_INFINITY;
  const denominator = -linear + Math.sqrt(inner);
  if (square > 0) return linear < 0 ? (2 * constant) / denominator : Number.POSITIVE_INFINITY;
  return denominator > 0 ? (2 * constant) / denominator : Number.POSITIVE_INFINITY;
}
