import { hooks } from '../../base/hooks';
import { type LongOperation, runInSlices } from '../../base/slices';

/** What the edges of a mesh follow from. */
export interface EdgeSource {
  faces: Int32Array;
  /** Without them every face is drawn by the triangle of its own number. */
  faceTriangles: Int32Array | null;
  /** Without them every face is a polygon. */
  polygonsAndGroups: Uint32Array | null;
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

/** Places of an edge's numbers. */
const [LOW, HIGH, FIRST_STATE, SECOND_STATE, FIRST_FACE, SECOND_FACE] = [0, 1, 2, 3, 4, 5];
const NUMBERS_PER_EDGE = 6;

/** How many corners of faces lie at each vertex. */
function countCorners(faces: Int32Array): Uint32Array {
  let highest = -1;
  for (let at = 0; at < faces.length; at++) if (faces[at] > highest) highest = faces[at];
  const counts = new Uint32Array(highest + 1);
  for (let at = 0; at < faces.length; at++) if (faces[at] >= 0) counts[faces[at]]++;
  return counts;
}

/** Edges as they are met: which faces share each, and where its sides are drawn. */
class EdgeCollector {
  size = 0;
  /** Faces beyond the second, which only a broken mesh has. */
  readonly furtherFaces = new Map<number, number[]>();
  readonly edgesPerFace: Uint8Array;
  sideAmount = 0;
  readonly #source: EdgeSource;
  readonly #mostEdges: number;
  #edges: Int32Array;
  /**
   * Every edge hangs at the end where fewer faces meet, so that even the tip of a fan has a short list. Lists begin at
   * their latest edge; 0 ends them, else it is the id plus one.
   */
  readonly #corners: Uint32Array;
  readonly #latest: Int32Array;
  #before: Int32Array;

  constructor(source: EdgeSource, sides: number) {
    const closed = Math.ceil(sides / 2);
    this.#source = source;
    this.#mostEdges = sides;
    this.#edges = new Int32Array(closed * NUMBERS_PER_EDGE);
    this.#before = new Int32Array(closed);
    this.#corners = countCorners(source.faces);
    this.#latest = new Int32Array(this.#corners.length);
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
      else {
        const triangle = faceTriangles ? faceTriangles[face * 2 + sides[corner * 2]] : face;
        this.#addSide(face, a, b, triangle * 9 + sides[corner * 2 + 1]);
      }
    }
  }

  /** The numbers of all edges, without spare room. */
  finish(): Int32Array {
    const length = this.size * NUMBERS_PER_EDGE;
    return this.#edges.length === length ? this.#edges : this.#edges.slice(0, length);
  }

  #addSide(face: number, a: number, b: number, stateIndex: number): void {
    const low = Math.min(a, b);
    const high = Math.max(a, b);
    const end = this.#corners[low] <= this.#corners[high] ? low : high;
    this.edgesPerFace[face]++;
    this.sideAmount++;
    const edge = this.#find(end, low, high);
    if (edge < 0) {
      this.#addEdge(end, low, high, stateIndex, face);
      return;
    }
    const at = edge * NUMBERS_PER_EDGE;
    this.#edges[at + SECOND_STATE] = stateIndex;
    if (this.#edges[at + SECOND_FACE] < 0) {
      this.#edges[at + SECOND_FACE] = face;
      return;
    }
    const further = this.furtherFaces.get(edge);
    if (further) further.push(face);
    else this.furtherFaces.set(edge, [face]);
  }

  #find(end: number, low: number, high: number): number {
    for (let known = this.#latest[end]; known > 0; known = this.#before[known - 1]) {
      const at = (known - 1) * NUMBERS_PER_EDGE;
      if (this.#edges[at + LOW] === low && this.#edges[at + HIGH] === high) return known - 1;
    }
    return -1;
  }

  #addEdge(end: number, low: number, high: number, stateIndex: number, face: number): void {
    const edge = this.size++;
    if (this.size > this.#before.length) this.#makeRoom();
    const at = edge * NUMBERS_PER_EDGE;
    this.#edges[at + LOW] = low;
    this.#edges[at + HIGH] = high;
    this.#edges[at + FIRST_STATE] = stateIndex;
    this.#edges[at + SECOND_STATE] = -1;
    this.#edges[at + FIRST_FACE] = face;
    this.#edges[at + SECOND_FACE] = -1;
    this.#before[edge] = this.#latest[end];
    this.#latest[end] = this.size;
  }

  /** An open mesh has more edges than a closed one, but never more than sides. */
  #makeRoom(): void {
    const [edges, before] = [this.#edges, this.#before];
    this.#edges = new Int32Array(this.#mostEdges * NUMBERS_PER_EDGE);
    this.#before = new Int32Array(this.#mostEdges);
    this.#edges.set(edges);
    this.#before.set(before);
  }
}

class EdgeWriter {
  readonly table: EdgeTable;
  readonly #room: Uint32Array;
  readonly #polygons: Uint32Array | null;
  readonly #collector: EdgeCollector;

  constructor({ faces, polygonsAndGroups, stateAmount }: EdgeSource, collector: EdgeCollector) {
    const faceAmount = faces.length / 4;
    this.#collector = collector;
    this.#polygons = polygonsAndGroups;
    this.#room = new Uint32Array(faceAmount);
    this.table = {
      edges: collector.finish(),
      innerFlags: new Uint8Array(collector.size),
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
    const { furtherFaces } = this.#collector;
    const { edges, innerFlags, faceEdges } = this.table;
    const at = edge * NUMBERS_PER_EDGE;
    const first = edges[at + FIRST_FACE];
    const second = edges[at + SECOND_FACE];
    const isInner = second >= 0 && this.#areOnePolygon(first, second);
    innerFlags[edge] = isInner ? 1 : 0;
    this.#draw(edges[at + FIRST_STATE], isInner);
    faceEdges[--this.#room[first]] = edge;
    if (second < 0) {
      this.table.isManifold = false;
      return;
    }
    this.#draw(edges[at + SECOND_STATE], isInner);
    faceEdges[--this.#room[second]] = edge;
    const further = furtherFaces.size > 0 ? furtherFaces.get(edge) : undefined;
    if (!further) return;
    this.table.isManifold = false;
    for (const face of further) faceEdges[--this.#room[face]] = edge;
  }

  #areOnePolygon(face: number, other: number): boolean {
    const polygons = this.#polygons;
    return face === other || (polygons !== null && polygons[face * 2] === polygons[other * 2]);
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
  return (await runInSlices(collector.size, SLICE, addEdges, operation)) ? writer.table : undefined;
}
