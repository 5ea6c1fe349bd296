import { Vector3 } from 'three';
import { extendArray } from '../arrays';
import { meanOver } from './loops';
import { joinSides, type Stitched } from './stitching';
import { squaredDistance, triangleOf } from './triangles';

/** A fan that takes this many times the surface that its rim spans lies beside the hole, not over it. */
const FOLDED = 12;

/** Whether the rim is so long and bent that a fan from its centre would fold over the faces beside it. */
export function isBentGap(positions: Float64Array, rim: readonly number[]): boolean {
  const centre = new Vector3(...meanOver(positions, rim));
  const spokes = rim.map((vertex) => new Vector3().fromArray(positions, vertex * 3).sub(centre));
  const span = new Vector3();
  const normal = new Vector3();
  let surface = 0;
  for (const [at, spoke] of spokes.entries()) {
    normal.crossVectors(spoke, spokes[(at + 1) % spokes.length]);
    span.add(normal);
    surface += normal.length();
  }
  return surface > FOLDED * span.length();
}

/** Where the two sides of a gap meet: the corner at which its rim turns back most sharply. */
function findEnd(positions: Float64Array, rim: readonly number[]): number {
  const ways = rim.map((vertex, at) => {
    const next = new Vector3().fromArray(positions, rim[(at + 1) % rim.length] * 3);
    return next.sub(new Vector3().fromArray(positions, vertex * 3)).normalize();
  });
  const straightness = ways.map((way, at) => way.dot(ways[(at + ways.length - 1) % ways.length]));
  return straightness.reduce((end, value, at) => (value < straightness[end] ? at : end), 0);
}

/** Draws each gap shut from one end like a zip. Each triangle counts as a piece of the one whose side it closes. */
export function addStrips(mesh: Stitched, gaps: readonly number[][]): Stitched {
  const { positions } = mesh;
  const added = gaps.reduce((sum, gap) => sum + gap.length - 2, 0);
  const triangles = extendArray(mesh.triangles, added * 3);
  const opposite = extendArray(mesh.opposite, added * 3);
  const sources = extendArray(mesh.sources, added);
  let first = mesh.triangles.length;
  for (const gap of gaps) {
    const sideAt = (place: number) => gap[(place + gap.length) % gap.length];
    const vertexAt = (place: number) => triangles[sideAt(place)];
    let from = findEnd(
      positions,
      gap.map((side) => triangles[side]),
    );
    let to = from + 1;
    let open = sideAt(from);
    for (; to - from < gap.length - 1; first += 3) {
      const ahead = squaredDistance(positions, vertexAt(from), vertexAt(to + 1));
      const isAhead = ahead < squaredDistance(positions, vertexAt(from - 1), vertexAt(to));
      const closed = sideAt(isAhead ? to : from - 1);
      triangles.set([vertexAt(to), vertexAt(from), vertexAt(isAhead ? to + 1 : from - 1)], first);
      sources[triangleOf(first)] = sources[triangleOf(closed)];
      joinSides(opposite, first, open);
      joinSides(opposite, isAhead ? first + 2 : first + 1, closed);
      open = isAhead ? first + 1 : first + 2;
      if (isAhead) to++;
      else from--;
    }
    joinSides(opposite, open, sideAt(to));
  }
  return { positions, triangles, sources, opposite };
}
