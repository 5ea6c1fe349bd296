import { hooks } from '../../base/hooks';
import { PairTable } from '../../base/pairTable';
import { type LongOperation, runInSlices } from '../../base/slices';

/** What the edges of a mesh follow from. */
export interface EdgeSource {
  faces: Int32Array;
  faceTriangles: Int32Array;
  polygonsAndGroups: Uint32Array;
  /** How many numbers the drawn corners take. */
  stateAmount: number;
}

export interface EdgeTable {
  edges: Int32Array;
  innerFlags: Uint8Array;
  edgeStates: Uint8Array;
  faceRanges: Uint32Array;
  faceEdges: Uint32Array;
  /** Every edge has two faces. */
  isManifold: boolean;
  /** No edge has more than two. */
  hasCorrectStructure: boolean;
}

const SLICE = 2500;
/** Per side of a face: which of its two render triangles draws it, and the corner opposite in that triangle. */
const TRIANGLE_SIDES = [0, 2, 0, 0, 0, 1];
const QUAD_SIDES = [0, 2, 0, 0, 1, 0, 1, 1];
const OUTER = 1;
const INNER = 2;

/** Edges as they are met: which faces share each, and where its sides are drawn. */
class EdgeCollector {
  readonly pairs: PairTable;
  /** Two per edge; 0 for none, else the id plus one. */
  readonly faces: Int32Array;
  readonly stateIndexes: Int32Array;
  /** Faces beyond the second, which only a broken mesh has. */
  readonly furtherFaces = new Map<number, number[]>();
  readonly edgesPerFace: Uint8Array;
  sideAmount = 0;
  readonly #source: EdgeSource;

  constructor(source: EdgeSource, sides: number) {
    this.#source = source;
    this.pairs = new PairTable(Math.ceil(sides / 2));
    this.faces = new Int32Array(sides * 2);
    this.stateIndexes = new Int32Array(sides * 2);
    this.edgesPerFace = new Uint8Array(source.faces.length / 4);
  }

  addFace(face: number): void {
    const { faces, faceTriangles } = this.#source;
    const sides = faces[face * 4 + 3] < 0 ? TRIANGLE_SIDES : QUAD_SIDES;
    const corners = sides.length / 2;
    for (let corner = 0; corner < corners; corner++) {
      const a = faces[face * 4 + corner];
      const b = faces[face * 4 + (corner + 1 === corners ? 0 : corner + 1)];
      if (a === b) hooks.trace('Face might have duplicated vertices', face);
      else this.#addSide(face, a, b, faceTriangles[face * 2 + sides[corner * 2]] * 9 + sides[corner * 2 + 1]);
    }
  }

  #addSide(face: number, a: number, b: number, stateIndex: number): void {
    const isNew = this.pairs.size;
    const edge = this.pairs.add(a, b);
    this.edgesPerFace[face]++;
    this.sideAmount++;
    if (edge === isNew) {
      this.faces[edge * 2] = face + 1;
      this.stateIndexes[edge * 2] = stateIndex;
      return;
    }
    this.stateIndexes[edge * 2 + 1] = stateIndex;
    if (this.faces[edge * 2 + 1] === 0) {
      this.faces[edge * 2 + 1] = face + 1;
      return;
    }
    const further = this.furtherFaces.get(edge);
    if (further) further.push(face);
    else this.furtherFaces.set(edge, [face]);
  }
}

class EdgeWriter {
  readonly table: EdgeTable;
  readonly #room: Uint32Array;
  readonly #polygons: Uint32Array;
  readonly #collector: EdgeCollector;

  constructor({ faces, polygonsAndGroups, stateAmount }: EdgeSource, collector: EdgeCollector) {
    const faceAmount = faces.length / 4;
    this.#collector = collector;
    this.#polygons = polygonsAndGroups;
    this.#room = new Uint32Array(faceAmount);
    this.table = {
      edges: new Int32Array(collector.pairs.size * 6),
      innerFlags: new Uint8Array(collector.pairs.size),
      edgeStates: new Uint8Array(stateAmount),
      faceRanges: new Uint32Array(faceAmount * 2),
      faceEdges: new Uint32Array(collector.sideAmount),
      isManifold: true,
      hasCorrectStructure: collector.furtherFaces.size === 0,
    };
  }

  /** Makes room for the edges of these faces behind that of the faces before. */
  layOutFaces(first: number, end: number): void {
    const { edgesPerFace } = this.#collector;
    const { faceRanges } = this.table;
    let total = first > 0 ? this.#room[first - 1] : 0;
    for (let face = first; face < end; face++) {
      faceRanges[face * 2] = total;
      faceRanges[face * 2 + 1] = edgesPerFace[face];
      total += edgesPerFace[face];
      this.#room[face] = total;
    }
  }

  addEdge(edge: number): void {
    const { pairs, faces, stateIndexes, furtherFaces } = this.#collector;
    const { edges, innerFlags, faceEdges } = this.table;
    const first = faces[edge * 2] - 1;
    const second = faces[edge * 2 + 1] - 1;
    const isInner = second >= 0 && this.#polygons[first * 2] === this.#polygons[second * 2];
    const at = edge * 6;
    edges[at] = pairs.low(edge);
    edges[at + 1] = pairs.high(edge);
    edges[at + 2] = stateIndexes[edge * 2];
    edges[at + 3] = second < 0 ? -1 : stateIndexes[edge * 2 + 1];
    edges[at + 4] = first;
    edges[at + 5] = second;
    innerFlags[edge] = isInner ? 1 : 0;
    this.#draw(edges[at + 2], isInner);
    faceEdges[--this.#room[first]] = edge;
    if (second < 0) {
      this.table.isManifold = false;
      return;
    }
    this.#draw(edges[at + 3], isInner);
    faceEdges[--this.#room[second]] = edge;
    const further = furtherFaces.size > 0 ? furtherFaces.get(edge) : undefined;
    if (!further) return;
    this.table.isManifold = false;
    for (const face of further) faceEdges[--this.#room[face]] = edge;
  }

  #draw(stateIndex: number, isInner: boolean): void {
    const state = isInner ? INNER : OUTER;
    const { edgeStates } = this.table;
    edgeStates[stateIndex] = state;
    edgeStates[stateIndex + 3] = state;
    edgeStates[stateIndex + 6] = state;
  }
}

function countSides(faces: Int32Array): number {
  let sides = 0;
  for (let at = 0; at < faces.length; at += 4) sides += faces[at + 3] < 0 ? 3 : 4;
  return sides;
}

/** Edge ids follow the order in which the sides are met. Nothing when it was aborted. */
export async function listEdges(source: EdgeSource, operation?: LongOperation | null): Promise<EdgeTable | undefined> {
  const faceAmount = source.faces.length / 4;
  const collector = new EdgeCollector(source, countSides(source.faces));
  const addFaces = (from: number, to: number) => {
    for (let face = from; face < to; face++) collector.addFace(face);
  };
  if (!(await runInSlices(faceAmount, SLICE, addFaces, operation))) return undefined;

  const writer = new EdgeWriter(source, collector);
  const layOut = (from: number, to: number) => writer.layOutFaces(from, to);
  if (!(await runInSlices(faceAmount, SLICE * 4, layOut, operation))) return undefined;
  const addEdges = (from: number, to: number) => {
    for (let edge = from; edge < to; edge++) writer.addEdge(edge);
  };
  return (await runInSlices(collector.pairs.size, SLICE, addEdges, operation)) ? writer.table : undefined;
}
