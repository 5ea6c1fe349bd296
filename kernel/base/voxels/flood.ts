import type { Steps } from '../slices';
import { BitGrid } from './bitGrid';
import type { CrossedEdges } from './lattice';

const WORDS_PER_STEP = 4096;

/** Hands the bits of one word on to the points beside them, unless the surface passes between. */
function spread(crossed: CrossedEdges, word: number, bits: number, reach: (word: number, bits: number) => void): void {
  const [{ words: alongX, wordsPerRow: row, wordsPerLayer: layer }, { words: alongY }, { words: alongZ }] = crossed;
  reach(word, ((bits & ~alongX[word]) << 1) | ((bits >>> 1) & ~alongX[word]));
  if (word % row > 0) reach(word - 1, (bits << 31) & ~alongX[word - 1]);
  if (word % row < row - 1) reach(word + 1, (bits & ~alongX[word]) >>> 31);
  if (word % layer >= row) reach(word - row, bits & ~alongY[word - row]);
  if (word % layer < layer - row) reach(word + row, bits & ~alongY[word]);
  if (word >= layer) reach(word - layer, bits & ~alongZ[word - layer]);
  if (word < alongZ.length - layer) reach(word + layer, bits & ~alongZ[word]);
}

/** The points that can be reached from the grid's first corner, never through the surface nor onto a barred point. */
export function* floodOutside(crossed: CrossedEdges, barred?: BitGrid): Steps<BitGrid> {
  const outside = new BitGrid(crossed[0].dims);
  const { words } = outside;
  const waiting = new Uint32Array(words.length);
  const isWaiting = new Uint8Array(words.length);
  let amount = 0;
  const reach = (word: number, bits: number) => {
    const fresh = bits & ~words[word] & ~(barred?.words[word] ?? 0);
    if (fresh === 0) return;
    words[word] |= fresh;
    if (isWaiting[word]) return;
    isWaiting[word] = 1;
    waiting[amount++] = word;
  };
  reach(0, 1);
  for (let done = 1; amount > 0; done++) {
    const word = waiting[--amount];
    isWaiting[word] = 0;
    words[word] |= fillRow(words[word], crossed[0].words[word], barred?.words[word] ?? 0);
    spread(crossed, word, words[word], reach);
    if (done % WORDS_PER_STEP === 0) yield;
  }
  return outside;
}

/** Spreads bits within their word in five doubling steps each way. */
function fillRow(bits: number, crossed: number, barred: number): number {
  let filled = bits;
  let fromBelow = ~(crossed << 1) & ~barred;
  let fromAbove = ~crossed & ~barred;
  for (let distance = 1; distance < 32; distance *= 2) {
    filled |= ((filled << distance) & fromBelow) | ((filled >>> distance) & fromAbove);
    fromBelow &= fromBelow << distance;
    fromAbove &= fromAbove >>> distance;
  }
  return filled;
}

/** Lets the outside advance by one point onto those that were barred, still not through the surface. */
export function advanceOutside(outside: BitGrid, crossed: CrossedEdges, barred: BitGrid): void {
  const reach = (word: number, bits: number) => {
    outside.words[word] |= bits & barred.words[word];
  };
  for (const [word, bits] of outside.words.slice().entries()) if (bits !== 0) spread(crossed, word, bits, reach);
}

/** The corner to fill in a cell whose set or unset corners meet only across a diagonal, else -1. */
function findPinch(mask: number): number {
  const at = (corner: number) => (mask >> corner) & 1;
  for (let corner = 0; corner < 8; corner++) {
    if (at(corner)) continue;
    const isOnFace = (u: number, v: number) => at(corner ^ u) && at(corner ^ v) && !at(corner ^ u ^ v);
    const opposite = (1 << corner) | (1 << (corner ^ 7));
    const besideOpposite = (1 << (corner ^ 1)) | (1 << (corner ^ 6));
    if (isOnFace(1, 2) || isOnFace(2, 4) || isOnFace(4, 1) || mask === 255 - opposite || mask === besideOpposite)
      return corner;
  }
  return -1;
}

const PINCHES = Int8Array.from({ length: 256 }, (_, mask) => findPinch(mask));

/**
 * Fills in points where two parts, or two hollows, would meet only in an edge or a corner, so that every edge of the
 * surface has two faces. The grid's border has to be outside.
 */
export function* fillPinches(inside: BitGrid, crossed: CrossedEdges): Steps<BitGrid> {
  let hasFilled = false;
  const cells: number[][] = [];
  for (let layer = 0; layer < inside.dims[2] - 1; layer++) {
    inside.forEachMixedCell(layer, (x, y) => PINCHES[inside.maskAt(x, y, layer)] >= 0 && cells.push([x, y, layer]));
    for (let cell = cells.pop(); cell; cell = cells.pop()) {
      const corner = PINCHES[inside.maskAt(cell[0], cell[1], cell[2])];
      if (corner < 0) continue;
      const [x, y, z] = cell.map((start, axis) => start + ((corner >> axis) & 1));
      inside.set(x, y, z);
      hasFilled = true;
      for (let around = 0; around < 8; around++)
        cells.push([x - (around & 1), y - ((around >> 1) & 1), z - (around >> 2)]);
    }
    yield;
  }
  // A filled point may have shut off a hollow.
  return hasFilled ? (yield* floodOutside(crossed, inside)).invert() : inside;
}

/** All that the outside cannot reach: cavities count as filled. */
export function* findInside(crossed: CrossedEdges): Steps<BitGrid> {
  return yield* fillPinches((yield* floodOutside(crossed)).invert(), crossed);
}
