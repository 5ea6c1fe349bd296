import { GrowingNumbers } from '../growingNumbers';
import { PairTable } from '../pairTable';
import { PointTable } from '../weld';
import { enclosedVolume } from './enclosed';
import { weldCorners } from './healing';
import { asOneMesh, nextCorner, previousCorner, type Triangles } from './triangles';

interface Piece {
  place: number;
  /** The points of its triangles. */
  corners: Uint32Array;
  edges: Uint32Array;
}

/** The edges in order, and which of them have only one triangle. */
function sortEdges(sides: Uint32Array): { all: Uint32Array; open: Uint32Array } {
  const sorted = sides.sort();
  const all = new GrowingNumbers(new Uint32Array(sorted.length));
  const open = new GrowingNumbers(new Uint32Array(64));
  for (let at = 0; at < sorted.length; at++) {
    if (sorted[at] === sorted[at - 1]) continue;
    all.push(sorted[at]);
    if (sorted[at] !== sorted[at + 1]) open.push(sorted[at]);
  }
  return { all: all.finish(), open: open.finish() };
}

const areSame = (one: Uint32Array, other: Uint32Array) =>
  one.length === other.length && one.every((edge, at) => edge === other[at]);

/** Whether one of the triangles has these corners, and looks the same way. */
function holdsTriangle(corners: Uint32Array, [a, b, c]: Uint32Array): boolean {
  for (let at = 0; at < corners.length; at++) {
    if (corners[at] === a && corners[nextCorner(at)] === b && corners[previousCorner(at)] === c) return true;
  }
  return false;
}

/**
 * Which pieces belong together, as places in the list: those whose open edges meet, and the two sides of one sheet.
 * A copy of another piece stays alone. Points are equal when they agree to `upscale`.
 */
export function findFittingPieces(pieces: readonly Triangles[], upscale: number): number[][] {
  const points = new PointTable();
  const edges = new PairTable();
  const pieceOfOpenEdge = new Map<number, number>();
  /** By their first edge. */
  const known = new Map<number, Piece[]>();
  const groupOf: number[] = [];
  const join = (piece: number, other: number) => {
    const [from, to] = [groupOf[piece], groupOf[other]];
    for (const [at, group] of groupOf.entries()) if (group === from) groupOf[at] = to;
  };
  for (const [piece, { positions, triangles }] of pieces.entries()) {
    groupOf.push(piece);
    const cellAt = (at: number) => Math.round(positions[at] * upscale);
    const pointOf = new Uint32Array(positions.length / 3).map((_, vertex) =>
      points.add(cellAt(vertex * 3), cellAt(vertex * 3 + 1), cellAt(vertex * 3 + 2)),
    );
    const corners = triangles.map((vertex) => pointOf[vertex]);
    const { all, open } = sortEdges(corners.map((point, side) => edges.add(point, corners[nextCorner(side)])));
    const similar = known.get(all[0]) ?? [];
    const twin = similar.find((one) => areSame(one.edges, all));
    if (twin && holdsTriangle(twin.corners, corners)) continue;
    if (twin) join(piece, twin.place);
    known.set(all[0], [...similar, { place: piece, corners, edges: all }]);
    for (const edge of open) {
      const other = pieceOfOpenEdge.get(edge);
      if (other === undefined) pieceOfOpenEdge.set(edge, piece);
      else if (groupOf[other] !== groupOf[piece]) join(piece, other);
    }
  }
  return [...new Set(groupOf)].map((group) => [...groupOf.keys()].filter((piece) => groupOf[piece] === group));
}

/** Whether the pieces enclose a space together. */
export function closeTogether(pieces: readonly Triangles[]): boolean {
  const { positions, triangles } = asOneMesh(...pieces);
  return enclosedVolume({ positions, triangles: weldCorners(positions, triangles) }) !== 0;
}
