import { Vector3 } from 'three';
import type { IndexTriple } from './triangulate';

/** The time grows with the third power of the corners: this many take a few tenths of a second. */
export const MOST_CORNERS = 400;

const along = new Vector3();
const across = new Vector3();

const areaOf = (a: Vector3, b: Vector3, c: Vector3) => along.subVectors(b, a).cross(across.subVectors(c, a)).length();

/**
 * Triangles over a bent rim that crosses itself from wherever one looks: those that have the least surface together.
 * They run as the rim does; none for rims with too many corners.
 */
export function spanRim(rim: readonly Vector3[]): IndexTriple[] {
  const count = rim.length;
  if (count < 3 || count > MOST_CORNERS) return [];
  /** For the part of the rim from one corner to another: its least surface, and the corner that the last triangle has. */
  const surfaces = new Float64Array(count * count);
  const tips = new Uint16Array(count * count);
  for (let length = 2; length < count; length++) {
    for (let from = 0; from + length < count; from++) {
      const to = from + length;
      let least = Number.POSITIVE_INFINITY;
      for (let tip = from + 1; tip < to; tip++) {
        const surface =
          surfaces[from * count + tip] + surfaces[tip * count + to] + areaOf(rim[from], rim[tip], rim[to]);
        if (surface >= least) continue;
        least = surface;
        tips[from * count + to] = tip;
      }
      surfaces[from * count + to] = least;
    }
  }
  const triangles: IndexTriple[] = [];
  const parts = [[0, count - 1]];
  for (let part = parts.pop(); part; part = parts.pop()) {
    const [from, to] = part;
    if (to - from < 2) continue;
    const tip = tips[from * count + to];
    triangles.push([from, tip, to]);
    parts.push([from, tip], [tip, to]);
  }
  return triangles;
}
