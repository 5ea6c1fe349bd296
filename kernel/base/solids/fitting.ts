import { GrowingNumbers } from '../growingNumbers';
import { PairTable } from '../pairTable';
import { PointTable } from '../weld';
import { nextCorner, type Triangles } from './triangles';

/** The edges of a piece in order, and which of them have only one triangle. */
interface PieceEdges {
  all: Uint32Array;
  open: Uint32Array;
}

function sortEdges(sides: Uint32Array): PieceEdges {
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

/**
 * Which pieces belong together, as places in the list: those whose open edges meet, and the two sides of one sheet.
 * Points are equal when they agree to `upscale`.
 */
export function findFittingPieces(pieces: readonly Triangles[], upscale: number): number[][] {
  const points = new PointTable();
  const edges = new PairTable();
  const pieceOfOpenEdge = new Map<number, number>();
  const known: PieceEdges[] = [];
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
    const sides = triangles.map((vertex, side) => edges.add(pointOf[vertex], pointOf[triangles[nextCorner(side)]]));
    const { all, open } = sortEdges(sides);
    for (const edge of open) {
      const other = pieceOfOpenEdge.get(edge);
      if (other === undefined) pieceOfOpenEdge.set(edge, piece);
      else if (groupOf[other] !== groupOf[piece]) join(piece, other);
    }
    const twin = known.findIndex((one) => areSame(one.all, all));
    if (twin >= 0) join(piece, twin);
    known.push({ all, open });
  }
  return [...new Set(groupOf)].map((group) => [...groupOf.keys()].filter((piece) => groupOf[piece] === group));
}
