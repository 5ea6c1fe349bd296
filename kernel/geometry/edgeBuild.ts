/*
 * Finds the edges of a mesh and records the vertices of each, its faces and where its sides are
 * drawn. Three sliced passes depend on their order: EdgeCollector gives an id to each pair of
 * vertices and counts the sides per face, then EdgeTable lays out a range per face from these
 * counts, then it fills the ranges edge by edge. Both work on arrays of their own, and buildEdges
 * hands these to the geometry at the end. An aborted build thus leaves the old edges in use,
 * though the topology stays marked as incomplete.
 */
import { hooks } from '../base/hooks';
import { PairTable } from '../base/pairTable';
import { type LongOperation, nextTurn, runInSlices } from '../base/slices';
import type { Geometry } from './contracts';
import { polygonsAndGroupsOf } from './layout';

const SLICE = 2500;
/** Per side of a face: which of its two render triangles draws it, and the corner opposite in that triangle. */
const TRIANGLE_SIDES = [0, 2, 0, 0, 0, 1];
/**
 * A quad is drawn as the corners 0, 1, 2 and 0, 2, 3. Its side from 2 to 3 is the third pair:
 * second triangle, opposite corner 0. The diagonal has no entry, so it is not taken for an edge.
 */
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
  readonly #geometry: Geometry;

  constructor(geometry: Geometry, sides: number) {
    this.#geometry = geometry;
    // In a closed mesh two sides make one edge: the 24 sides of a cube of quads make 12.
    this.pairs = new PairTable(Math.ceil(sides / 2));
    // Sized for the worst case, in which no two sides meet and each is an edge with two places.
    this.faces = new Int32Array(sides * 2);
    this.stateIndexes = new Int32Array(sides * 2);
    this.edgesPerFace = new Uint8Array(geometry.getFaceAmount());
  }

  addFace(face: number): void {
    const faces = this.#geometry.getFaces();
    const triangles = this.#geometry.getFaceTriangles();
    const sides = faces[face * 4 + 3] < 0 ? TRIANGLE_SIDES : QUAD_SIDES;
    const corners = sides.length / 2;
    for (let corner = 0; corner < corners; corner++) {
      const a = faces[face * 4 + corner];
      const b = faces[face * 4 + (corner + 1 === corners ? 0 : corner + 1)];
      // A side with equal ends is no edge. It is not counted either, so the range of this face
      // becomes shorter.
      if (a === b) hooks.trace('Face might have duplicated vertices', face);
      else this.#addSide(face, a, b, triangles[face * 2 + sides[corner * 2]] * 9 + sides[corner * 2 + 1]);
    }
  }

  #addSide(face: number, a: number, b: number, stateIndex: number): void {
    // Ids are given in rising order, so a pair that was not met before gets the size the table had
    // until now as its id. Any other answer means a known edge.
    const isNew = this.pairs.size;
    const edge = this.pairs.add(a, b);
    this.edgesPerFace[face]++;
    this.sideAmount++;
    if (edge === isNew) {
      // Stored plus one, because a fresh array is full of zeros and face 0 must differ from no
      // face.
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

/** The finished table, kept apart from the geometry until it is whole. */
class EdgeTable {
  readonly edges: Int32Array;
  readonly innerFlags: Uint8Array;
  readonly edgeStates: Uint8Array;
  readonly faceRanges: Uint32Array;
  readonly faceEdges: Uint32Array;
  isManifold = true;
  /**
   * For each face the end of the part of its range that is still free; addEdge counts it down.
   */
  readonly #room: Uint32Array;
  readonly #polygons: Uint32Array;
  readonly #collector: EdgeCollector;

  constructor(geometry: Geometry, collector: EdgeCollector) {
    this.#collector = collector;
    this.#polygons = polygonsAndGroupsOf(geometry);
    this.edges = new Int32Array(collector.pairs.size * 6);
    this.innerFlags = new Uint8Array(collector.pairs.size);
    this.edgeStates = new Uint8Array(geometry.getEdgeStates().length);
    this.faceRanges = new Uint32Array(geometry.getFaceAmount() * 2);
    this.#room = new Uint32Array(geometry.getFaceAmount());
    this.faceEdges = new Uint32Array(collector.sideAmount);
  }

  /** Makes room for the edges of these faces behind that of the faces before. */
  layOutFaces(first: number, end: number): void {
    const { edgesPerFace } = this.#collector;
    // A slice goes on where the one before ended, so the slices must run in rising order, and
    // before addEdge changes these ends. Two triangles get the ranges 0, 3 and 3, 3 and the ends 3
    // and 6.
    let total = first > 0 ? this.#room[first - 1] : 0;
    for (let face = first; face < end; face++) {
      this.faceRanges[face * 2] = total;
      this.faceRanges[face * 2 + 1] = edgesPerFace[face];
      total += edgesPerFace[face];
      this.#room[face] = total;
    }
  }

  addEdge(edge: number): void {
    const { pairs, faces, stateIndexes, furtherFaces } = this.#collector;
    const first = faces[edge * 2] - 1;
    const second = faces[edge * 2 + 1] - 1;
    // The polygon id is the first of two numbers per face. An edge between two faces of one
    // polygon is inner, such as the diagonal of a square made of two triangles.
    const isInner = second >= 0 && this.#polygons[first * 2] === this.#polygons[second * 2];
    const at = edge * 6;
    this.edges[at] = pairs.low(edge);
    this.edges[at + 1] = pairs.high(edge);
    this.edges[at + 2] = stateIndexes[edge * 2];
    // A border edge has -1 here and as its second face.
    this.edges[at + 3] = second < 0 ? -1 : stateIndexes[edge * 2 + 1];
    this.edges[at + 4] = first;
    this.edges[at + 5] = second;
    this.innerFlags[edge] = isInner ? 1 : 0;
    this.#draw(this.edges[at + 2], isInner);
    // Ranges fill from behind while edge ids rise, so a face lists its edges by falling id. When
    // the last edge is added, each end has come down to the start of its range.
    this.faceEdges[--this.#room[first]] = edge;
    if (second < 0) {
      this.isManifold = false;
      return;
    }
    this.#draw(this.edges[at + 3], isInner);
    this.faceEdges[--this.#room[second]] = edge;
    const further = furtherFaces.size > 0 ? furtherFaces.get(edge) : undefined;
    if (!further) return;
    this.isManifold = false;
    for (const face of further) this.faceEdges[--this.#room[face]] = edge;
  }

  #draw(stateIndex: number, isInner: boolean): void {
    const state = isInner ? INNER : OUTER;
    // There are three states at each of a triangle's three corners. The side opposite corner 1 of
    // triangle 0 is written at 1, 4 and 7, so it has the same state all over the triangle.
    this.edgeStates[stateIndex] = state;
    this.edgeStates[stateIndex + 3] = state;
    this.edgeStates[stateIndex + 6] = state;
  }
}

function countSides(geometry: Geometry): number {
  const faces = geometry.getFaces();
  let sides = 0;
  // A negative fourth number marks a triangle.
  for (let at = 0; at < geometry.getFaceAmount() * 4; at += 4) sides += faces[at + 3] < 0 ? 3 : 4;
  return sides;
}

/** Edge ids follow the order in which the sides are met. False, with nothing changed, when it was aborted. */
export async function buildEdges(geometry: Geometry, operation?: LongOperation | null): Promise<boolean> {
  await nextTurn();
  // This stays false after an abort, even though the old edges remain.
  geometry.__topologyComplete = false;
  const collector = new EdgeCollector(geometry, countSides(geometry));
  const addFaces = (from: number, to: number) => {
    for (let face = from; face < to; face++) collector.addFace(face);
  };
  if (!(await runInSlices(geometry.getFaceAmount(), SLICE, addFaces, operation))) return false;

  const table = new EdgeTable(geometry, collector);
  const layOut = (from: number, to: number) => table.layOutFaces(from, to);
  if (!(await runInSlices(geometry.getFaceAmount(), SLICE * 4, layOut, operation))) return false;
  const addEdges = (from: number, to: number) => {
    for (let edge = from; edge < to; edge++) table.addEdge(edge);
  };
  if (!(await runInSlices(collector.pairs.size, SLICE, addEdges, operation))) return false;

  // There is no await from here on, so other code cannot run between these steps and see old and
  // new tables mixed.
  geometry._isManifold = table.isManifold;
  geometry._hasCorrectEdgeStructure = collector.furtherFaces.size === 0;
  geometry.getEdgeStates().set(table.edgeStates);
  // The states were written into the existing array, and three uploads it again only when told so.
  geometry.attributes.edgestates.needsUpdate = true;
  geometry.setEdges(table.edges);
  geometry.setEdgeInnerFlags(table.innerFlags);
  // Edge ids are new after a build, so an old selection would point at other edges.
  geometry.setEdgeSelectionFlags(new Uint8Array(collector.pairs.size));
  geometry.setFaceEdgeStartCount(table.faceRanges);
  geometry.setFaceEdgeIds(table.faceEdges);
  geometry.__topologyComplete = true;
  return true;
}
