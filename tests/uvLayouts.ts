import type { BufferGeometry } from 'three';
import { mergeVertices } from 'three/addons/utils/BufferGeometryUtils.js';

const SIDE = 1024;

/** What becomes of the unit square under the triangles, of which each has six numbers. */
export function measureLayout(uvs: ArrayLike<number>) {
  const hits = new Uint8Array(SIDE * SIDE);
  let mirrored = 0;
  let outside = 0;
  for (let at = 0; at < uvs.length; at += 6) {
    const [au, av, bu, bv, cu, cv] = Array.from({ length: 6 }, (_, slot) => uvs[at + slot] * SIDE);
    const area = (bu - au) * (cv - av) - (cu - au) * (bv - av);
    if (area < 0) mirrored++;
    const [low, high] = [Math.min(au, av, bu, bv, cu, cv), Math.max(au, av, bu, bv, cu, cv)];
    if (low < -1e-3 || high > SIDE + 1e-3) outside++;
    const isLeftOf = (u: number, v: number, fromU: number, fromV: number, toU: number, toV: number) =>
      ((toU - fromU) * (v - fromV) - (u - fromU) * (toV - fromV)) * Math.sign(area) > 0;
    for (let y = Math.max(0, Math.floor(Math.min(av, bv, cv))); y < Math.min(SIDE, Math.max(av, bv, cv)); y++) {
      for (let x = Math.max(0, Math.floor(Math.min(au, bu, cu))); x < Math.min(SIDE, Math.max(au, bu, cu)); x++) {
        const [u, v] = [x + 0.5, y + 0.5];
        if (isLeftOf(u, v, au, av, bu, bv) && isLeftOf(u, v, bu, bv, cu, cv) && isLeftOf(u, v, cu, cv, au, av))
          hits[y * SIDE + x]++;
      }
    }
  }
  const covered = hits.reduce((count, times) => count + (times > 0 ? 1 : 0), 0);
  const overlapping = hits.reduce((count, times) => count + (times > 1 ? 1 : 0), 0);
  return { mirrored, outside, covered: covered / hits.length, overlapping };
}

/** The corners of the quads (a, b, c, d) as triangles (a, b, c) and (a, c, d). */
export const fanQuads = (quads: readonly number[][]): Uint32Array =>
  Uint32Array.from(quads.flatMap(([a, b, c, d]) => [a, b, c, a, c, d]));

/** A closed ring with a bumpy surface, all of quads. */
export function makeBumpyRing(around = 100, across = 50) {
  const positions: number[] = [];
  const quads: number[][] = [];
  const idOf = (i: number, j: number) => (i % around) * across + (j % across);
  for (let i = 0; i < around; i++) {
    for (let j = 0; j < across; j++) {
      const [u, v] = [(i / around) * 2 * Math.PI, (j / across) * 2 * Math.PI];
      const tube = 15 + 4 * Math.sin(7 * u) * Math.sin(5 * v);
      const out = 40 + tube * Math.cos(v);
      positions.push(out * Math.cos(u), tube * Math.sin(v), out * Math.sin(u));
      quads.push([idOf(i, j), idOf(i, j + 1), idOf(i + 1, j + 1), idOf(i + 1, j)]);
    }
  }
  return { positions: Float64Array.from(positions), quads, triangles: fanQuads(quads) };
}

/** A shape of the drawing library with one vertex per place, and without triangles that have no area. */
export function weldShape(shape: BufferGeometry) {
  shape.deleteAttribute('normal');
  shape.deleteAttribute('uv');
  const welded = mergeVertices(shape, 1e-4);
  const index = Array.from(welded.index?.array ?? []);
  const triangles: number[] = [];
  for (let at = 0; at < index.length; at += 3) {
    const corners = index.slice(at, at + 3);
    if (new Set(corners).size === 3) triangles.push(...corners);
  }
  return { positions: Float64Array.from(welded.attributes['position'].array), triangles: Uint32Array.from(triangles) };
}
