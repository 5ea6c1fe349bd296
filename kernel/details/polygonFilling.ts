import { Vector3 } from 'three';

/** Below this share of the outline's extent, squared, a triangle counts as one without area. */
const FLATNESS = 1e-10;

export type PlaceOf = (vertex: number, out: Vector3) => Vector3;

const origin = new Vector3();
const one = new Vector3();
const other = new Vector3();
const ownNormal = new Vector3();
const across = new Vector3();
const along = new Vector3();

/** From its tip the outline, however it bends, runs counter-clockwise on the whole. */
export function normalOf(outline: readonly number[], placeOf: PlaceOf, out = new Vector3()): Vector3 {
  out.set(0, 0, 0);
  placeOf(outline[0], origin);
  for (let at = 2; at < outline.length; at++) {
    placeOf(outline[at - 1], one).sub(origin);
    out.add(across.crossVectors(one, placeOf(outline[at], other).sub(origin)));
  }
  return out.normalize();
}

/** The outline in a plane, looked at from the tip of the normal. */
class FlatOutline {
  readonly #xy: Float64Array;
  readonly #least: number;

  constructor(outline: readonly number[], placeOf: PlaceOf, normal: Vector3) {
    placeOf(outline[0], origin);
    let extent = 0;
    for (const vertex of outline) extent = Math.max(extent, placeOf(vertex, one).distanceToSquared(origin));
    const { x, y, z } = normal;
    const least = Math.min(Math.abs(x), Math.abs(y), Math.abs(z));
    along.set(Number(Math.abs(x) === least), 0, 0);
    if (along.x === 0) along.set(0, Number(Math.abs(y) === least), Number(Math.abs(y) !== least));
    across.crossVectors(normal, along).normalize();
    along.crossVectors(across, normal);
    this.#least = extent * FLATNESS;
    this.#xy = new Float64Array(outline.length * 2);
    for (const [at, vertex] of outline.entries()) {
      placeOf(vertex, one).sub(origin);
      this.#xy[at * 2] = one.dot(along);
      this.#xy[at * 2 + 1] = one.dot(across);
    }
  }

  /** Twice the area, 0 when it is next to nothing and below 0 when the corners run clockwise. */
  area(a: number, b: number, c: number): number {
    const xy = this.#xy;
    const [ax, ay] = [xy[a * 2], xy[a * 2 + 1]];
    const area = (xy[b * 2] - ax) * (xy[c * 2 + 1] - ay) - (xy[b * 2 + 1] - ay) * (xy[c * 2] - ax);
    return Math.abs(area) <= this.#least ? 0 : area;
  }

  /** The inside and the border alike. */
  covers(a: number, b: number, c: number, point: number): boolean {
    if (this.#areAtOnePlace(point, a) || this.#areAtOnePlace(point, b) || this.#areAtOnePlace(point, c)) return false;
    return this.area(a, b, point) >= 0 && this.area(b, c, point) >= 0 && this.area(c, a, point) >= 0;
  }

  /** The better, the closer the triangle is to one with equal sides. */
  shapeOf(a: number, b: number, c: number): number {
    const sides = this.#squaredLength(a, b) + this.#squaredLength(b, c) + this.#squaredLength(c, a);
    return this.area(a, b, c) / sides;
  }

  #squaredLength(a: number, b: number): number {
    return (this.#xy[a * 2] - this.#xy[b * 2]) ** 2 + (this.#xy[a * 2 + 1] - this.#xy[b * 2 + 1]) ** 2;
  }

  #areAtOnePlace = (a: number, b: number): boolean => this.#squaredLength(a, b) <= this.#least;
}

const isConvexQuad = (flat: FlatOutline): boolean =>
  [0, 1, 2, 3].every((corner) => flat.area(corner, (corner + 1) % 4, (corner + 2) % 4) > 0);

function findEar(flat: FlatOutline, rest: readonly number[]): number {
  let [best, shape] = [-1, 0];
  for (let at = 0; at < rest.length; at++) {
    const [a, b, c] = [rest[(at + rest.length - 1) % rest.length], rest[at], rest[(at + 1) % rest.length]];
    if (flat.area(a, b, c) <= 0 || flat.shapeOf(a, b, c) <= shape) continue;
    if (rest.some((point) => point !== a && point !== b && point !== c && flat.covers(a, b, c, point))) continue;
    [best, shape] = [at, flat.shapeOf(a, b, c)];
  }
  return best;
}

/**
 * Faces over an outline, wound like it, that have every point of it as a corner: the outline itself when it is a
 * triangle or a convex quad. Undefined when it crosses itself, encloses nothing or runs clockwise about the normal.
 */
export function fillOutline(
  outline: readonly number[],
  placeOf: PlaceOf,
  normal = normalOf(outline, placeOf, ownNormal),
): number[][] | undefined {
  const flat = new FlatOutline(outline, placeOf, normal);
  if (outline.length === 4 && isConvexQuad(flat)) return [[...outline]];
  const rest = [...outline.keys()];
  const faces: number[][] = [];
  while (rest.length > 2) {
    const ear = findEar(flat, rest);
    if (ear < 0) return undefined;
    const corners = [rest[(ear + rest.length - 1) % rest.length], rest[ear], rest[(ear + 1) % rest.length]];
    faces.push(corners.map((corner) => outline[corner]));
    rest.splice(ear, 1);
  }
  return faces.length > 0 ? faces : undefined;
}

/** For what can't be filled but must stay closed. */
export const fanOf = (outline: readonly number[]): number[][] =>
  outline.slice(2).map((corner, at) => [outline[0], outline[at + 1], corner]);
