import type { IndexTriple } from './triangulate';

type PairTest = (a: number, b: number) => boolean;

const sidesOf = ([a, b, c]: IndexTriple): [from: number, to: number, tip: number][] => [
  [a, b, c],
  [b, c, a],
  [c, a, b],
];
const nameSide = (from: number, to: number) => from * 2 ** 26 + to;

/**
 * Over a bent rim, two triangles may share an edge that other faces have already: four would meet in it. Such a pair
 * gets its other diagonal.
 */
export function turnTakenDiagonals(triangles: IndexTriple[], isTaken: PairTest): void {
  const owners = new Map<number, number>();
  const enter = (triangle: number) => {
    for (const [from, to] of sidesOf(triangles[triangle])) owners.set(nameSide(from, to), triangle);
  };
  const isFree: PairTest = (a, b) => !isTaken(a, b) && !owners.has(nameSide(a, b)) && !owners.has(nameSide(b, a));
  const turnOne = (triangle: number): boolean => {
    for (const [from, to, tip] of sidesOf(triangles[triangle])) {
      const beyond = owners.get(nameSide(to, from));
      if (beyond === undefined || !isTaken(from, to)) continue;
      const far = triangles[beyond].find((vertex) => vertex !== from && vertex !== to);
      if (far === undefined || far === tip || !isFree(tip, far)) continue;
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
  // Every turn leaves one taken diagonal less.
  while (triangles.filter((_, triangle) => turnOne(triangle)).length > 0);
}
