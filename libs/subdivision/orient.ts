/*
 * Gives all faces of a connected piece the same winding. Sides are first paired over their common
 * edges; then each piece is flooded from its lowest face, marking every face as alike or opposite
 * to that one and summing the area of both groups. The group with less area is turned in a copy,
 * so the input stays as it was. Edges with more than two faces and one-sided surfaces end in an
 * error.
 */
import { PairTable } from '../../kernel/base/pairTable';
import { checkIndices } from './polygonMesh';

const cornerCount = (quads: Int32Array, face: number) => (quads[face * 4 + 3] < 0 ? 3 : 4);

/** Per side the one of the neighbouring face; -1 at open borders, and where both corners are one. */
function findNeighbours(quads: Int32Array): Int32Array {
  const edges = new PairTable(quads.length / 2);
  const firstSides = new Int32Array(quads.length).fill(-1);
  const neighbours = new Int32Array(quads.length).fill(-1);
  for (let face = 0; face < quads.length / 4; face++) {
    const count = cornerCount(quads, face);
    for (let corner = 0; corner < count; corner++) {
      const side = face * 4 + corner;
      const end = quads[face * 4 + ((corner + 1) % count)];
      // A side of no length has no direction to compare, so it joins nothing.
      if (quads[side] === end) continue;
      const edge = edges.add(quads[side], end);
      const first = firstSides[edge];
      if (first < 0) {
        firstSides[edge] = side;
        continue;
      }
      // The first side of an edge already has its partner here, so this is a third one.
      if (neighbours[first] >= 0) throw new Error('An edge of the mesh has more than two faces.');
      neighbours[first] = side;
      neighbours[side] = first;
    }
  }
  return neighbours;
}

function findArea(vertices: Float64Array, quads: Int32Array, face: number): number {
  const [a, b, c, d] = quads.subarray(face * 4, face * 4 + 4);
  const along = (from: number, to: number) =>
    [0, 1, 2].map((axis) => vertices[to * 3 + axis] - vertices[from * 3 + axis]);
  // Half the cross product of the diagonals is the area of a flat quad: for a cube face of side
  // 100 it is 20,000 / 2 = 10,000. A triangle uses two of its sides.
  const [u, v] = d < 0 ? [along(a, b), along(a, c)] : [along(a, c), along(b, d)];
  return Math.hypot(u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]) / 2;
}

/**
 * Winds the faces of every connected piece alike, the way that most of its area had before: an inner shell goes on
 * looking into its hollow.
 */
export function orient(vertices: Float64Array, source: Int32Array): { quads: Int32Array; flipped: Uint32Array } {
  checkIndices(source, vertices.length / 3);
  const neighbours = findNeighbours(source);
  const quads = source.slice();
  const count = source.length / 4;
  /** 0 for a face not yet met, 1 for one that looks as the first of its piece does, 2 for one to be turned. */
  const states = new Uint8Array(count);
  // A queue that each piece fills from the start again. A face gets its state before it enters, so
  // it enters once and `count` places are enough.
  const piece = new Uint32Array(count);
  const isToFlip = new Uint8Array(count);
  for (let seed = 0; seed < count; seed++) {
    if (states[seed]) continue;
    states[seed] = 1;
    piece[0] = seed;
    const areas = [0, 0, 0];
    let size = 1;
    for (let at = 0; at < size; at++) {
      const face = piece[at];
      areas[states[face]] += findArea(vertices, source, face);
      for (let side = face * 4; side < face * 4 + 4; side++) {
        const other = neighbours[side];
        if (other < 0) continue;
        // Faces wound alike run along their common edge in opposite directions. If both sides
        // begin at the same vertex, one face is turned, and 3 - state swaps 1 and 2.
        const state = source[side] === source[other] ? 3 - states[face] : states[face];
        const neighbour = other >> 2;
        if (states[neighbour] === 0) {
          states[neighbour] = state;
          piece[size++] = neighbour;
        } else if (states[neighbour] !== state) {
          throw new Error('A surface of the mesh has only one side, and so no outside.');
        }
      }
    }
    // On a tie the first face of the piece keeps its winding. With one of six equal cube faces
    // turned, the areas are 50,000 and 10,000, and the single face is flipped.
    const turned = areas[2] > areas[1] ? 1 : 2;
    for (let at = 0; at < size; at++) isToFlip[piece[at]] = Number(states[piece[at]] === turned);
  }
  const flipped = new Uint32Array(isToFlip.reduce((sum, flag) => sum + flag, 0));
  let amount = 0;
  for (let face = 0; face < count; face++) {
    if (!isToFlip[face]) continue;
    flipped[amount++] = face;
    const last = face * 4 + cornerCount(quads, face) - 1;
    // Swapping the second and last corners reverses the winding: a, b, c, d becomes a, d, c, b. In
    // a triangle the -1 stays in fourth place.
    [quads[face * 4 + 1], quads[last]] = [quads[last], quads[face * 4 + 1]];
  }
  return { quads, flipped };
}
