/*
 * Translates a choice of parts, polygons, faces, edges or vertices into the elements of another
 * kind that belong to it, by following the id tables of the geometry. Functions that use a
 * `Gathering` answer in the order in which ids are met, while those that scan by id answer in
 * rising order. The lists can be written into a caller's `out` array, which is emptied first and
 * then returned.
 */
import type { Geometry, Ids, PolygonPositions } from '../contracts';
import { polygonsAndGroupsOf } from '../layout';

/** Ranges of ids, as every table of the topology keeps them. */
interface Table {
  /**
   * Two numbers per owner, the start in `ids` and the count: with [0, 4, 4, 3], owner 1 has the
   * ids at 4, 5 and 6.
   */
  startCount: Uint32Array;
  ids: Uint32Array;
}

const facesOfPolygons = (geometry: Geometry): Table => ({
  startCount: geometry.getPolygonFaceStartCount(),
  ids: geometry.getPolygonFaceIds(),
});
const edgesOfFaces = (geometry: Geometry): Table => ({
  startCount: geometry.getFaceEdgeStartCount(),
  ids: geometry.getFaceEdgeIds(),
});

/** Gathers ids into a list, each once, in the order in which they are met. */
class Gathering {
  /**
   * One flag per possible id, so a repeat is found without searching the list. Ids must be below
   * the amount: a write past the end of a typed array is dropped, and such an id would be listed
   * again.
   */
  readonly #met: Uint8Array;
  readonly #out: number[];

  constructor(amount: number, out: number[] = []) {
    this.#met = new Uint8Array(amount);
    this.#out = out;
    // Empties the list before the caller has read its ids, so the array passed as `out` must not
    // also be the input.
    out.length = 0;
  }

  add(id: number): void {
    if (this.#met[id] === 1) return;
    this.#met[id] = 1;
    this.#out.push(id);
  }

  addRange(table: Table, owner: number): void {
    const start = table.startCount[owner * 2];
    for (let at = start; at < start + table.startCount[owner * 2 + 1]; at++) this.add(table.ids[at]);
  }

  finish(): number[] {
    return this.#out;
  }
}

/** Polygons with a face in one of the parts, in rising order. */
export function polygonsFromParts(geometry: Geometry, partIds: Ids, out: number[] = []): number[] {
  const parts = new Set(Array.from(partIds));
  const polygonsAndGroups = polygonsAndGroupsOf(geometry);
  // Marks are set first and scanned later, which removes repeats and sorts at once. Pairs of [0,
  // 5, 2, 7, 1, 7] with part 7 mark polygons 2 and 1, and the answer is [1, 2].
  const wanted = new Uint8Array(geometry.getPolygonAmount());
  for (let at = 0; at < polygonsAndGroups.length; at += 2) {
    if (parts.has(polygonsAndGroups[at + 1])) wanted[polygonsAndGroups[at]] = 1;
  }
  out.length = 0;
  for (let polygon = 0; polygon < wanted.length; polygon++) if (wanted[polygon] === 1) out.push(polygon);
  return out;
}

export function polygonsFromFaces(geometry: Geometry, faceIds: Ids, out?: number[]): number[] {
  const polygonsAndGroups = polygonsAndGroupsOf(geometry);
  const found = new Gathering(geometry.getPolygonAmount(), out);
  // Each face has a pair of numbers, its polygon first and its part second, so face 3 finds its
  // polygon at 6.
  for (let index = 0; index < faceIds.length; index++) found.add(polygonsAndGroups[faceIds[index] * 2]);
  return found.finish();
}

/** The edges around the polygons, without those inside one. */
export function edgesFromPolygons(geometry: Geometry, polygonIds: Ids, out?: number[]): number[] {
  const [polygons, faces] = [facesOfPolygons(geometry), edgesOfFaces(geometry)];
  const inner = geometry.getEdgeInnerFlags();
  const found = new Gathering(geometry.getEdgeAmount(), out);
  forRanges(polygons, polygonIds, (face) =>
    forRange(faces, face, (edge) => {
      if (inner[edge] !== 1) found.add(edge);
    }),
  );
  return found.finish();
}

/** The outline of the polygons: edges between two of them are left out. */
export function looseEdgesFromPolygons(geometry: Geometry, polygonIds: Ids, out: number[] = []): number[] {
  const faces = edgesOfFaces(geometry);
  const inner = geometry.getEdgeInnerFlags();
  const uses = new Uint8Array(geometry.getEdgeAmount());
  forRanges(facesOfPolygons(geometry), polygonIds, (face) =>
    forRange(faces, face, (edge) => {
      // Stops at 2, since more uses make no difference and a byte would wrap to 0 after 255. Two
      // quads that share an edge give it 2 and their other six edges 1, so those six are the
      // outline.
      if (inner[edge] !== 1 && uses[edge] < 2) uses[edge]++;
    }),
  );
  out.length = 0;
  for (let edge = 0; edge < uses.length; edge++) if (uses[edge] === 1) out.push(edge);
  return out;
}

/** All edges of the parts, those inside polygons included. */
export function edgesFromParts(geometry: Geometry, partIds: Ids, out?: number[]): number[] {
  // The faces go into a list of their own, so `out` receives nothing but edges.
  return edgesFromFaces(geometry, facesFromParts(geometry, partIds), out);
}

export function edgesFromFaces(geometry: Geometry, faceIds: Ids, out?: number[]): number[] {
  const faces = edgesOfFaces(geometry);
  const found = new Gathering(geometry.getEdgeAmount(), out);
  for (let index = 0; index < faceIds.length; index++) found.addRange(faces, faceIds[index]);
  return found.finish();
}

export function facesFromPolygons(geometry: Geometry, polygonIds: Ids, out?: number[]): number[] {
  const polygons = facesOfPolygons(geometry);
  const found = new Gathering(geometry.getFaceAmount(), out);
  for (let index = 0; index < polygonIds.length; index++) found.addRange(polygons, polygonIds[index]);
  return found.finish();
}

export function facesFromParts(geometry: Geometry, partIds: Ids, out: number[] = []): number[] {
  const parts = new Set(Array.from(partIds));
  const polygonsAndGroups = polygonsAndGroupsOf(geometry);
  // The part ids are already in the set by now, so `out` may be the same array as `partIds`.
  out.length = 0;
  for (let face = 0; face < geometry.getFaceAmount(); face++) {
    if (parts.has(polygonsAndGroups[face * 2 + 1])) out.push(face);
  }
  return out;
}

export function facesFromVertices(geometry: Geometry, vertexIds: Ids, out?: number[]): number[] {
  const vertices = { startCount: geometry.getVertexFaceStartCount(), ids: geometry.getVertexFaceIds() };
  const found = new Gathering(geometry.getFaceAmount(), out);
  for (let index = 0; index < vertexIds.length; index++) found.addRange(vertices, vertexIds[index]);
  return found.finish();
}

export function facesFromEdges(geometry: Geometry, edgeIds: Ids, out?: number[]): number[] {
  const edges = geometry.getEdges();
  const found = new Gathering(geometry.getFaceAmount(), out);
  for (let index = 0; index < edgeIds.length; index++) {
    // An edge takes six numbers, with its faces in the fifth and sixth: edge 2 has them at 16 and
    // 17.
    found.add(edges[edgeIds[index] * 6 + 4]);
    // A negative number means that there is no second face, as on an open border.
    if (edges[edgeIds[index] * 6 + 5] >= 0) found.add(edges[edgeIds[index] * 6 + 5]);
  }
  return found.finish();
}

export function copyPolygonPositions(geometry: Geometry, polygonIds: Ids): PolygonPositions {
  const polygons = { startCount: geometry.getPolygonVertexStartCount(), ids: geometry.getPolygonVertexIds() };
  // Neighbouring polygons share vertices; gathering them gives each vertex one entry, however many
  // of the polygons use it.
  const found = new Gathering(geometry.getVertexAmount());
  for (let index = 0; index < polygonIds.length; index++) found.addRange(polygons, polygonIds[index]);
  const vertexIds = Uint32Array.from(found.finish());
  const vertices = geometry.getVertices();
  const vertexPositions = new Float64Array(vertexIds.length * 3);
  for (let index = 0; index < vertexIds.length; index++) {
    const at = vertexIds[index] * 3;
    // `subarray` is only a view, but `set` copies its numbers, so the result keeps the positions
    // of this moment when the vertices move later. Position `index` belongs to `vertexIds[index]`.
    vertexPositions.set(vertices.subarray(at, at + 3), index * 3);
  }
  return { vertexIds, vertexPositions };
}

/** The faces whose corners the mask leaves free; none when nothing is masked. */
export function facesLeftFree(geometry: Geometry): number[] {
  const materials = geometry._vertexData._materials;
  const faces = geometry.getFaces();
  const free: number[] = [];
  if (!materials) return free;
  for (let face = 0; face < geometry.getFaceAmount(); face++) {
    let isFree = true;
    for (let corner = face * 4; corner < face * 4 + 4; corner++) {
      // A negative corner is the unused fourth one of a triangle and is skipped. The mask is the
      // third of three numbers per vertex, and a single corner below 0.5 is enough to hold the
      // face.
      if (faces[corner] >= 0 && materials[faces[corner] * 3 + 2] < 0.5) isFree = false;
    }
    if (isFree) free.push(face);
  }
  // If every face is free then nothing is masked, and the answer is empty just as it is without
  // materials. Callers can't tell this from a mesh that is masked all over.
  return free.length === geometry.getFaceAmount() ? [] : free;
}

function forRange(table: Table, owner: number, visit: (id: number) => void): void {
  const start = table.startCount[owner * 2];
  for (let at = start; at < start + table.startCount[owner * 2 + 1]; at++) visit(table.ids[at]);
}

function forRanges(table: Table, owners: Ids, visit: (id: number) => void): void {
  for (let index = 0; index < owners.length; index++) forRange(table, owners[index], visit);
}
