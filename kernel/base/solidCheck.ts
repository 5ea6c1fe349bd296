import { PairTable } from './pairTable';

export interface SolidReport {
  vertices: number;
  faces: number;
  edges: number;
  /** Every edge has two faces, which run along it in opposite directions. */
  closed: boolean;
  /** The faces look outward, that is the volume is positive. */
  outward: boolean;
  volume: number;
}

/** Six times the volume below the triangle: whole numbers stay exact. */
function sixfoldVolume(vertices: ArrayLike<number>, a: number, b: number, c: number): number {
  const [ax, ay, az] = [vertices[a * 3], vertices[a * 3 + 1], vertices[a * 3 + 2]];
  const [bx, by, bz] = [vertices[b * 3], vertices[b * 3 + 1], vertices[b * 3 + 2]];
  const [cx, cy, cz] = [vertices[c * 3], vertices[c * 3 + 1], vertices[c * 3 + 2]];
  return ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx);
}

/** Measures a mesh of triangles and quads (four ids per face, the fourth -1 for a triangle), for tests. */
export function checkSolid(vertices: ArrayLike<number>, faces: ArrayLike<number>): SolidReport {
  const edges = new PairTable();
  const forward: number[] = [];
  const backward: number[] = [];
  let sixfold = 0;
  for (let at = 0; at < faces.length; at += 4) {
    const corners = Array.from({ length: faces[at + 3] < 0 ? 3 : 4 }, (_, corner) => faces[at + corner]);
    for (const [corner, from] of corners.entries()) {
      const to = corners[(corner + 1) % corners.length];
      const edge = edges.add(from, to);
      const side = from < to ? forward : backward;
      side[edge] = (side[edge] ?? 0) + 1;
    }
    sixfold += sixfoldVolume(vertices, corners[0], corners[1], corners[2]);
    if (corners.length === 4) sixfold += sixfoldVolume(vertices, corners[0], corners[2], corners[3]);
  }
  let closed = edges.size > 0;
  for (let edge = 0; edge < edges.size; edge++) closed &&= forward[edge] === 1 && backward[edge] === 1;
  return {
    vertices: vertices.length / 3,
    faces: faces.length / 4,
    edges: edges.size,
    closed,
    outward: sixfold > 0,
    volume: sixfold / 6,
  };
}
