/** Below this share of its squared perimeter the area of a triangle is none. */
const FLAT = 1e-9;

/** Twice the area that the corners span, as a vector along their normal. */
function findAreaVector(positions: Float64Array, corners: ArrayLike<number>): number[] {
  const area = [0, 0, 0];
  for (let corner = 0; corner < corners.length; corner++) {
    const [a, b] = [corners[corner] * 3, corners[(corner + 1) % corners.length] * 3];
    for (let axis = 0; axis < 3; axis++) {
      const [u, v] = [(axis + 1) % 3, (axis + 2) % 3];
      area[axis] += positions[a + u] * positions[b + v] - positions[a + v] * positions[b + u];
    }
  }
  return area;
}

/** A polygon that loses one corner after the other. */
class ShrinkingPolygon {
  readonly #loop: number[];
  readonly #normal: number[];
  readonly #rates: number[];

  constructor(
    private readonly positions: Float64Array,
    polygon: ArrayLike<number>,
  ) {
    this.#loop = Array.from(polygon);
    this.#normal = findAreaVector(positions, this.#loop);
    this.#rates = this.#loop.map((_, corner) => this.#rate(this.#ear(corner)));
  }

  get size(): number {
    return this.#loop.length;
  }

  /** Takes the best shaped corner off, of those that leave a polygon with an area. */
  cutEar(): number[] {
    const order = [...this.#rates.keys()].sort((a, b) => this.#rates[b] - this.#rates[a]);
    const best = order.find((corner) => this.#rates[corner] > FLAT && this.#mayCut(corner)) ?? order[0];
    const ear = this.#ear(best);
    this.#loop.splice(best, 1);
    this.#rates.splice(best, 1);
    for (const corner of [best % this.size, (best + this.size - 1) % this.size]) {
      this.#rates[corner] = this.#rate(this.#ear(corner));
    }
    return ear;
  }

  #ear(corner: number): number[] {
    const loop = this.#loop;
    return [loop[(corner + loop.length - 1) % loop.length], loop[corner], loop[(corner + 1) % loop.length]];
  }

  #mayCut(corner: number): boolean {
    const [before, tip, after] = this.#ear(corner);
    const rest = this.#loop.filter((vertex) => vertex !== tip);
    const [place, count] = [rest.indexOf(after), rest.length];
    const first = rest[(place + count - 2) % count];
    const last = rest[(place + 1) % count];
    const leavesArea =
      this.#rate([first, before, after]) > FLAT ||
      this.#rate([before, after, last]) > FLAT ||
      this.#rates.some((rate, at) => rate > FLAT && ![before, tip, after].includes(this.#loop[at]));
    return leavesArea && !rest.some((vertex) => vertex !== before && vertex !== after && this.#holds(corner, vertex));
  }

  #holds(corner: number, vertex: number): boolean {
    const [a, b, c] = this.#ear(corner);
    return this.#rate([a, b, vertex]) > FLAT && this.#rate([b, c, vertex]) > FLAT && this.#rate([c, a, vertex]) > FLAT;
  }

  /** The area over the squared sides; negative for a triangle that looks backwards. */
  #rate(triangle: readonly number[]): number {
    const { positions } = this;
    const area = findAreaVector(positions, triangle);
    const [x, y, z] = this.#normal;
    let squares = 0;
    for (let side = 0; side < 3; side++) {
      const [a, b] = [triangle[side] * 3, triangle[(side + 1) % 3] * 3];
      for (let axis = 0; axis < 3; axis++) squares += (positions[a + axis] - positions[b + axis]) ** 2;
    }
    return (area[0] * x + area[1] * y + area[2] * z) / (squares * Math.hypot(x, y, z) || 1);
  }
}

/** Cuts a polygon into triangles; points on its straight sides never give one without an area. */
export function splitPolygon(positions: Float64Array, polygon: ArrayLike<number>): number[][] {
  const rest = new ShrinkingPolygon(positions, polygon);
  const triangles: number[][] = [];
  while (rest.size >= 3) triangles.push(rest.cutEar());
  return triangles;
}
