import { countUp } from '../../base/sorting';
import type { Geometry } from '../../geometry/contracts';
import { cornerCountOf, NO_ID } from '../../geometry/layout';
import { cornersLeft } from '../../mesh/duplicates';

/** Per vertex the first one that sides without a length lead to; nothing when all sides have one. */
function findStandIns(geometry: Geometry, noLength: number): Uint32Array | undefined {
  const [faces, vertices] = [geometry.getFaces(), geometry.getVertices()];
  let standIns: Uint32Array | undefined;
  const find = (vertex: number): number => {
    let found = vertex;
    // Shortens the way for the next one: rows may be long.
    while (standIns && standIns[found] !== found) found = standIns[found] = standIns[standIns[found]];
    return found;
  };
  const isSamePlace = (a: number, b: number) =>
    Math.abs(vertices[a] - vertices[b]) <= noLength &&
    Math.abs(vertices[a + 1] - vertices[b + 1]) <= noLength &&
    Math.abs(vertices[a + 2] - vertices[b + 2]) <= noLength;
  for (let face = 0; face < geometry.getFaceAmount(); face++) {
    const corners = cornerCountOf(faces, face);
    for (let corner = 0; corner < corners; corner++) {
      const [a, b] = [faces[face * 4 + corner], faces[face * 4 + ((corner + 1) % corners)]];
      if (a === b || !isSamePlace(a * 3, b * 3)) continue;
      standIns ??= countUp(geometry.getVertexAmount());
      const [one, other] = [find(a), find(b)];
      standIns[Math.max(one, other)] = Math.min(one, other);
    }
  }
  return standIns?.map(find);
}

/**
 * The faces without the seams that stay where rows of them were pressed flat, so that what lies beside a seam meets.
 * A face that is all seam keeps its number, with one vertex for its corners.
 */
export function closeSeams(geometry: Geometry, noLength: number): { faces: Int32Array; standIns?: Uint32Array } {
  const faces = geometry.getFaces();
  const standIns = findStandIns(geometry, noLength);
  if (!standIns) return { faces };
  const closed = faces.map((vertex) => (vertex < 0 ? vertex : standIns[vertex]));
  for (let at = 0; at < closed.length; at += 4) {
    const [a, b, c, d] = closed.subarray(at, at + 4);
    // A triangle is a quad whose last corner has met the first.
    const left = cornersLeft(a, b, c, d < 0 ? a : d);
    if (left.length === 4) continue;
    const [first, second, third] = left.length > 0 ? left.map((corner) => closed[at + corner]) : [a, a, a];
    closed.set([first, second, third, NO_ID], at);
  }
  return { faces: closed, standIns };
}
