import type { Side } from '../../mesh/cutting/knifeSupport';

export const IN_FRONT = 1;
export const BEHIND = 0;
export const ON_PLANE = -1;
export const NO_CORNER = -2;

/** Places 0 to 3 are the corners of a face; these two are its cut points. */
export const P = 4;
export const Q = 5;

type Pair = readonly [number, number];

/** How a face falls into pieces. */
export interface Cut {
  /** The sides of the face that carry the cut points. */
  crossings: readonly Pair[];
  /** The first piece lies on one side of the plane, all others on the other. */
  pieces: readonly (readonly number[])[];
  /** The edge that lies in the plane. */
  edge: Pair;
  firstSide: Side;
}

/**
 * Per corner "A" on the side of the first piece, "B" on the other, "-" on the plane; then the crossed sides, the pieces
 * and the edge in the plane, each as a row of places.
 */
const ROWS = [
  ['BAB', '01 12', 'p1q 0pq2', 'pq'],
  ['BBA', '12 02', 'qp2 01pq', 'pq'],
  ['ABB', '01 02', '0pq p12q', 'pq'],
  ['AB-', '01', '0p2 p12', '2p'],
  ['-AB', '12', '01p 0p2', '0p'],
  ['A-B', '02', '01p 2p1', '1p'],
  ['ABBA', '01 23', '0pq3 p12q', 'pq'],
  ['AABB', '03 12', '01qp pq23', 'pq'],
  ['ABBB', '01 03', '0pq qp3 p123', 'pq'],
  ['BABB', '01 12', 'p1q pq2 0p23', 'pq'],
  ['BBAB', '12 23', 'qp2 q1p 01q3', 'pq'],
  ['BBBA', '23 03', '3qp q0p 012p', 'pq'],
  ['-ABB', '12', '01p 0p23', '0p'],
  ['-BBA', '23', '0p3 012p', '0p'],
  ['A-BB', '03', '01p p123', '1p'],
  ['B-AB', '23', 'p12 01p3', '1p'],
  ['BA-B', '01', 'p12 0p23', '2p'],
  ['BB-A', '03', 'p23 012p', '2p'],
  ['ABB-', '01', '0p3 p123', '3p'],
  ['BBA-', '12', '3p2 01p3', '3p'],
  ['-A-B', '', '012 023', '02'],
  ['A-B-', '', '013 123', '13'],
] as const;

const toPlaces = (word: string) => [...word].map((letter) => ({ p: P, q: Q })[letter] ?? Number(letter));
const toLists = (words: string) => words.split(' ').filter(Boolean).map(toPlaces);
const toPair = ([one, other]: number[]): Pair => [one, other];

function codeOf(sides: readonly Side[]): number {
  return sides[0] + 2 + (sides[1] + 2) * 4 + (sides[2] + 2) * 16 + (sides[3] + 2) * 64;
}

const cuts: (Cut | undefined)[] = new Array(256).fill(undefined);
for (const [pattern, crossings, pieces, edge] of ROWS) {
  for (const firstSide of [IN_FRONT, BEHIND]) {
    const sideOf: Record<string, Side> = { A: firstSide, B: 1 - firstSide, '-': ON_PLANE };
    const sides = [0, 1, 2, 3].map((corner) => sideOf[pattern[corner]] ?? NO_CORNER);
    cuts[codeOf(sides)] = {
      crossings: toLists(crossings).map(toPair),
      pieces: toLists(pieces),
      edge: toPair(toPlaces(edge)),
      firstSide,
    };
  }
}

/** The cut of a face whose four corners lie on these sides; none when the plane does not divide it in two. */
export const findCut = (sides: readonly Side[]): Cut | undefined => cuts[codeOf(sides)];

/** Only a warped or hollow quad meets a plane that it does not lie in at more than two places. */
export function isMetTooOften(sides: readonly Side[]): boolean {
  if (sides[3] === NO_CORNER) return false;
  let corners = 0;
  let crossings = 0;
  for (let corner = 0; corner < 4; corner++) {
    if (sides[corner] === ON_PLANE) corners++;
    else if (sides[(corner + 1) % 4] === 1 - sides[corner]) crossings++;
  }
  return corners < 4 && corners + crossings > 2;
}
