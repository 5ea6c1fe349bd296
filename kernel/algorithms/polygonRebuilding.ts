import { Vector3 } from 'three';
import { GrowingNumbers } from '../base/growingNumbers';
import { cancelOnly, type LongOperation, runInSlices } from '../base/slices';
import { PointTable } from '../base/weld';
import type { Geometry } from '../geometry/contracts';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { cornerCountOf, NO_ID, NUMBERS_PER_FACE, polygonsAndGroupsOf } from '../geometry/layout';
import { faceIdsOfPolygon, readVertex } from '../geometry/meshElements';
import { findQuad, optimizeQuadTriangulation } from '../mesh/quads';
import { cleanEdgePath } from '../profile/borders/meshBorders';
import { constrainedDelaunayTriangulation, type Point2 } from '../profile/fill/triangulate';

const SLICE = 2500;
/** A way round a vertex that is no longer than this times the direct one is straight. */
const STRAIGHT = 1 + 1e-9;

/** A face as the ids of its vertices. */
type Face = readonly number[];

/** A polygon that may lose vertices: the loops round it, and its new faces once it has some. */
interface Outline {
  loops: number[][];
  keptAmount: number;
  triangles?: Face[];
}

const plane = new IntersectionPlane(false);
const normal = new Vector3();
const points = [new Vector3(), new Vector3(), new Vector3(), new Vector3()] as const;

function cornersOf(geometry: Geometry, face: number): Face {
  const faces = geometry.getFaces();
  return Array.from(faces.subarray(face * NUMBERS_PER_FACE, face * NUMBERS_PER_FACE + cornerCountOf(faces, face)));
}

const facesOf = (geometry: Geometry, polygon: number): Face[] =>
  Array.from(faceIdsOfPolygon(geometry, polygon), (face) => cornersOf(geometry, face));

const areTwoTriangles = (faces: readonly Face[]) => faces.length === 2 && faces.every(({ length }) => length === 3);

function keepCorners(geometry: Geometry, loop: readonly number[], isKept: Uint8Array): void {
  const [before, here, after] = points;
  for (const [place, vertex] of loop.entries()) {
    readVertex(geometry, loop.at(place - 1) ?? vertex, before);
    readVertex(geometry, vertex, here);
    readVertex(geometry, loop[(place + 1) % loop.length], after);
    const isStraight = before.distanceTo(here) + here.distanceTo(after) <= before.distanceTo(after) * STRAIGHT;
    if (loop.length <= 4 || !isStraight) isKept[vertex] = 1;
  }
}

/** Marks the vertices that the polygon needs; nothing for one that needs them all. */
function findOutline(geometry: Geometry, polygon: number, isKept: Uint8Array): Outline | undefined {
  const faces = faceIdsOfPolygon(geometry, polygon).length <= 2 ? facesOf(geometry, polygon) : [];
  if (faces.length === 1 || areTwoTriangles(faces)) {
    for (const face of faces) for (const vertex of face) isKept[vertex] = 1;
    return undefined;
  }
  const loops: number[][] = [];
  cleanEdgePath(geometry, polygon, null, loops);
  for (const loop of loops) keepCorners(geometry, loop, isKept);
  return { loops, keptAmount: -1 };
}

/** Nothing unless the triangles end exactly at the loops. */
function triangulate(geometry: Geometry, polygon: number, loops: readonly number[][]): Face[] | undefined {
  if (loops.length === 0 || loops.some(({ length }) => length < 3)) return undefined;
  const vertices = loops.flat();
  normal.fromArray(geometry.getFaceNormals(), faceIdsOfPolygon(geometry, polygon)[0] * 3);
  plane.setFromPointAndNormal(readVertex(geometry, vertices[0]), normal);
  const projected = vertices.map(
    (vertex): Point2 => plane.projectPoint(readVertex(geometry, vertex, points[0])).toArray(),
  );
  const sides: Point2[] = [];
  for (const { length } of loops) {
    const first = sides.length;
    for (let place = 0; place < length; place++) sides.push([first + place, first + ((place + 1) % length)]);
  }
  let triangles: Face[];
  try {
    triangles = constrainedDelaunayTriangulation(projected, sides).map((corners) =>
      corners.reverse().map((at) => vertices[at]),
    );
  } catch {
    // Loops that cross each other in the projection: the polygon stays as it is.
    return undefined;
  }
  const keyOf = (from: number, to: number) => from * geometry.getVertexAmount() + to;
  const made = new Set(triangles.flatMap(([a, b, c]) => [keyOf(a, b), keyOf(b, c), keyOf(c, a)]));
  return sides.every(([from, to]) => made.has(keyOf(vertices[from], vertices[to]))) ? triangles : undefined;
}

/**
 * Makes new triangles of the vertices that stay. A polygon that cannot have any keeps its whole border, or its neighbours
 * would part from it; true when that has marked more vertices.
 */
function renewTriangles(geometry: Geometry, polygon: number, outline: Outline, isKept: Uint8Array): boolean {
  const kept = outline.loops.map((loop) => loop.filter((vertex) => isKept[vertex]));
  const keptAmount = kept.flat().length;
  if (keptAmount === outline.keptAmount) return false;
  const losesVertices = keptAmount !== geometry.getPolygonVertexStartCount()[polygon * 2 + 1];
  outline.keptAmount = keptAmount;
  outline.triangles = losesVertices ? triangulate(geometry, polygon, kept) : undefined;
  const needed = outline.triangles ? [] : outline.loops.flat().filter((vertex) => !isKept[vertex]);
  for (const vertex of needed) isKept[vertex] = 1;
  return needed.length > 0;
}

function mergeIntoQuad(geometry: Geometry, faces: Face[]): Face[] {
  if (!areTwoTriangles(faces) || new Set(faces.flat()).size !== 4) return faces;
  const [[a, b, c], [d, e, f]] = faces;
  const quad = [...findQuad(a, b, c, d, e, f)];
  for (const [place, vertex] of quad.entries()) readVertex(geometry, vertex, points[place]);
  return optimizeQuadTriangulation(...points).isQuadConvex ? [quad] : faces;
}

/** Collects the new faces; vertices at one place become one. */
class FaceWriter {
  polygonAmount = 0;
  readonly #places = new PointTable();
  readonly #newToOldVertex = new GrowingNumbers(new Uint32Array(0));
  readonly #faces = new GrowingNumbers(new Int32Array(0));
  readonly #polygonsAndGroups = new GrowingNumbers(new Uint32Array(0));
  readonly #slots = new GrowingNumbers(new Uint8Array(0));

  constructor(private readonly geometry: Geometry) {}

  get faceAmount(): number {
    return this.#slots.length;
  }

  /** All faces take the part and the slot of `model`. */
  addPolygon(faces: readonly Face[], model: number): void {
    const before = this.faceAmount;
    for (const face of faces) {
      const corners = face.map((vertex) => this.#weld(vertex));
      if (new Set(corners).size < corners.length) continue;
      for (let corner = 0; corner < NUMBERS_PER_FACE; corner++) this.#faces.push(corners[corner] ?? NO_ID);
      this.#polygonsAndGroups.push(this.polygonAmount);
      this.#polygonsAndGroups.push(polygonsAndGroupsOf(this.geometry)[model * 2 + 1]);
      this.#slots.push(this.geometry.getFaceTextures()?.[model] ?? 0);
    }
    if (this.faceAmount > before) this.polygonAmount++;
  }

  write(): void {
    const { geometry } = this;
    const newToOld = this.#newToOldVertex.view();
    const pick = <Values extends Float32Array | Float64Array>(from: Values, to: Values) => {
      for (let at = 0; at < to.length; at++) to[at] = from[newToOld[Math.floor(at / 3)] * 3 + (at % 3)];
      return to;
    };
    const colors = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
    geometry.setVertices(pick(geometry.getVertices(), new Float64Array(newToOld.length * 3)));
    geometry.setVertexColors(colors && pick(colors, new Float32Array(newToOld.length * 3)));
    geometry.setVertexSelectionFlags(new Uint8Array(newToOld.length));
    geometry.setFaces(this.#faces.finish());
    geometry._hasOnlyTriangles = this.#faces
      .view()
      .every((vertex, at) => at % NUMBERS_PER_FACE < 3 || vertex === NO_ID);
    geometry.setFacePolygonsAndGroups(this.#polygonsAndGroups.finish());
    if (geometry.areFaceUVsUsed()) geometry.setFaceUVs(new Float32Array(this.faceAmount * 8));
    if (geometry.areFaceTexturesUsed()) geometry.setFaceTextures(this.#slots.finish());
  }

  #weld(vertex: number): number {
    const { x, y, z } = readVertex(this.geometry, vertex, normal).multiplyScalar(this.geometry.upscale).round();
    const welded = this.#places.add(x, y, z);
    if (welded === this.#newToOldVertex.length) this.#newToOldVertex.push(vertex);
    return welded;
  }
}

/**
 * Makes each polygon anew without the vertices inside it and along straight stretches of its border. Answers the new faces
 * of the selected polygons; nothing when it was aborted, and then the geometry is as it was.
 */
export async function rebuildPolygons(
  geometry: Geometry,
  selected: ReadonlySet<number>,
  operation?: LongOperation | null,
): Promise<Record<number, boolean> | undefined> {
  const isKept = new Uint8Array(geometry.getVertexAmount());
  const outlines = new Map<number, Outline>();
  const forEachPolygon = (visit: (polygon: number) => void) => {
    const visitSlice = (from: number, to: number) => {
      for (let polygon = from; polygon < to; polygon++) visit(polygon);
    };
    return runInSlices(geometry.getPolygonAmount(), SLICE, visitSlice, cancelOnly(operation));
  };
  await forEachPolygon((polygon) => {
    const outline = findOutline(geometry, polygon, isKept);
    if (outline) outlines.set(polygon, outline);
  });
  for (let hasMarked = true; hasMarked; ) {
    hasMarked = false;
    await forEachPolygon((polygon) => {
      const outline = outlines.get(polygon);
      if (outline && renewTriangles(geometry, polygon, outline, isKept)) hasMarked = true;
    });
  }
  const writer = new FaceWriter(geometry);
  const ofSelected: Record<number, boolean> = {};
  await forEachPolygon((polygon) => {
    const first = writer.faceAmount;
    const faces = outlines.get(polygon)?.triangles ?? facesOf(geometry, polygon);
    writer.addPolygon(mergeIntoQuad(geometry, faces), faceIdsOfPolygon(geometry, polygon)[0]);
    for (let face = first; selected.has(polygon) && face < writer.faceAmount; face++) ofSelected[face] = true;
  });
  if (operation?.aborting) return undefined;
  writer.write();
  return ofSelected;
}
