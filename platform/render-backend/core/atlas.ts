import { share } from './sharedArrays';
import type { Triangles } from './triangles';

const MARGIN = 4;
const NONE = -1;

/** Writes the weights of a triangle's second and third corner at a place of the atlas; no numbers, if it has no area there. */
export function weighInAtlas(
  atlasUvs: Float32Array,
  triangle: number,
  s: number,
  t: number,
  weights: { u: number; v: number },
): void {
  const at = triangle * 6;
  const aS = atlasUvs[at + 2] - atlasUvs[at];
  const aT = atlasUvs[at + 3] - atlasUvs[at + 1];
  const bS = atlasUvs[at + 4] - atlasUvs[at];
  const bT = atlasUvs[at + 5] - atlasUvs[at + 1];
  const area = aS * bT - aT * bS || Number.NaN;
  weights.u = ((s - atlasUvs[at]) * bT - (t - atlasUvs[at + 1]) * bS) / area;
  weights.v = (aS * (t - atlasUvs[at + 1]) - aT * (s - atlasUvs[at])) / area;
}

/** The texels in the order of the film: t = 0 is its last row. */
class Texels {
  readonly triangles: Int32Array;
  readonly #uvs: Float32Array;
  readonly #width: number;
  readonly #height: number;
  readonly #weights = { u: 0.5, v: 0.5 };

  constructor(uvs: Float32Array, width: number, height: number) {
    this.triangles = share(Int32Array, width * height).fill(NONE);
    this.#uvs = uvs;
    this.#width = width;
    this.#height = height;
  }

  #columnOf(s: number): number {
    return Math.min(this.#width - 1, Math.max(0, Math.floor(s * this.#width)));
  }

  #rowOf(t: number): number {
    return Math.min(this.#height - 1, Math.max(0, Math.floor((1 - t) * this.#height)));
  }

  #claim(texel: number, triangle: number, s: number, t: number): void {
    if (this.triangles[texel] !== NONE) return;
    weighInAtlas(this.#uvs, triangle, s, t, this.#weights);
    const { u, v } = this.#weights;
    if (u >= -1e-6 && v >= -1e-6 && u + v <= 1 + 1e-6) this.triangles[texel] = triangle;
  }

  cover(triangle: number): void {
    const uvs = this.#uvs;
    const at = triangle * 6;
    const left = this.#columnOf(Math.min(uvs[at], uvs[at + 2], uvs[at + 4]));
    const right = this.#columnOf(Math.max(uvs[at], uvs[at + 2], uvs[at + 4]));
    const lastRow = this.#rowOf(Math.min(uvs[at + 1], uvs[at + 3], uvs[at + 5]));
    for (let row = this.#rowOf(Math.max(uvs[at + 1], uvs[at + 3], uvs[at + 5])); row <= lastRow; row++) {
      for (let column = left; column <= right; column++) {
        this.#claim(row * this.#width + column, triangle, (column + 0.5) / this.#width, 1 - (row + 0.5) / this.#height);
      }
    }
  }

  /** An island smaller than a texel covers no texel's centre, and still needs its colour. */
  coverMiddle(triangle: number): void {
    const uvs = this.#uvs;
    const s = (uvs[triangle * 6] + uvs[triangle * 6 + 2] + uvs[triangle * 6 + 4]) / 3;
    const t = (uvs[triangle * 6 + 1] + uvs[triangle * 6 + 3] + uvs[triangle * 6 + 5]) / 3;
    this.#claim(this.#rowOf(t) * this.#width + this.#columnOf(s), triangle, s, t);
  }

  /** Widens every island by a texel, first along the rows and then along the columns. */
  widen(): void {
    const { triangles } = this;
    const width = this.#width;
    let before = triangles.slice();
    for (let texel = 0; texel < before.length; texel++) {
      if (before[texel] !== NONE) continue;
      const column = texel % width;
      triangles[texel] = Math.max(column > 0 ? before[texel - 1] : NONE, column < width - 1 ? before[texel + 1] : NONE);
    }
    before = triangles.slice();
    for (let texel = 0; texel < before.length; texel++) {
      if (before[texel] !== NONE) continue;
      const below = texel >= width ? before[texel - width] : NONE;
      triangles[texel] = Math.max(below, texel + width < before.length ? before[texel + width] : NONE);
    }
  }
}

/** The triangle that each texel of a baked film shows, or -1. Of overlapping triangles the first wins. */
export function findTexelTriangles({ count, atlasUvs }: Triangles, width: number, height: number): Int32Array {
  const texels = new Texels(atlasUvs, width, height);
  if (atlasUvs.length === 0) return texels.triangles;
  for (let triangle = 0; triangle < count; triangle++) texels.cover(triangle);
  for (let triangle = 0; triangle < count; triangle++) texels.coverMiddle(triangle);
  for (let ring = 0; ring < MARGIN; ring++) texels.widen();
  return texels.triangles;
}
