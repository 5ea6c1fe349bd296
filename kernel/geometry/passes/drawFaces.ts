/*
 * Turns indexed triangles and quads into render triangles with corners of their own, into draw
 * groups, and into tables of the faces and vertices of each polygon. drawFaces ranks the parts,
 * sorts the faces by part and material, and hands them one by one to a TriangleWriter, whose
 * running triangle number makes the order of calls the order of drawing. Polygon tables are
 * gathered afterwards, and only when some polygon is more than a plain face of the same number.
 * The remaining exports serve meshes in which every face is a polygon.
 */
import { runInSlices, yieldWhenDue } from '../../base/slices';
import { countUp, type RankedIds, rankIds, sortByKey, sortRange } from '../../base/sorting';

/** What is drawn follows from this. */
export interface FaceSource {
  vertices: Float64Array;
  /**
   * Four vertex numbers per face; a negative fourth marks a triangle.
   */
  faces: Int32Array;
  /**
   * Three numbers per vertex. The list may be shorter than the vertices: corners past its end keep
   * 0.
   */
  vertexColors: Float32Array | null;
  /**
   * Eight numbers per face, two for each corner, so faces that share a vertex can differ there.
   */
  faceUVs: Float32Array | null;
  /** The material of each face; without it all have the first. */
  slots: Uint8Array | null;
  /** Without it every face is a polygon of one part. */
  polygonsAndGroups: Uint32Array | null;
}

/** The triangles of one part that are drawn with one material. */
interface DrawGroup {
  /**
   * Counted in drawn corners like `count`, so a group that follows two triangles starts at 6.
   */
  start: number;
  count: number;
  materialIndex: number;
  partId: number;
}

export interface PolygonTables {
  /**
   * Pairs of start and count per polygon, pointing into `faceIds`; `vertexStartCount` does the
   * same for `vertexIds`.
   */
  faceStartCount: Uint32Array;
  faceIds: Uint32Array;
  vertexStartCount: Uint32Array;
  vertexIds: Uint32Array;
}

export interface DrawnTriangles {
  positions: Float32Array;
  colors: Float32Array;
  uvs: Float32Array;
  barycentric: Uint8Array;
  /**
   * Two triangle numbers per face, found by face number and not by drawing place; the second is -1
   * for a triangle.
   */
  faceTriangles: Int32Array;
  groups: DrawGroup[];
}

export interface DrawnFaces extends DrawnTriangles {
  /** Nothing when every face is a polygon. */
  polygons: PolygonTables | null;
  /**
   * A pair per face: its polygon, then its part.
   */
  polygonsAndGroups: Uint32Array;
}

const SLICE = 2500;
/**
 * One sorting key for each value a Uint8Array can hold, so no slot falls outside.
 */
const SLOTS = 256;

/** Per drawn corner the corner of the face; a triangle uses the first three. */
const CORNERS = [0, 1, 2, 0, 2, 3];
/**
 * Spreads a quad over the unit square: corners 0 to 3 lie at (0, 0), (1, 0), (1, 1) and (0, 1),
 * listed in the order of CORNERS.
 */
const DEFAULT_UVS = [0, 0, 1, 0, 1, 1, 0, 0, 1, 1, 0, 1];

/** Every second number, from `offset` on. */
function takeHalf(pairs: Uint32Array, offset: number): Uint32Array {
  const taken = new Uint32Array(pairs.length / 2);
  for (let at = 0; at < taken.length; at++) taken[at] = pairs[at * 2 + offset];
  return taken;
}

/**
 * Counts one per face and one more per fourth corner: two triangles and a quad give 4.
 */
function countTriangles(faces: Int32Array): number {
  let triangles = faces.length / 4;
  for (let at = 3; at < faces.length; at += 4) if (faces[at] >= 0) triangles++;
  return triangles;
}

/** Writes the triangles that are drawn, face by face in the given order. */
export class TriangleWriter {
  readonly drawn: DrawnTriangles;
  readonly #source: FaceSource;
  readonly #parts: RankedIds;
  /**
   * The number of the next free triangle; all places in the drawn arrays follow from it.
   */
  #next = 0;

  /**
   * The arrays get their final size here, so each face has to be added exactly once to fill them.
   */
  constructor(source: FaceSource, parts: RankedIds) {
    this.#source = source;
    this.#parts = parts;
    const triangles = countTriangles(source.faces);
    this.drawn = {
      positions: new Float32Array(triangles * 9),
      colors: new Float32Array(triangles * 9),
      uvs: new Float32Array(triangles * 6),
      barycentric: new Uint8Array(triangles * 9),
      faceTriangles: new Int32Array(source.faces.length / 2),
      groups: [],
    };
  }

  addFace(face: number): void {
    const { faces, faceUVs } = this.#source;
    const { faceTriangles, uvs } = this.drawn;
    const isQuad = faces[face * 4 + 3] >= 0;
    const triangles = isQuad ? 2 : 1;
    faceTriangles[face * 2] = this.#next;
    faceTriangles[face * 2 + 1] = isQuad ? this.#next + 1 : -1;
    // Needs `#next` before it moves on, since a new group starts there.
    this.#extendGroup(face, triangles * 3);
    for (let place = 0; place < triangles * 3; place++) {
      this.#writeCorner(face, CORNERS[place], this.#next * 3 + place);
      if (!faceUVs) {
        uvs[this.#next * 6 + place * 2] = DEFAULT_UVS[place * 2];
        uvs[this.#next * 6 + place * 2 + 1] = DEFAULT_UVS[place * 2 + 1];
      }
    }
    this.#next += triangles;
  }

  #writeCorner(face: number, corner: number, to: number): void {
    const { vertices, faces, vertexColors, faceUVs } = this.#source;
    const { positions, colors, uvs, barycentric } = this.drawn;
    const vertex = faces[face * 4 + corner] * 3;
    positions[to * 3] = vertices[vertex];
    positions[to * 3 + 1] = vertices[vertex + 1];
    positions[to * 3 + 2] = vertices[vertex + 2];
    // Each corner of a triangle gets its 1 on another axis. Drawn corner 7 is the middle one of
    // triangle 2, so place 22 is set and the corner reads 0, 1, 0.
    barycentric[to * 3 + (to % 3)] = 1;
    if (vertexColors && vertex < vertexColors.length) {
      colors[to * 3] = vertexColors[vertex];
      colors[to * 3 + 1] = vertexColors[vertex + 1];
      colors[to * 3 + 2] = vertexColors[vertex + 2];
    }
    if (faceUVs && face * 8 < faceUVs.length) {
      uvs[to * 2] = faceUVs[face * 8 + corner * 2];
      uvs[to * 2 + 1] = faceUVs[face * 8 + corner * 2 + 1];
    }
  }

  #extendGroup(face: number, corners: number): void {
    const { groups } = this.drawn;
    const materialIndex = this.#source.slots?.[face] ?? 0;
    // Groups carry the stored part id, not its rank.
    const partId = this.#parts.ids[this.#parts.ranks[face]];
    const last = groups[groups.length - 1];
    // Only the latest group can grow, so faces of one part and material must arrive together or
    // they end up in several groups.
    if (last && last.materialIndex === materialIndex && last.partId === partId) last.count += corners;
    else groups.push({ start: this.#next * 3, count: corners, materialIndex, partId });
  }
}

/**
 * New arrays hold zeros: every face has rank 0, and the only part has id 0.
 */
export const makeOnePart = (faceAmount: number): RankedIds => ({
  ranks: new Uint32Array(faceAmount),
  ids: new Uint32Array(1),
});

/** How the vertices of a polygon of one face are listed: by the corners of the face, or by their ids. */
export type VertexOrder = 'corners' | 'rising';

export const vertexOrderOf = ({ polygonsAndGroups }: FaceSource): VertexOrder =>
  polygonsAndGroups ? 'rising' : 'corners';

/** Tables for faces that are a polygon each. They are whole when all faces are written. */
export function startPolygonPerFace(
  faces: Int32Array,
  order: VertexOrder,
): {
  tables: PolygonTables;
  write: (first: number, end: number) => void;
} {
  const count = faces.length / 4;
  let corners = 0;
  for (let at = 0; at < faces.length; at++) if (faces[at] >= 0) corners++;
  const faceIds = new Uint32Array(count);
  const vertexIds = new Uint32Array(corners);
  const vertexStartCount = new Uint32Array(count * 2);
  const faceStartCount = new Uint32Array(count * 2);
  // Carried from one call of `write` to the next, so the ranges must come in rising order without
  // gaps or repeats. A quad followed by a triangle gives the vertex ranges 0, 4 and 4, 3.
  let total = 0;
  const write = (first: number, end: number) => {
    for (let face = first; face < end; face++) {
      faceIds[face] = face;
      faceStartCount[face * 2] = face;
      faceStartCount[face * 2 + 1] = 1;
      vertexStartCount[face * 2] = total;
      for (let at = face * 4; at < face * 4 + 4; at++) if (faces[at] >= 0) vertexIds[total++] = faces[at];
      if (order === 'rising') sortRange(vertexIds, vertexStartCount[face * 2], total);
      vertexStartCount[face * 2 + 1] = total - vertexStartCount[face * 2];
    }
  };
  return { tables: { faceStartCount, faceIds, vertexStartCount, vertexIds }, write };
}

/** The faces of each polygon in their order, and its distinct vertices in rising order. */
async function gatherPolygons({ faces, vertices }: FaceSource, polygons: RankedIds): Promise<PolygonTables> {
  const count = polygons.ids.length;
  const faceIds = sortByKey(countUp(polygons.ranks.length), polygons.ranks, count);
  await yieldWhenDue();
  const faceStartCount = new Uint32Array(count * 2);
  const vertexStartCount = new Uint32Array(count * 2);
  // Room for four different vertices per face; the unused end is cut off on return.
  const vertexIds = new Uint32Array(faces.length);
  // The polygon that last listed each vertex, which finds duplicates without clearing anything
  // between polygons. It starts at -1 because 0 is a polygon.
  const lastPolygon = new Int32Array(vertices.length / 3).fill(-1);
  for (let face = 0; face < polygons.ranks.length; face++) faceStartCount[polygons.ranks[face] * 2 + 1]++;
  // Each start is the start before plus the count before: counts 2, 3, 1 become the pairs 0, 2,
  // then 2, 3, then 5, 1.
  for (let at = 2; at < faceStartCount.length; at += 2) {
    faceStartCount[at] = faceStartCount[at - 2] + faceStartCount[at - 1];
  }
  let total = 0;
  await runInSlices(count, SLICE, (from, to) => {
    for (let polygon = from; polygon < to; polygon++) {
      const start = total;
      const firstFace = faceStartCount[polygon * 2];
      for (let place = firstFace; place < firstFace + faceStartCount[polygon * 2 + 1]; place++) {
        for (let at = faceIds[place] * 4; at < faceIds[place] * 4 + 4; at++) {
          if (faces[at] < 0 || lastPolygon[faces[at]] === polygon) continue;
          lastPolygon[faces[at]] = polygon;
          vertexIds[total++] = faces[at];
        }
      }
      sortRange(vertexIds, start, total);
      vertexStartCount[polygon * 2] = start;
      vertexStartCount[polygon * 2 + 1] = total - start;
    }
  });
  return { faceStartCount, faceIds, vertexStartCount, vertexIds: vertexIds.slice(0, total) };
}

/**
 * Parts one after the other, within a part its materials, within a material the faces in their order; nothing when that
 * is the order in which they are.
 */
function orderFaces(faceAmount: number, parts: RankedIds, slots: Uint8Array | null): Uint32Array | undefined {
  // The lesser key is sorted first, and the sort by part must keep that order among equals. With
  // slots 1, 0, 1, 0 and parts 0, 0, 1, 1 the faces go from 1, 3, 0, 2 to 1, 0, 3, 2.
  const order = slots ? sortByKey(countUp(faceAmount), slots, SLOTS) : undefined;
  return parts.ids.length > 1 ? sortByKey(order ?? countUp(faceAmount), parts.ranks, parts.ids.length) : order;
}

function rankParts(stored: Uint32Array): RankedIds {
  // Part ids sit at the odd places. Ranking is skipped when they are all equal: 5, 7, 6, 7 holds
  // only part 7, so every rank stays 0.
  let at = 1;
  while (at < stored.length && stored[at] === stored[1]) at += 2;
  if (at < stored.length) return rankIds(takeHalf(stored, 1));
  return { ranks: new Uint32Array(stored.length / 2), ids: stored.slice(1, 2) };
}

/** Whether every face is a polygon, with corners of its own. */
function isPolygonPerFace(polygonsAndGroups: Uint32Array, faces: Int32Array): boolean {
  for (let at = 0; at < faces.length; at += 4) {
    const [a, b, c, d] = [faces[at], faces[at + 1], faces[at + 2], faces[at + 3]];
    // The negative fourth number of a triangle differs from its vertices, so one test serves both
    // shapes. A face with corners 4, 4, 7 fails, as its polygon has to list 4 only once.
    const hasOwnCorners = a !== b && b !== c && c !== a && d !== a && d !== b && d !== c;
    if (polygonsAndGroups[at / 2] !== at / 4 || !hasOwnCorners) return false;
  }
  return true;
}

/** Whether the faces are triangles that are drawn in their order, each a polygon. */
export function areDrawnInOrder({ faces, slots, polygonsAndGroups }: FaceSource): boolean {
  // A quad takes two triangles and would shift the number of every later face.
  for (let at = 3; at < faces.length; at += 4) if (faces[at] >= 0) return false;
  if (slots && !slots.every((slot) => slot === slots[0])) return false;
  return (
    polygonsAndGroups === null ||
    (rankParts(polygonsAndGroups).ids.length === 1 && isPolygonPerFace(polygonsAndGroups, faces))
  );
}

/** Derives triangles, draw groups and polygon tables. */
export async function drawFaces(source: FaceSource): Promise<DrawnFaces> {
  const { faces, slots, polygonsAndGroups: stored } = source;
  const faceAmount = faces.length / 4;
  const parts = stored ? rankParts(stored) : makeOnePart(faceAmount);
  await yieldWhenDue();
  const order = orderFaces(faceAmount, parts, slots);
  const writer = new TriangleWriter(source, parts);
  await runInSlices(faceAmount, SLICE, (from, to) => {
    for (let place = from; place < to; place++) writer.addFace(order ? order[place] : place);
  });

  // Each face becomes the polygon of its own number; the odd places stay 0, the one part.
  if (!stored) {
    const polygonsAndGroups = new Uint32Array(faceAmount * 2);
    for (let face = 0; face < faceAmount; face++) polygonsAndGroups[face * 2] = face;
    return { ...writer.drawn, polygons: null, polygonsAndGroups };
  }
  if (isPolygonPerFace(stored, faces)) return { ...writer.drawn, polygons: null, polygonsAndGroups: stored };
  const ranked = rankIds(takeHalf(stored, 0));
  await yieldWhenDue();
  const polygons = await gatherPolygons(source, ranked);
  await yieldWhenDue();
  // Changes the caller's array: polygon ids give way to ranks, which are the places in the new
  // tables. Part ids remain.
  for (let face = 0; face < faceAmount; face++) stored[face * 2] = ranked.ranks[face];
  return { ...writer.drawn, polygons, polygonsAndGroups: stored };
}
