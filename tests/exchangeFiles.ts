import { BoxGeometry, type BufferGeometry } from 'three';
import type { ModelMesh } from '../libs/assimp/core/model';
import { writeBinaryStl } from '../libs/assimp/core/writers/writeStl';
import { type TriangleMessage, unpackTriangles } from '../libs/native/geometry';

/** A box of 10 by 20 by 30 mm around the origin. */
export const makeBox = (): BufferGeometry => new BoxGeometry(10, 20, 30);

export const toModelMesh = ({ attributes, index }: BufferGeometry, name = 'Box'): ModelMesh => ({
  name,
  positions: attributes['position'].array as Float32Array,
  index: index ? Uint32Array.from(index.array) : undefined,
});

export const makeBoxStl = (): Uint8Array<ArrayBuffer> => writeBinaryStl({ meshes: [toModelMesh(makeBox())] });

/** Counts and measures what a geometry module answers. */
export function solidFacts(message: TriangleMessage): { faces: number; volume: number; isClosed: boolean } {
  const { index, attributes } = unpackTriangles(message);
  const p = attributes['position'].array;
  const ids = index?.array ?? [];
  const sides = new Set<string>();
  let volume = 0;
  for (let at = 0; at < ids.length; at += 3) {
    const [a, b, c] = [ids[at], ids[at + 1], ids[at + 2]];
    for (const side of [`${a} ${b}`, `${b} ${c}`, `${c} ${a}`]) sides.add(side);
    const [i, j, k] = [a * 3, b * 3, c * 3];
    volume += p[i] * (p[j + 1] * p[k + 2] - p[j + 2] * p[k + 1]) - p[i + 1] * (p[j] * p[k + 2] - p[j + 2] * p[k]);
    volume += p[i + 2] * (p[j] * p[k + 1] - p[j + 1] * p[k]);
  }
  const isClosed =
    sides.size === ids.length && [...sides].every((side) => sides.has(side.split(' ').reverse().join(' ')));
  return { faces: ids.length / 3, volume: volume / 6, isClosed };
}
