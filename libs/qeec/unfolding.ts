import { extendArray } from '../../kernel/base/arrays';
import { PairTable } from '../../kernel/base/pairTable';
import { closeUp, heal, readForeign } from '../../kernel/base/solids/healing';
import { chainLoops } from '../../kernel/base/solids/loops';
import { dropFlatShells } from '../../kernel/base/solids/shells';
import {
  boxOf,
  checkNumbers,
  isClosed,
  nextCorner,
  previousCorner,
  type TracedTriangles,
  type Triangles,
  triangleOf,
} from '../../kernel/base/solids/triangles';
import { countUp } from '../../kernel/base/sorting';
import { PointTable } from '../../kernel/base/weld';

/** The share of the way into its own triangle that a parted vertex moves. */
const PARTING = 0.01;
/** How often an edge is used, counted apart for its two directions. */
const [UP, DOWN] = [1, 2 ** 16];

/** Marks the ends of edges that don't have exactly two faces, one on either side. */
function markTorn(triangles: Uint32Array, vertices: number): Uint8Array {
  const edges = new PairTable(triangles.length / 2);
  const uses = new Uint32Array(triangles.length);
  for (let side = 0; side < triangles.length; side++) {
    const [from, to] = [triangles[side], triangles[nextCorner(side)]];
    uses[edges.add(from, to)] += from < to ? UP : DOWN;
  }
  const isTorn = new Uint8Array(vertices);
  for (let edge = 0; edge < edges.size; edge++) {
    if (uses[edge] !== UP + DOWN) isTorn[edges.low(edge)] = isTorn[edges.high(edge)] = 1;
  }
  return isTorn;
}

/** The loops round some faces, each a list of vertices. */
function findRims(triangles: readonly number[]): number[][] {
  const edges = new PairTable(triangles.length);
  const lastSides: number[] = [];
  const uses: number[] = [];
  for (let side = 0; side < triangles.length; side++) {
    const edge = edges.add(triangles[side], triangles[nextCorner(side)]);
    lastSides[edge] = side;
    uses[edge] = (uses[edge] ?? 0) + 1;
  }
  const open = lastSides.filter((_, edge) => uses[edge] === 1);
  const starts = open.map((side) => triangles[side]);
  const loops = chainLoops(
    starts,
    open.map((side) => triangles[nextCorner(side)]),
  );
  return loops.map((loop) => loop.map((edge) => starts[edge]));
}

/** These faces by themselves, with a cone from each rim to a point outside that stands for the rest of the surface. */
function cutOut({ positions, triangles }: Triangles, rims: readonly number[][]): TracedTriangles {
  const outside = boxOf(positions)[3] + 1;
  const cones = rims.flatMap((rim, number) =>
    rim.flatMap((vertex, at) => [positions.length / 3 + number, rim[(at + 1) % rim.length], vertex]),
  );
  const corners = Uint32Array.from([...triangles, ...cones]);
  const vertices = [...new Set(corners)];
  const places = vertices.flatMap((vertex) =>
    vertex * 3 < positions.length
      ? [...positions.subarray(vertex * 3, vertex * 3 + 3)]
      : [outside + vertex - positions.length / 3, 0, 0],
  );
  const toOwn = new Map(vertices.map((vertex, own) => [vertex, own]));
  return {
    positions: Float64Array.from(places),
    triangles: corners.map((vertex) => toOwn.get(vertex) ?? 0),
    sources: countUp(corners.length / 3),
  };
}

/** Gives vertices at the places of others places of their own, from that corner on. */
function partCopies({ positions, triangles }: Triangles, first = 0): void {
  const places = new PointTable();
  const isSeen = new Uint8Array(positions.length / 3);
  for (let corner = first; corner < triangles.length; corner++) {
    const vertex = triangles[corner];
    if (isSeen[vertex]) continue;
    isSeen[vertex] = 1;
    const known = places.size;
    if (places.add(positions[vertex * 3], positions[vertex * 3 + 1], positions[vertex * 3 + 2]) === known) continue;
    for (let axis = 0; axis < 3; axis++) {
      const across =
        (positions[triangles[nextCorner(corner)] * 3 + axis] +
          positions[triangles[previousCorner(corner)] * 3 + axis]) /
        2;
      positions[vertex * 3 + axis] += (across - positions[vertex * 3 + axis]) * PARTING;
    }
  }
}

/** Sets the faces round torn edges apart. */
function sortOut({ positions, triangles }: Triangles): { sound: Uint32Array; torn: number[] } {
  const isTorn = markTorn(triangles, positions.length / 3);
  const sound = new Uint32Array(triangles.length);
  const torn: number[] = [];
  let size = 0;
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = [triangles[at], triangles[at + 1], triangles[at + 2]];
    if (isTorn[a] || isTorn[b] || isTorn[c]) torn.push(a, b, c);
    else {
      sound[size++] = a;
      sound[size++] = b;
      sound[size++] = c;
    }
  }
  return { sound: sound.subarray(0, size), torn };
}

/** Heals only the faces round torn edges, which are few; nothing when they then no longer fit the others. */
function healTorn(mesh: Triangles): Triangles | undefined {
  const { positions } = mesh;
  const { sound, torn } = sortOut(mesh);
  const rims = findRims(torn);
  const island = cutOut({ positions, triangles: Uint32Array.from(torn) }, rims);
  const closed = closeUp(island);

  const rimVertices = [...new Set(rims.flat())];
  const rimPlaces = new PointTable();
  for (const vertex of rimVertices) {
    rimPlaces.add(positions[vertex * 3], positions[vertex * 3 + 1], positions[vertex * 3 + 2]);
  }
  const added: number[] = [];
  const toWhole = Uint32Array.from({ length: closed.positions.length / 3 }, (_, vertex) => {
    const [x, y, z] = closed.positions.subarray(vertex * 3, vertex * 3 + 3);
    return rimVertices[rimPlaces.find(x, y, z)] ?? (positions.length + added.push(x, y, z)) / 3 - 1;
  });
  const joined = closed.triangles.map((vertex) => toWhole[vertex]);
  const healed = joined.filter((_, corner) => closed.sources[triangleOf(corner)] * 3 < torn.length);
  const hasAllCones = joined.length - healed.length === island.triangles.length - torn.length;
  if (rimPlaces.size < rimVertices.length || !hasAllCones || !isClosed(joined)) return undefined;

  const triangles = extendArray(sound, healed);
  const sources = countUp(triangles.length / 3);
  const whole = dropFlatShells({ positions: extendArray(positions, added), triangles, sources });
  const firstHealed = whole.sources.findIndex((source) => source * 3 >= sound.length);
  if (firstHealed >= 0) partCopies(whole, firstHealed * 3);
  return whole;
}

/**
 * Collapsing edges folds thin places flat and pinches narrow ones. Takes the folds away and parts the pinches, so that
 * the surface is closed also for whoever knows its vertices by their places only.
 */
export function unfold({ positions, index }: { positions: Float32Array; index: Uint32Array }) {
  const mesh = { positions: new Float64Array(positions), triangles: index };
  checkNumbers(mesh);
  let healed = healTorn(mesh);
  if (!healed) {
    healed = heal(readForeign(positions, index));
    partCopies(healed);
  }
  return { positions: new Float32Array(healed.positions), index: healed.triangles };
}
