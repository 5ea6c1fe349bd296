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
  const edges = new PairTable(faces.length / 2);
  /** Per edge, how many faces run along it towards the higher id, and how many towards the lower one. */
  const uses = new Uint32Array(faces.length * 2);
  let sixfold = 0;
  for (let at = 0; at < faces.length; at += 4) {
    const corners = faces[at + 3] < 0 ? 3 : 4;
    for (let corner = 0; corner < corners; corner++) {
      const from = faces[at + corner];
      const to = faces[at + ((corner + 1) % corners)];
      uses[edges.add(from, to) * 2 + (from < to ? 0 : 1)]++;
    }
    sixfold += sixfoldVolume(vertices, faces[at], faces[at + 1], faces[at + 2]);
    if (corners === 4) sixfold += sixfoldVolume(vertices, faces[at], faces[at + 2], faces[at + 3]);
  }
  const closed = edges.size > 0 && uses.subarray(0, edges.size * 2).every((count) => count === 1);
  return {
    vertices: vertices.length / 3,
    faces: faces.length / 4,
    edges: edges.size,
    closed,
    outward: sixfold > 0,
    volume: sixfold / 6,
  };
}
