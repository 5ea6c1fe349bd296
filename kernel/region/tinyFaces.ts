import { Triangle, Vector3 } from 'three';
import type { Ids } from '../geometry/contracts';
import { cornerCountOf, NUMBERS_PER_FACE } from '../geometry/layout';

/** A mesh as it was drawn into a rectangle of pixels. */
export interface DrawnSurface {
  vertices: ArrayLike<number>;
  faces: Ids;
  /** From a vertex to its place among the pixels, in the order of a `Matrix4`; the fourth number still divides. */
  toPixels: ArrayLike<number>;
  width: number;
  height: number;
  /** The face that a pixel shows, if it shows one of this mesh. */
  faceAt(pixel: number): number | undefined;
}

/** How far a surface may run on between two neighbouring pixels, in their width: farther away something hides it. */
const REACH = 3;
/** A pixel and those around it. */
const STEPS = [0, 1, -1];

const triangle = new Triangle();
const closest = new Vector3();
const middle = new Vector3();

/** Two numbers per vertex, none behind the camera. */
function placeVertices({ vertices, toPixels: m }: DrawnSurface): Float64Array {
  const places = new Float64Array((vertices.length / 3) * 2);
  for (let from = 0, to = 0; to < places.length; from += 3, to += 2) {
    const x = vertices[from];
    const y = vertices[from + 1];
    const z = vertices[from + 2];
    const depth = m[3] * x + m[7] * y + m[11] * z + m[15];
    places[to] = depth > 0 ? (m[0] * x + m[4] * y + m[8] * z + m[12]) / depth : Number.NaN;
    places[to + 1] = (m[1] * x + m[5] * y + m[9] * z + m[13]) / depth;
  }
  return places;
}

/** Whether a row's middle line meets the middle of a pixel within the triangle a, b, c. */
function coversPixelIn(row: number, places: Float64Array, a: number, b: number, c: number): boolean {
  let [left, right] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let at = 0; at < 3; at++) {
    const from = (at === 0 ? a : at === 1 ? b : c) * 2;
    const to = (at === 0 ? b : at === 1 ? c : a) * 2;
    const share = (row + 0.5 - places[from + 1]) / (places[to + 1] - places[from + 1]);
    if (!(share >= 0 && share <= 1)) continue;
    const x = places[from] + share * (places[to] - places[from]);
    left = Math.min(left, x);
    right = Math.max(right, x);
  }
  return Math.ceil(left - 0.5) <= Math.floor(right - 0.5);
}

class TinyFaces {
  readonly #surface: DrawnSurface;
  readonly #places: Float64Array;

  constructor(surface: DrawnSurface) {
    this.#surface = surface;
    this.#places = placeVertices(surface);
  }

  /** The pixel in which the face lies, if it shows there without having it. */
  findPixel(face: number): number | undefined {
    const { width, height, faceAt } = this.#surface;
    const x = Math.floor(this.#centerOf(face, 0));
    const y = Math.floor(this.#centerOf(face, 1));
    if (!(x >= 0 && x < width && y >= 0 && y < height)) return undefined;
    const turn = this.#turnOf(face);
    for (const up of STEPS) {
      for (const right of STEPS) {
        if (x + right < 0 || x + right >= width || y + up < 0 || y + up >= height) continue;
        const shown = faceAt((y + up) * width + x + right);
        if (shown === face) return undefined;
        if (shown === undefined || this.#turnOf(shown) !== turn || !this.#continues(face, shown)) continue;
        return this.#coversPixel(face) ? undefined : y * width + x;
      }
    }
    return undefined;
  }

  #vertexOf(face: number, at: number): number {
    return this.#surface.faces[face * NUMBERS_PER_FACE + at];
  }

  #centerOf(face: number, axis: 0 | 1): number {
    let sum = 0;
    for (let at = 0; at < 3; at++) sum += this.#places[this.#vertexOf(face, at) * 2 + axis];
    return sum / 3;
  }

  /** Which way round the corners are seen. */
  #turnOf(face: number): number {
    const places = this.#places;
    const a = this.#vertexOf(face, 0) * 2;
    const b = this.#vertexOf(face, 1) * 2;
    const c = this.#vertexOf(face, 2) * 2;
    const x = places[a];
    const y = places[a + 1];
    return Math.sign((places[b] - x) * (places[c + 1] - y) - (places[c] - x) * (places[b + 1] - y));
  }

  /** Then it was drawn there, or something hides it. */
  #coversPixel(face: number): boolean {
    const places = this.#places;
    for (let last = 2; last < cornerCountOf(this.#surface.faces, face); last++) {
      const [a, b, c] = [this.#vertexOf(face, 0), this.#vertexOf(face, last - 1), this.#vertexOf(face, last)];
      const [one, two, three] = [places[a * 2 + 1], places[b * 2 + 1], places[c * 2 + 1]];
      const highest = Math.floor(Math.max(one, two, three) - 0.5);
      for (let row = Math.ceil(Math.min(one, two, three) - 0.5); row <= highest; row++) {
        if (coversPixelIn(row, places, a, b, c)) return true;
      }
    }
    return false;
  }

  /** Whether both belong to the same stretch of the surface. */
  #continues(face: number, shown: number): boolean {
    this.#readTriangle(face, 2).getMidpoint(middle);
    const reach = REACH * this.#pixelWidthAt(middle);
    for (let last = 2; last < cornerCountOf(this.#surface.faces, shown); last++) {
      this.#readTriangle(shown, last).closestPointToPoint(middle, closest);
      if (closest.distanceTo(middle) <= reach) return true;
    }
    return false;
  }

  #readTriangle(face: number, last: number): Triangle {
    const { vertices } = this.#surface;
    triangle.a.fromArray(vertices, this.#vertexOf(face, 0) * 3);
    triangle.b.fromArray(vertices, this.#vertexOf(face, last - 1) * 3);
    triangle.c.fromArray(vertices, this.#vertexOf(face, last) * 3);
    return triangle;
  }

  /** How wide a pixel is where the point lies. */
  #pixelWidthAt({ x, y, z }: Vector3): number {
    const { toPixels: m } = this.#surface;
    const depth = m[3] * x + m[7] * y + m[11] * z + m[15];
    const place = (m[0] * x + m[4] * y + m[8] * z + m[12]) / depth;
    return depth / Math.hypot(m[0] - place * m[3], m[4] - place * m[7], m[8] - place * m[11]);
  }
}

/**
 * Faces that show although no pixel has their colour, each with the pixel in which it lies: on a fine figure that is
 * seen as a whole they are most. They continue the surface of a face that was drawn there or beside it.
 */
export function findTinyFaces(surface: DrawnSurface, candidates: Iterable<number>): Map<number, number> {
  const tiny = new TinyFaces(surface);
  const found = new Map<number, number>();
  for (const face of candidates) {
    const pixel = tiny.findPixel(face);
    if (pixel !== undefined) found.set(face, pixel);
  }
  return found;
}
