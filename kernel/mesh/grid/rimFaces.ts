import type { Geometry } from '../../geometry/contracts';
import { readVertex } from '../../geometry/meshElements';

/**
 * The face whose part and material go on to what closes a loop: of the material that most of the loop runs along, the
 * first.
 */
export function findFaceToContinue(
  geometry: Geometry,
  loop: readonly number[],
  faceBeside: (from: number, to: number) => number | undefined,
): number {
  const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
  const lengths = new Map<number, { face: number; length: number }>();
  for (const [at, from] of loop.entries()) {
    const to = loop[(at + 1) % loop.length];
    const face = faceBeside(from, to);
    if (face === undefined) continue;
    const slot = slots?.[face] ?? 0;
    const { face: first, length } = lengths.get(slot) ?? { face, length: 0 };
    const side = readVertex(geometry, from).distanceTo(readVertex(geometry, to));
    lengths.set(slot, { face: first, length: length + side });
  }
  const [longest] = [...lengths.values()].sort((one, other) => other.length - one.length);
  return longest?.face ?? 0;
}
