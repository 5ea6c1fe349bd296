import { GrowingNumbers } from '../growingNumbers';
import type { Steps } from '../slices';
import { squaredDistance } from '../solids/triangles';
import type { Band } from './band';
import type { BitGrid } from './bitGrid';

/** The two corners of each of a cell's twelve edges; the first three edges leave corner 0 along x, y and z. */
export const CUBE_EDGES: readonly number[] = [0, 1, 2, 3, 4, 5, 6].flatMap((corner) =>
  [1, 2, 4].filter((bit) => (corner & bit) === 0).flatMap((bit) => [corner, corner | bit]),
);

/** For each mask of corners, one bit for every edge with exactly one corner in it. */
export const EDGE_TABLE = Uint16Array.from({ length: 256 }, (_, mask) => {
  let edges = 0;
  for (let edge = 0; edge < 12; edge++)
    edges |= (((mask >> CUBE_EDGES[edge * 2]) ^ (mask >> CUBE_EDGES[edge * 2 + 1])) & 1) << edge;
  return edges;
});

/** No crossing comes nearer to a grid point, in steps: the vertices of neighbouring cells never fall together. */
export const CLEARANCE = 0.005;

/** Writes where the vertex of a crossed cell lies, from 0 to 1 within it; `offset` comes as zeros. */
export type VertexPlacer = (x: number, y: number, z: number, mask: number, offset: Float64Array) => void;

export interface Net {
  vertices: Float64Array;
  /** Four vertices each, looking outward. */
  quads: Int32Array;
}

/** How the numbers of the grid points become places. */
interface NetFrame {
  origin: readonly number[];
  scale: readonly number[];
}

/** One vertex for each cell that the surface crosses, one quad for each crossed edge of the grid. */
export function* castNet(inside: BitGrid, { origin, scale }: NetFrame, place: VertexPlacer): Steps<Net> {
  const [width, depth, height] = inside.dims;
  const vertices = new GrowingNumbers(new Float64Array(0));
  const quads = new GrowingNumbers(new Int32Array(0));
  const cellToVertex = new Int32Array(width * depth * 2);
  const offset = new Float64Array(3);
  const cell = new Int32Array(3);
  const backSteps = Int32Array.of(1, width, 0);

  function addCell(x: number, y: number, z: number): void {
    const mask = inside.maskAt(x, y, z);
    const at = x + y * width + (z & 1) * width * depth;
    cell[0] = x;
    cell[1] = y;
    cell[2] = z;
    cellToVertex[at] = vertices.length / 3;
    place(x, y, z, mask, offset.fill(0));
    for (let axis = 0; axis < 3; axis++) vertices.push((cell[axis] + offset[axis]) * scale[axis] + origin[axis]);
    for (let axis = 0; axis < 3; axis++) {
      const p = (axis + (mask & 1 ? 1 : 2)) % 3;
      const q = 3 - axis - p;
      if (((EDGE_TABLE[mask] >> axis) & 1) === 0 || cell[p] === 0 || cell[q] === 0) continue;
      quads.push(cellToVertex[at]);
      quads.push(cellToVertex[at - backSteps[p]]);
      quads.push(cellToVertex[at - backSteps[p] - backSteps[q]]);
      quads.push(cellToVertex[at - backSteps[q]]);
    }
  }

  for (let z = 0; z < height - 1; z++) {
    // Only two layers are kept, each in the half that the one before the last has left.
    backSteps[2] = (z & 1 ? 1 : -1) * width * depth;
    inside.forEachMixedCell(z, (x, y) => addCell(x, y, z));
    yield;
  }
  return { vertices: vertices.finish(), quads: quads.finish() };
}

/** The mean of the places where the distance changes its sign along the cell's edges. */
export function placeByDistances(band: Band): VertexPlacer {
  return (x, y, z, mask, offset) => {
    const distanceAt = (corner: number) =>
      Math.min(Math.max(band.distanceAt(x + (corner & 1), y + ((corner >> 1) & 1), z + (corner >> 2)), CLEARANCE), 1);
    let count = 0;
    for (let edge = 0; edge < 12; edge++) {
      if (((EDGE_TABLE[mask] >> edge) & 1) === 0) continue;
      const from = CUBE_EDGES[edge * 2];
      const to = CUBE_EDGES[edge * 2 + 1];
      const share = distanceAt(from) / (distanceAt(from) + distanceAt(to));
      for (let axis = 0; axis < 3; axis++) offset[axis] += ((from ^ to) >> axis) & 1 ? share : (from >> axis) & 1;
      count++;
    }
    for (let axis = 0; axis < 3; axis++) offset[axis] /= count;
  };
}

/** Each quad along its shorter diagonal. */
export function splitQuads({ vertices, quads }: Net): Uint32Array {
  const triangles = new Uint32Array((quads.length / 4) * 6);
  const order = [0, 1, 2, 0, 2, 3];
  for (let at = 0; at < quads.length; at += 4) {
    const turn = Number(
      squaredDistance(vertices, quads[at + 1], quads[at + 3]) < squaredDistance(vertices, quads[at], quads[at + 2]),
    );
    for (let corner = 0; corner < 6; corner++)
      triangles[(at / 4) * 6 + corner] = quads[at + ((order[corner] + turn) % 4)];
  }
  return triangles;
}
