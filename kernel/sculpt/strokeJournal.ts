/*
 * Keeps the state that vertices, faces and rings had before a stroke first changed them, so that
 * the stroke can be reverted or its old values read out. Callers announce vertices and faces
 * before changing them, and repeats are ignored, so the earliest record wins. The counts taken at
 * construction separate old elements from those made since, which are dropped instead of restored.
 * Taking back undoes the splits first, then writes the old numbers and refreshes the surroundings.
 */
import { extendArray } from '../base/arrays';
import { GrowingNumbers } from '../base/growingNumbers';
import type { Geometry, Ids } from '../geometry/contracts';
import { NUMBERS_PER_FACE } from '../geometry/layout';
import { ringsOf } from './dynamicRings';
import { paintOf, refreshAround, scatterTriples } from './vertexLists';

/** Each vertex once, in the order of first touch, with the three numbers per column that it had then. */
export class FirstValues {
  readonly #vertices = new GrowingNumbers(new Uint32Array(0));
  readonly #columns: GrowingNumbers<Float64Array>[];
  #isKnown = new Uint8Array(0);

  constructor(columns: number) {
    this.#columns = Array.from({ length: columns }, () => new GrowingNumbers(new Float64Array(0)));
  }

  /** The vertex's numbers begin at `at` in each source. */
  add(vertex: number, sources: readonly ArrayLike<number>[], at: number): void {
    if (vertex >= this.#isKnown.length) this.#isKnown = extendArray(this.#isKnown, vertex + 1);
    if (this.#isKnown[vertex] === 1) return;
    this.#isKnown[vertex] = 1;
    this.#vertices.push(vertex);
    for (let column = 0; column < sources.length; column++) {
      for (let part = 0; part < 3; part++) this.#columns[column].push(sources[column][at + part]);
    }
  }

  readVertices = (): Uint32Array => this.#vertices.finish();
  readColumns = (): Float64Array[] => this.#columns.map((column) => column.finish());
}

/** What a stroke has changed of a mesh, to take it back or to hand it to the history: only what was touched. */
export class StrokeJournal {
  /** Positions, colours and material channels. */
  readonly before = new FirstValues(3);
  readonly #geometry: Geometry;
  readonly #vertexCount: number;
  readonly #faceCount: number;
  readonly #faces = new Map<number, Int32Array>();
  readonly #rings = new Map<number, [vertices: number[], faces: number[]]>();

  constructor(geometry: Geometry) {
    this.#geometry = geometry;
    this.#vertexCount = geometry.getVertexAmount();
    this.#faceCount = geometry.getFaceAmount();
  }

  /** Call it before the vertices are changed. */
  rememberVertices(vertices: Ids): void {
    const { colors, materials } = paintOf(this.#geometry);
    const sources = [this.#geometry.getVertices(), colors, materials];
    for (let index = 0; index < vertices.length; index++) {
      // A vertex made during the stroke has no earlier state to keep. With 100 vertices at the
      // start, 99 is recorded and 100 is passed over.
      if (vertices[index] < this.#vertexCount) this.before.add(vertices[index], sources, vertices[index] * 3);
    }
  }

  /** Call it before the face is split. */
  rememberFace(face: number): void {
    // A copy of the three corners, because the split overwrites them in place; a face that is
    // split again keeps its first record.
    const corners = this.#geometry.getFaces().slice(face * NUMBERS_PER_FACE, face * NUMBERS_PER_FACE + 3);
    if (face < this.#faceCount && !this.#faces.has(face)) this.#faces.set(face, corners);
    const { neighbours, faces } = ringsOf(this.#geometry);
    for (const vertex of corners) {
      if (vertex >= this.#vertexCount || this.#rings.has(vertex)) continue;
      // Both lists are copied, since splitting pushes to the live ones and replaces elements
      // within them.
      this.#rings.set(vertex, [[...neighbours[vertex]], [...faces[vertex]]]);
    }
  }

  /** False when the brush has only touched what the mask holds fast. */
  hasChanges(): boolean {
    if (this.#faces.size > 0) return true;
    const { colors, materials } = paintOf(this.#geometry);
    const vertices = this.before.readVertices();
    // A column holds three numbers per vertex, in the order of the vertex list: place 7 is
    // compared with the second number of vertices[2].
    const isChanged = (values: Float64Array, now: ArrayLike<number>) =>
      values.some((value, at) => value !== now[vertices[Math.floor(at / 3)] * 3 + (at % 3)]);
    const [positions, oldColors, oldMaterials] = this.before.readColumns();
    return (
      isChanged(positions, this.#geometry.getVertices()) ||
      isChanged(oldColors, colors) ||
      isChanged(oldMaterials, materials)
    );
  }

  takeBack(): void {
    const geometry = this.#geometry;
    // This must come before the vertex list is read, as it adds the corners of the split faces to
    // it.
    if (this.#faces.size > 0) this.#takeBackSplits();
    const vertices = this.before.readVertices();
    const { colors, materials } = paintOf(geometry);
    const targets = [geometry.getVertices(), colors, materials];
    for (const [column, values] of this.before.readColumns().entries())
      scatterTriples(values, vertices, targets[column]);
    refreshAround(geometry, vertices);
  }

  #takeBackSplits(): void {
    const geometry = this.#geometry;
    const { neighbours, faces } = ringsOf(geometry);
    geometry._dynamicData.dropFacesFrom(this.#faceCount);
    geometry._vertexData._vertexCount = this.#vertexCount;
    for (const [face, corners] of this.#faces) geometry.getFaces().set(corners, face * NUMBERS_PER_FACE);
    for (const [vertex, rings] of this.#rings) [neighbours[vertex], faces[vertex]] = rings;
    const joined = [...this.#rings.keys()];
    geometry._dynamicData.updateVerticesOnEdge(joined);
    // A corner may have kept its place while its faces changed, so it joins the list for
    // refreshAround; one already recorded keeps its older numbers.
    this.rememberVertices(joined);
    // The restored ring lists now belong to the geometry, so the journal lets go of them, and a
    // later split is recorded afresh.
    this.#faces.clear();
    this.#rings.clear();
  }
}
