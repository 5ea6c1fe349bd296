import { countCornerFaces } from './cornerPatch';
import type { FlatPatches } from './flatPatches';

/** More would hold up the page for many seconds, on a ball of many faces for minutes. */
const MOST_FACES = 300_000;
/** From here on the bevels at a vertex leave a gap between them. */
export const BEVELS_OF_A_CORNER = 3;

/** As many of the segments that were asked for as the page can take. */
export function limitSegments({ edgeTable }: FlatPatches, isBevelled: Uint8Array, segments: number): number {
  const bevelsAt = new Map<number, number>();
  let bevels = 0;
  for (const [edge, flag] of isBevelled.entries()) {
    if (!flag) continue;
    bevels++;
    for (const vertex of [edgeTable.low(edge), edgeTable.high(edge)])
      bevelsAt.set(vertex, (bevelsAt.get(vertex) ?? 0) + 1);
  }
  const corners = [...bevelsAt.values()].filter((amount) => amount >= BEVELS_OF_A_CORNER);
  const countFaces = (level: number) =>
    corners.reduce((sum, amount) => sum + countCornerFaces(amount * level), bevels * level);
  let most = segments;
  while (most > 1 && countFaces(most) > MOST_FACES) most--;
  return most;
}
