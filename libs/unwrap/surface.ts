import { PairTable } from '../../kernel/base/pairTable';
import { nextCorner, previousCorner, triangleOf } from '../../kernel/base/solids/triangles';
import type { UnwrapInput } from './texts';

/**
 * A surface that is being cut open. A corner is a place in the list of triangles; it also stands for the side that leads
 * from it to the next. Where a side has no opposite the surface is open.
 */
export interface Surface {
  readonly positions: Float64Array;
  /** The vertex of the mesh at each corner. */
  readonly corners: Uint32Array;
  /** The side that runs against each side; -1 at the border. */
  readonly opposite: Int32Array;
  /** 1 for a side between the two triangles of a quad, which is never cut. */
  readonly isDiagonal: Uint8Array;
  /** For each triangle its number in the mesh. */
  readonly triangleIds: Uint32Array;
}

export const triangleCount = ({ corners }: Surface): number => corners.length / 3;

/** The two triangles of a quad follow each other as (a, b, c) and (c, d, a); answers the side of the first between them. */
function findDiagonal(corners: Uint32Array, triangle: number): number {
  const at = triangle * 3;
  const isQuad = at + 5 < corners.length && corners[at] === corners[at + 5] && corners[at + 2] === corners[at + 3];
  return isQuad ? at + 2 : -1;
}

/** Doubled and third faces at an edge, and faces that run against each other, are left apart. */
export function buildSurface({ positions, triangles: corners, seams }: UnwrapInput): Surface {
  const edges = new PairTable(corners.length / 2 + seams.length);
  for (let at = 0; at < seams.length; at += 2) edges.add(seams[at], seams[at + 1]);
  const seamCount = edges.size;
  const firstSides = new Int32Array(corners.length + seamCount).fill(-1);
  const opposite = new Int32Array(corners.length).fill(-1);
  const isDiagonal = new Uint8Array(corners.length);
  for (let triangle = 0; triangle * 3 < corners.length; triangle++) {
    const side = findDiagonal(corners, triangle);
    if (side < 0 || isDiagonal[triangle * 3 + 2]) continue;
    // Two triangles that are faces of their own can look like a quad; only between those can a seam run.
    if (edges.find(corners[side], corners[nextCorner(side)]) >= 0) continue;
    const partner = side + 3;
    isDiagonal[side] = 1;
    isDiagonal[partner] = 1;
    opposite[side] = partner;
    opposite[partner] = side;
  }
  for (let side = 0; side < corners.length; side++) {
    const end = corners[nextCorner(side)];
    if (isDiagonal[side]) continue;
    const edge = edges.add(corners[side], end);
    const other = firstSides[edge];
    if (other < 0) firstSides[edge] = side;
    else if (edge >= seamCount && opposite[other] < 0 && corners[other] === end) {
      opposite[other] = side;
      opposite[side] = other;
    }
  }
  const triangleIds = Uint32Array.from({ length: corners.length / 3 }, (_, triangle) => triangle);
  return { positions, corners, opposite, isDiagonal, triangleIds };
}

/** The corners that meet in one place of the surface as it is now cut. */
export interface Vertices {
  count: number;
  /** For each corner the vertex that it belongs to. */
  ofCorner: Uint32Array;
  /** Where the corners of each vertex begin in `corners`. */
  starts: Uint32Array;
  /** In order round the vertex; at the border from one end to the other. */
  corners: Uint32Array;
  /** 1 for a vertex at the border. */
  isBorder: Uint8Array;
}

const NONE = 0xffffffff;

export function findVertices({ corners, opposite }: Surface): Vertices {
  const ofCorner = new Uint32Array(corners.length).fill(NONE);
  const starts = new Uint32Array(corners.length + 1);
  const sorted = new Uint32Array(corners.length);
  const isBorder = new Uint8Array(corners.length);
  let count = 0;
  let filled = 0;
  for (let first = 0; first < corners.length; first++) {
    if (ofCorner[first] !== NONE) continue;
    let start = first;
    for (let side = opposite[start]; side >= 0; side = opposite[start]) {
      start = nextCorner(side);
      if (start === first) break;
    }
    isBorder[count] = opposite[start] < 0 ? 1 : 0;
    for (let corner = start; corner >= 0 && ofCorner[corner] === NONE; corner = opposite[previousCorner(corner)]) {
      ofCorner[corner] = count;
      sorted[filled++] = corner;
    }
    starts[++count] = filled;
  }
  return { count, ofCorner, starts: starts.slice(0, count + 1), corners: sorted, isBorder: isBorder.slice(0, count) };
}

export function cutSides({ opposite }: Surface, sides: Iterable<number>): void {
  for (const side of sides) {
    const other = opposite[side];
    opposite[side] = -1;
    if (other >= 0) opposite[other] = -1;
  }
}

/** Part of a surface as one of its own; sides towards the rest become border. `partOf` names each triangle's part. */
export function extractPart(surface: Surface, triangles: readonly number[], partOf: Int32Array): Surface {
  const corners = new Uint32Array(triangles.length * 3);
  const opposite = new Int32Array(corners.length).fill(-1);
  const isDiagonal = new Uint8Array(corners.length);
  const oldToNew = new Map(triangles.map((triangle, place) => [triangle, place]));
  for (const [place, triangle] of triangles.entries()) {
    for (let slot = 0; slot < 3; slot++) {
      const [side, own] = [triangle * 3 + slot, place * 3 + slot];
      corners[own] = surface.corners[side];
      isDiagonal[own] = surface.isDiagonal[side];
      const other = surface.opposite[side];
      if (other < 0 || partOf[triangleOf(other)] !== partOf[triangle]) continue;
      opposite[own] = (oldToNew.get(triangleOf(other)) ?? 0) * 3 + (other % 3);
    }
  }
  const triangleIds = Uint32Array.from(triangles, (triangle) => surface.triangleIds[triangle]);
  return { positions: surface.positions, corners, opposite, isDiagonal, triangleIds };
}

/** The triangles that hang together, each list in the order in which they are reached from its first. */
export function findParts(surface: Surface): { parts: number[][]; partOf: Int32Array } {
  const partOf = new Int32Array(triangleCount(surface)).fill(-1);
  const parts: number[][] = [];
  for (let first = 0; first < partOf.length; first++) {
    if (partOf[first] >= 0) continue;
    const reached = [first];
    partOf[first] = parts.length;
    for (let at = 0; at < reached.length; at++) {
      for (let side = reached[at] * 3; side < reached[at] * 3 + 3; side++) {
        const other = surface.opposite[side];
        if (other < 0 || partOf[triangleOf(other)] >= 0) continue;
        partOf[triangleOf(other)] = parts.length;
        reached.push(triangleOf(other));
      }
    }
    parts.push(reached);
  }
  return { parts, partOf };
}

export function splitIntoParts(surface: Surface): Surface[] {
  const { parts, partOf } = findParts(surface);
  return parts.length === 1 ? [surface] : parts.map((triangles) => extractPart(surface, triangles, partOf));
}

/** Each border as its sides, in order; the borders by their length, the longest first. */
export function findBorders(surface: Surface, { ofCorner, starts, corners }: Vertices): number[][] {
  const { opposite } = surface;
  const isSeen = new Uint8Array(opposite.length);
  const borders: { sides: number[]; length: number }[] = [];
  for (let first = 0; first < opposite.length; first++) {
    if (opposite[first] >= 0 || isSeen[first]) continue;
    const sides: number[] = [];
    let length = 0;
    for (let side = first; !isSeen[side]; side = corners[starts[ofCorner[nextCorner(side)]]]) {
      isSeen[side] = 1;
      sides.push(side);
      length += lengthOfSide(surface, side);
    }
    borders.push({ sides, length });
  }
  return borders.sort((one, other) => other.length - one.length).map(({ sides }) => sides);
}

export function lengthOfSide({ positions, corners }: Surface, side: number): number {
  const [a, b] = [corners[side] * 3, corners[nextCorner(side)] * 3];
  return Math.hypot(
    positions[a] - positions[b],
    positions[a + 1] - positions[b + 1],
    positions[a + 2] - positions[b + 2],
  );
}
