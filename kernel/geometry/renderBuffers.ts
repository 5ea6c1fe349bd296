/*
 * Turns the vertices and faces of a geometry into what is drawn: triangle buffers, draw groups,
 * and tables that tell which faces and vertices each polygon has. A face takes four numbers, and a
 * negative fourth marks a triangle. Both ways through the code feed a writer face by face, let it
 * set the attributes, and then store the polygon tables and reset the selection. One way works in
 * slices and sorts the faces by part and material; the other runs in one go for a single part and
 * material.
 */
import { THREEkv } from '../base/namespace';
import { nextTurn, runInSlices, yieldWhenDue } from '../base/slices';
import { countUp, type RankedIds, rankIds, sortByKey, sortRange } from '../base/sorting';
import { publish } from '../base/utilities';
import type { Geometry } from './contracts';
import { polygonsAndGroupsOf } from './layout';
import { RenderAttribute } from './renderAttribute';

const SLICE = 2500;
/**
 * Material slots are stored as bytes, so 256 keys cover every possible value when sorting by them.
 */
const SLOTS = 256;

/** Per drawn corner the corner of the face; a triangle uses the first three. */
const CORNERS = [0, 1, 2, 0, 2, 3];
/**
 * One u, v pair per drawn corner, in step with the corner list above: corner 0 gets (0, 0), corner
 * 1 (1, 0), corner 2 (1, 1) and corner 3 (0, 1).
 */
const DEFAULT_UVS = [0, 0, 1, 0, 1, 1, 0, 0, 1, 1, 0, 1];

/** The triangles of one part that are drawn with one material. */
interface DrawGroup {
  /**
   * Start and count are in drawn corners, three per triangle.
   */
  start: number;
  count: number;
  materialIndex: number;
  partId: number;
}

export interface PolygonTables {
  /**
   * Both start-count tables hold two numbers per polygon: where its run begins in the matching id
   * list, and how long it is.
   */
  faceStartCount: Uint32Array;
  faceIds: Uint32Array;
  vertexStartCount: Uint32Array;
  vertexIds: Uint32Array;
}

/** Every second number, from `offset` on. */
function takeHalf(pairs: Uint32Array, offset: number): Uint32Array {
  const taken = new Uint32Array(pairs.length / 2);
  for (let at = 0; at < taken.length; at++) taken[at] = pairs[at * 2 + offset];
  return taken;
}

/** While sculpting the array has spare room. */
const facesInUse = (geometry: Geometry) => geometry.getFaces().subarray(0, geometry.getFaceAmount() * 4);

function countTriangles(faces: Int32Array): number {
  // One triangle per face and another for each fourth corner: a triangle and a quad give 2 + 1 =
  // 3. The writer sizes its buffers by this, so it must agree with what is added per face.
  let triangles = faces.length / 4;
  for (let at = 3; at < faces.length; at += 4) if (faces[at] >= 0) triangles++;
  return triangles;
}

/** Writes the triangles that are drawn, face by face in the given order. */
class TriangleWriter {
  readonly faceTriangles: Int32Array;
  readonly groups: DrawGroup[] = [];
  readonly #positions: Float32Array;
  readonly #colors: Float32Array;
  readonly #uvs: Float32Array;
  readonly #barycentric: Uint8Array;
  readonly #vertices: Float64Array;
  readonly #faces: Int32Array;
  readonly #vertexColors: Float32Array | null;
  readonly #faceUVs: Float32Array | null;
  readonly #slots: Uint8Array | null;
  readonly #parts: RankedIds;
  /**
   * Number of the next triangle to write; positions, groups and face triangles are all derived
   * from it.
   */
  #next = 0;

  constructor(geometry: Geometry, parts: RankedIds, slots: Uint8Array | null) {
    this.#vertices = geometry.getVertices();
    this.#faces = facesInUse(geometry);
    this.#vertexColors = geometry.getVertexColors();
    this.#faceUVs = geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null;
    this.#slots = slots;
    this.#parts = parts;
    this.faceTriangles = new Int32Array(this.#faces.length / 2);
    const triangles = countTriangles(this.#faces);
    this.#positions = new Float32Array(triangles * 9);
    this.#colors = new Float32Array(triangles * 9);
    this.#uvs = new Float32Array(triangles * 6);
    this.#barycentric = new Uint8Array(triangles * 9);
  }

  /**
   * Has to be called once for each face, in drawing order, because the triangles are numbered as
   * they come.
   */
  addFace(face: number): void {
    const isQuad = this.#faces[face * 4 + 3] >= 0;
    const triangles = isQuad ? 2 : 1;
    this.faceTriangles[face * 2] = this.#next;
    this.faceTriangles[face * 2 + 1] = isQuad ? this.#next + 1 : -1;
    // The group must be extended before the counter moves on, since a new group starts at the
    // current triangle.
    this.#extendGroup(face, triangles * 3);
    for (let place = 0; place < triangles * 3; place++) {
      this.#writeCorner(face, CORNERS[place], this.#next * 3 + place);
      if (!this.#faceUVs) {
        this.#uvs[this.#next * 6 + place * 2] = DEFAULT_UVS[place * 2];
        this.#uvs[this.#next * 6 + place * 2 + 1] = DEFAULT_UVS[place * 2 + 1];
      }
    }
    this.#next += triangles;
  }

  writeInto(geometry: Geometry): void {
    const corners = this.#next * 3;
    // Disposing first lets the renderer release the buffers of the old attributes before they are
    // replaced.
    geometry.dispose();
    geometry.setAttribute('position', new RenderAttribute(this.#positions, 3));
    // Normals, edge states and selection start as zeros and are not computed here.
    geometry.setAttribute('normal', new RenderAttribute(new Float32Array(corners * 3), 3));
    geometry.setAttribute('color', new RenderAttribute(this.#colors, 3));
    geometry.setAttribute('uv', new RenderAttribute(this.#uvs, 2));
    geometry.setAttribute('barycentric', new RenderAttribute(this.#barycentric, 3));
    geometry.setAttribute('edgestates', new RenderAttribute(new Uint8Array(corners * 3), 3));
    geometry.setAttribute('selection', new RenderAttribute(new Uint8Array(corners), 1));
    geometry.setFaceTriangles(this.faceTriangles);
    geometry.groups = this.groups;
  }

  #writeCorner(face: number, corner: number, to: number): void {
    // Already multiplied by three, so it indexes the coordinates and can be compared directly with
    // the length of the colours.
    const vertex = this.#faces[face * 4 + corner] * 3;
    this.#positions[to * 3] = this.#vertices[vertex];
    this.#positions[to * 3 + 1] = this.#vertices[vertex + 1];
    this.#positions[to * 3 + 2] = this.#vertices[vertex + 2];
    // Triangles begin at multiples of three, so the remainder is the place within the triangle:
    // corner 7 is the second of its triangle and gets (0, 1, 0).
    this.#barycentric[to * 3 + (to % 3)] = 1;
    // Vertices past the end of a shorter colour array stay at zero, which is black.
    if (this.#vertexColors && vertex < this.#vertexColors.length) {
      this.#colors[to * 3] = this.#vertexColors[vertex];
      this.#colors[to * 3 + 1] = this.#vertexColors[vertex + 1];
      this.#colors[to * 3 + 2] = this.#vertexColors[vertex + 2];
    }
    // Faces past the end of the stored coordinates keep zeros; the default ones apply only when
    // the geometry uses none at all.
    if (this.#faceUVs && face * 8 < this.#faceUVs.length) {
      this.#uvs[to * 2] = this.#faceUVs[face * 8 + corner * 2];
      this.#uvs[to * 2 + 1] = this.#faceUVs[face * 8 + corner * 2 + 1];
    }
  }

  #extendGroup(face: number, corners: number): void {
    const materialIndex = this.#slots ? this.#slots[face] : 0;
    // The rank is turned back into the stored part number, so groups carry the number the geometry
    // knows.
    const partId = this.#parts.ids[this.#parts.ranks[face]];
    const last = this.groups[this.groups.length - 1];
    // Only the last group can grow, so faces of one part and material must come in a row to share
    // it. A quad followed by a triangle makes one group of 6 + 3 = 9 corners.
    if (last && last.materialIndex === materialIndex && last.partId === partId) last.count += corners;
    else this.groups.push({ start: this.#next * 3, count: corners, materialIndex, partId });
  }
}

/** Without polygons every face becomes one, with its corners in their order. */
function makePolygonPerFace(faces: Int32Array): PolygonTables {
  const count = faces.length / 4;
  // Sized as if every face were a quad and cut at the end: a triangle and a quad fill 7 of 8
  // places, with starts 0 and 3.
  const vertexIds = new Uint32Array(faces.length);
  const vertexStartCount = new Uint32Array(count * 2);
  // Filled with ones for the counts; the loop overwrites just the starts at the even places.
  const faceStartCount = new Uint32Array(count * 2).fill(1);
  let total = 0;
  for (let face = 0; face < count; face++) {
    faceStartCount[face * 2] = face;
    vertexStartCount[face * 2] = total;
    for (let at = face * 4; at < face * 4 + 4; at++) if (faces[at] >= 0) vertexIds[total++] = faces[at];
    vertexStartCount[face * 2 + 1] = total - vertexStartCount[face * 2];
  }
  return { faceStartCount, faceIds: countUp(count), vertexStartCount, vertexIds: vertexIds.slice(0, total) };
}

/** The faces of each polygon in their order, and its distinct vertices in rising order. */
async function gatherPolygons(geometry: Geometry, polygons: RankedIds): Promise<PolygonTables> {
  const faces = geometry.getFaces();
  const count = polygons.ids.length;
  const faceIds = sortByKey(countUp(polygons.ranks.length), polygons.ranks, count);
  await yieldWhenDue();
  const faceStartCount = new Uint32Array(count * 2);
  const vertexStartCount = new Uint32Array(count * 2);
  const vertexIds = new Uint32Array(faces.length);
  // Remembers for each vertex the last polygon that took it, which finds duplicates without
  // clearing anything between polygons. It begins at -1 because 0 is a valid polygon.
  const lastPolygon = new Int32Array(geometry.getVertexAmount()).fill(-1);
  // Counts go into the odd places first, and the starts then follow as running sums: counts of 2,
  // 3 and 1 give starts 0, 2 and 5.
  for (let face = 0; face < polygons.ranks.length; face++) faceStartCount[polygons.ranks[face] * 2 + 1]++;
  for (let at = 2; at < faceStartCount.length; at += 2) {
    faceStartCount[at] = faceStartCount[at - 2] + faceStartCount[at - 1];
  }
  // Kept outside the slices, so that each one goes on writing where the previous one ended.
  let total = 0;
  await runInSlices(count, SLICE, (from, to) => {
    for (let polygon = from; polygon < to; polygon++) {
      const start = total;
      const firstFace = faceStartCount[polygon * 2];
      for (let place = firstFace; place < firstFace + faceStartCount[polygon * 2 + 1]; place++) {
        for (let at = faceIds[place] * 4; at < faceIds[place] * 4 + 4; at++) {
          // Skips the absent fourth corner of a triangle and vertices that this polygon already
          // has.
          if (faces[at] < 0 || lastPolygon[faces[at]] === polygon) continue;
          lastPolygon[faces[at]] = polygon;
          vertexIds[total++] = faces[at];
        }
      }
      // Sorts only the run of this polygon; the runs before it are finished.
      sortRange(vertexIds, start, total);
      vertexStartCount[polygon * 2] = start;
      vertexStartCount[polygon * 2 + 1] = total - start;
    }
  });
  return { faceStartCount, faceIds, vertexStartCount, vertexIds: vertexIds.slice(0, total) };
}

function writePolygons(geometry: Geometry, tables: PolygonTables): void {
  const count = tables.faceStartCount.length / 2;
  geometry.setPolygonFaceStartCount(tables.faceStartCount);
  geometry.setPolygonFaceIds(tables.faceIds);
  geometry.setPolygonVertexStartCount(tables.vertexStartCount);
  geometry.setPolygonVertexIds(tables.vertexIds);
  geometry.setPolygonNormals(new Float32Array(count * 3));
  geometry.setPolygonSelectionFlags(new Uint8Array(count));
}

function clearNormalsAndSelection(geometry: Geometry): void {
  const vertices = geometry.getVertexAmount();
  const faces = geometry.getFaceAmount();
  // Normals of the right length are kept with their values; only arrays that no longer fit are
  // replaced by zeros. The selection flags below are always new.
  if (geometry.getFaceNormals().length !== faces * 3) geometry.setFaceNormals(new Float64Array(faces * 3));
  if (geometry.getVertexNormals().length !== vertices * 3) geometry.setVertexNormals(new Float64Array(vertices * 3));
  geometry.setVertexSelectionFlags(new Uint8Array(vertices));
  geometry.setFaceSelectionFlags(new Uint8Array(faces));
}

/** Parts one after the other, within a part its materials, within a material the faces in their order. */
function orderFaces(faceAmount: number, parts: RankedIds, slots: Uint8Array | null): Uint32Array {
  // Sorted by the lesser key first: the later sort by part must leave faces of equal rank in their
  // order, or the materials within a part would be mixed again. With a single part that second
  // sort is skipped.
  const order = slots ? sortByKey(countUp(faceAmount), slots, SLOTS) : countUp(faceAmount);
  return parts.ids.length > 1 ? sortByKey(order, parts.ranks, parts.ids.length) : order;
}

function hasSlotPerFace(geometry: Geometry): boolean {
  // Slots count only if there is at least one for every face; otherwise all faces are drawn with
  // material 0.
  return geometry.areFaceTexturesUsed() && (geometry.getFaceTextures()?.length ?? 0) >= geometry.getFaceAmount();
}

/**
 * Derives from the vertices and faces what is drawn: triangles, draw groups and polygon tables. The geometry must
 * not change meanwhile. False when there is nothing to draw.
 */
export async function extractFromVerticesAndFaces(geometry: Geometry): Promise<boolean> {
  const faceAmount = geometry.getFaceAmount();
  // With nothing to draw only the bounds are refreshed; attributes, groups and polygon tables stay
  // as they were.
  if (geometry.getVertexAmount() === 0 || faceAmount === 0) {
    geometry.computeBoundingBox();
    geometry.computeBoundingSphere();
    return false;
  }
  const stored = polygonsAndGroupsOf(geometry);
  // The stored pairs are polygon and part of each face. If their length does not match the faces,
  // they are ignored, and every face becomes a polygon of its own in part 0.
  const hasPolygons = stored.length === faceAmount * 2;
  const parts = hasPolygons
    ? rankIds(takeHalf(stored, 1))
    : { ranks: new Uint32Array(faceAmount), ids: new Uint32Array(1) };
  await yieldWhenDue();
  const slots = hasSlotPerFace(geometry) ? geometry.getFaceTextures() : null;
  const order = orderFaces(faceAmount, parts, slots);
  const writer = new TriangleWriter(geometry, parts, slots);
  await runInSlices(faceAmount, SLICE, (from, to) => {
    for (let place = from; place < to; place++) writer.addFace(order[place]);
  });

  const polygons = hasPolygons
    ? rankIds(takeHalf(stored, 0))
    : { ranks: countUp(faceAmount), ids: countUp(faceAmount) };
  await yieldWhenDue();
  const tables = hasPolygons ? await gatherPolygons(geometry, polygons) : makePolygonPerFace(facesInUse(geometry));
  await yieldWhenDue();
  const polygonsAndGroups = hasPolygons ? stored : new Uint32Array(faceAmount * 2);
  // Polygon numbers are replaced by their ranks, without gaps, so that they index the tables: 7,
  // 7, 12 becomes 0, 0, 1. The part at the odd place is kept, or stays 0 in a new array.
  for (let face = 0; face < faceAmount; face++) polygonsAndGroups[face * 2] = polygons.ranks[face];
  await yieldWhenDue();
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();

  // What is drawn and the tables that explain it change in one turn, so that nobody ever finds them apart.
  await nextTurn();
  writer.writeInto(geometry);
  writePolygons(geometry, tables);
  clearNormalsAndSelection(geometry);
  geometry.setFacePolygonsAndGroups(polygonsAndGroups);
  return true;
}

/** The same in one go, for a geometry of one part and one material whose every face is a polygon. */
export function drawPlainFaces(geometry: Geometry): void {
  const polygonsAndGroups = new Uint32Array(geometry.getFaceAmount() * 2);
  // Polygon numbers equal face numbers, matching the tables made below; the odd places stay zero,
  // which puts every face in part 0.
  for (let face = 0; face < polygonsAndGroups.length / 2; face++) polygonsAndGroups[face * 2] = face;
  drawFacesAtOnce(geometry, makePolygonPerFace(facesInUse(geometry)));
  geometry.setFacePolygonsAndGroups(polygonsAndGroups);
}

/** The same at once, for a generator that knows its polygons and has one part and one material. */
export function drawFacesAtOnce(geometry: Geometry, tables: PolygonTables): void {
  const faceAmount = geometry.getFaceAmount();
  // All ranks are zero and the only part id is 0, so without slots every face falls into one draw
  // group.
  const writer = new TriangleWriter(geometry, { ranks: new Uint32Array(faceAmount), ids: new Uint32Array(1) }, null);
  // Faces are drawn in their stored order. The polygon and part of each face are not written here,
  // so the caller has to set them.
  for (let face = 0; face < faceAmount; face++) writer.addFace(face);
  writer.writeInto(geometry);
  writePolygons(geometry, tables);
  clearNormalsAndSelection(geometry);
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

const functions = { extractFromVerticesAndFaces };

declare module '../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

// Runs when the module is loaded; the declaration above takes its type from the same object, so a
// function added there is both typed and published.
publish(THREEkv.GeometryUtils, functions);
