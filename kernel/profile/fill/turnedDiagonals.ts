import type { IndexTriple } from './triangulate';

type PairTest = (a: number, b: number) => boolean;

const sidesOf = ([a, b, c]: IndexTriple): [from: number, to: number, tip: number][] => [
  [a, b, c],
  [b, c, a],
  [c, a, b],
];
const nameSide = (from: number, to: number) => from * 2 ** 26 + to;

/** Pairs of triangles get their other diagonal for as long as one is wanted; `tip` and `far` lie beside the old one. */
export function turnDiagonals(
  triangles: IndexTriple[],
  isWanted: (from: number, to: number, tip: number, far: number) => boolean,
): void {
  const owners = new Map<number, number>();
  const enter = (triangle: number) => {
    for (const [from, to] of sidesOf(triangles[triangle])) owners.set(nameSide(from, to), triangle);
  };
  const turnOne = (triangle: number): boolean => {
    for (const [from, to, tip] of sidesOf(triangles[triangle])) {
      const beyond = owners.get(nameSide(to, from));
      if (beyond === undefined) continue;
      const far = triangles[beyond].find((vertex) => vertex !== from && vertex !== to);
      if (far === undefined || far === tip || !isWanted(from, to, tip, far)) continue;
      if (owners.has(nameSide(tip, far)) || owners.has(nameSide(far, tip))) continue;
      owners.delete(nameSide(from, to));
      owners.delete(nameSide(to, from));
      triangles[triangle] = [from, far, tip];
      triangles[beyond] = [far, to, tip];
      enter(triangle);
      enter(beyond);
      return true;
    }
    return false;
  };
  for (const triangle of triangles.keys()) enter(triangle);
  while (triangles.filter((_, triangle) => turnOne(triangle)).length > 0);
}

/**
 * Over a bent rim, two triangles may share an edge that other faces have already: four would meet in it. Such a pair
 * gets its other diagonal, so that every turn leaves one taken edge less.
 */
export const turnTakenDiagonals = (triangles: IndexTriple[], isTaken: PairTest): void =>
  turnDiagonals(triangles, (from, to, tip, far) => isTaken(from, to) && !isTaken(tip, far));
