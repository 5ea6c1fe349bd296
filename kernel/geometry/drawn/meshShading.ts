import { type Color, Vector3 } from 'three';
import { DEFAULT_COLOR } from '../../base/constants';
import { type CancelableProcess, hooks } from '../../base/hooks';
import { runPass } from '../../base/slices';
import { PARAMETER, PARAMETERS_PER_SLOT } from '../../materials/slotNumbers';
import type { Geometry, Ids } from '../contracts';

const FACES_PER_STEP = 7500;
const SLICE = 20_000;

/** The corners of a face at the six places where a face of two render triangles is drawn. */
const DRAWN_CORNERS = [0, 1, 2, 0, 2, 3];

const sum = new Vector3();

/** Copies three numbers per corner of a face to where the face is drawn. */
function drawFace(geometry: Geometry, face: number, source: ArrayLike<number>, target: Float32Array): void {
  const faces = geometry.getFaces();
  const triangles = geometry.getFaceTriangles();
  for (let place = 0; place < 6; place++) {
    const triangle = triangles[face * 2 + (place < 3 ? 0 : 1)];
    if (triangle < 0) return;
    const from = faces[face * 4 + DRAWN_CORNERS[place]] * 3;
    const to = triangle * 9 + (place % 3) * 3;
    target[to] = source[from];
    target[to + 1] = source[from + 1];
    target[to + 2] = source[from + 2];
  }
}

/** Writes the unit normal of corners a, b and c; false when they lie on one line. */
function writeNormal(vertices: Float64Array, a: number, b: number, c: number, out: Float64Array, at: number): boolean {
  const ux = vertices[b] - vertices[a];
  const uy = vertices[b + 1] - vertices[a + 1];
  const uz = vertices[b + 2] - vertices[a + 2];
  const vx = vertices[c] - vertices[a];
  const vy = vertices[c + 1] - vertices[a + 1];
  const vz = vertices[c + 2] - vertices[a + 2];
  const x = uy * vz - uz * vy;
  const y = uz * vx - ux * vz;
  const z = ux * vy - uy * vx;
  const length = Math.sqrt(x * x + y * y + z * z);
  if (!(length > 0)) return false;
  out[at] = x / length;
  out[at + 1] = y / length;
  out[at + 2] = z / length;
  return true;
}

/** The normals of the faces; one without area looks up. */
function writeFaceNormals(geometry: Geometry, normals: Float64Array, first: number, end: number): void {
  const vertices = geometry.getVertices();
  const faces = geometry.getFaces();
  for (let face = first; face < end; face++) {
    const a = faces[face * 4] * 3;
    const c = faces[face * 4 + 2] * 3;
    const d = faces[face * 4 + 3] * 3;
    if (writeNormal(vertices, a, faces[face * 4 + 1] * 3, c, normals, face * 3)) continue;
    if (d >= 0 && writeNormal(vertices, a, c, d, normals, face * 3)) continue;
    normals[face * 3] = 0;
    normals[face * 3 + 1] = 1;
    normals[face * 3 + 2] = 0;
  }
}

/** Adds the normal of each face to those of its corners. */
function addToCorners(faces: Int32Array, faceNormals: Float64Array, sums: Float64Array, first: number, end: number) {
  for (let at = first * 4; at < end * 4; at++) {
    if (faces[at] < 0) continue;
    const vertex = faces[at] * 3;
    const face = (at >> 2) * 3;
    sums[vertex] += faceNormals[face];
    sums[vertex + 1] += faceNormals[face + 1];
    sums[vertex + 2] += faceNormals[face + 2];
  }
}

function normalize(vectors: Float64Array, first: number, end: number): void {
  for (let at = first * 3; at < end * 3; at += 3) {
    const x = vectors[at];
    const y = vectors[at + 1];
    const z = vectors[at + 2];
    const length = Math.sqrt(x * x + y * y + z * z) || 1;
    vectors[at] = x / length;
    vectors[at + 1] = y / length;
    vectors[at + 2] = z / length;
  }
}

/** A polygon takes the normal of the last face in its list. */
function writePolygonNormals(
  geometry: Geometry,
  faceNormals: Float64Array,
  normals: Float32Array,
  first: number,
  end: number,
): void {
  const startCount = geometry.getPolygonFaceStartCount();
  const faceIds = geometry.getPolygonFaceIds();
  for (let polygon = first; polygon < end; polygon++) {
    const last = startCount[polygon * 2] + startCount[polygon * 2 + 1] - 1;
    for (let axis = 0; axis < 3; axis++) normals[polygon * 3 + axis] = faceNormals[faceIds[last] * 3 + axis];
  }
}

function averageOf(normals: ArrayLike<number>, upscale: number): Vector3 {
  sum.set(0, 0, 0);
  for (let at = 0; at < normals.length; at += 3) {
    sum.x += normals[at];
    sum.y += normals[at + 1];
    sum.z += normals[at + 2];
  }
  return sum.clone().multiplyScalar(upscale).round().divideScalar(upscale).normalize();
}

/** Most who move vertices know the geometry alone; a smooth material must not turn flat by their hand. */
const latestParameters = new WeakMap<Geometry, ArrayLike<number>>();

/** Says of each slot whether its faces are drawn with the normals of their vertices. */
function readSmoothSlots(geometry: Geometry, given?: ArrayLike<number> | null): Uint8Array {
  if (given) latestParameters.set(geometry, given);
  const parameters = latestParameters.get(geometry);
  const smooth = new Uint8Array(256).fill(geometry._smoothRendering ? 1 : 0);
  const slots = (parameters?.length ?? 0) / PARAMETERS_PER_SLOT;
  for (let slot = 0; slot < slots; slot++) {
    if (parameters?.[slot * PARAMETERS_PER_SLOT + PARAMETER.smoothShading] === 1) smooth[slot] = 1;
  }
  return smooth;
}

/** The normals of a geometry, while they are written. */
interface NormalArrays {
  ofFaces: Float64Array;
  ofVertices: Float64Array;
  ofPolygons: Float32Array;
}

const makeNormalArrays = (geometry: Geometry): NormalArrays => ({
  ofFaces: new Float64Array(geometry.getFaceAmount() * 3),
  ofVertices: new Float64Array(geometry.getVertexAmount() * 3),
  ofPolygons: new Float32Array(geometry.getPolygonAmount() * 3),
});

/** Within one turn nobody meets them half written, and fresh memory takes longer than the normals themselves. */
function clearNormalArrays(geometry: Geometry): NormalArrays {
  const [ofFaces, ofVertices] = [geometry.getFaceNormals(), geometry.getVertexNormals()];
  const ofPolygons = geometry.getPolygonNormals();
  const areFitting =
    ofFaces.length === geometry.getFaceAmount() * 3 &&
    ofVertices.length === geometry.getVertexAmount() * 3 &&
    ofPolygons.length === geometry.getPolygonAmount() * 3;
  if (!areFitting) return makeNormalArrays(geometry);
  return { ofFaces: ofFaces.fill(0), ofVertices: ofVertices.fill(0), ofPolygons: ofPolygons.fill(0) };
}

/** The passes that renew all normals, one after the other, each over a number of elements. */
class NormalsUpdate {
  readonly passes: readonly { count: number; run: (first: number, end: number) => void }[];
  readonly #geometry: Geometry;
  readonly #normals: NormalArrays;
  readonly #smoothSlots: Uint8Array;

  constructor(geometry: Geometry, normals: NormalArrays, materialParameters?: ArrayLike<number> | null) {
    const [faces, vertices] = [geometry.getFaceAmount(), geometry.getVertexAmount()];
    const polygons = geometry.getPolygonAmount();
    const { ofFaces, ofVertices, ofPolygons } = normals;
    this.#geometry = geometry;
    this.#normals = normals;
    this.#smoothSlots = readSmoothSlots(geometry, materialParameters);
    this.passes = [
      { count: faces, run: (first, end) => writeFaceNormals(geometry, ofFaces, first, end) },
      { count: faces, run: (first, end) => addToCorners(geometry.getFaces(), ofFaces, ofVertices, first, end) },
      { count: vertices, run: (first, end) => normalize(ofVertices, first, end) },
      { count: polygons, run: (first, end) => writePolygonNormals(geometry, ofFaces, ofPolygons, first, end) },
      { count: faces, run: (first, end) => this.#draw(first, end) },
    ];
  }

  finish(): void {
    const geometry = this.#geometry;
    const { ofFaces, ofVertices, ofPolygons } = this.#normals;
    geometry.setAveragePolygonNormal(averageOf(ofPolygons, geometry.upscale));
    geometry.setAverageFaceNormal(averageOf(ofFaces, geometry.upscale));
    geometry.setAverageVertexNormal(averageOf(ofVertices, geometry.upscale));
    geometry.setFaceNormals(ofFaces);
    geometry.setVertexNormals(ofVertices);
    geometry.setPolygonNormals(ofPolygons);
    geometry.attributes.normal.needsUpdate = true;
  }

  /** Flat or smooth, as the material of each face asks. */
  #draw(first: number, end: number): void {
    const geometry = this.#geometry;
    const drawn = geometry.getNormals();
    const triangles = geometry.getFaceTriangles();
    const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
    for (let face = first; face < end; face++) {
      if (this.#smoothSlots[slots ? slots[face] : 0] === 1) {
        drawFace(geometry, face, this.#normals.ofVertices, drawn);
        continue;
      }
      for (let half = face * 2; half < face * 2 + 2; half++) {
        if (triangles[half] >= 0) fillTriangle(drawn, triangles[half], this.#normals.ofFaces, face);
      }
    }
  }
}

function fillTriangle(drawn: Float32Array, triangle: number, faceNormals: Float64Array, face: number): void {
  for (let at = triangle * 9; at < triangle * 9 + 9; at += 3) {
    drawn[at] = faceNormals[face * 3];
    drawn[at + 1] = faceNormals[face * 3 + 1];
    drawn[at + 2] = faceNormals[face * 3 + 2];
  }
}

/** Renews all normals of the topology, and draws each face flat or smooth as its material asks. */
export function computeFaceNormals(geometry: Geometry, materialParameters?: ArrayLike<number> | null): void {
  const update = new NormalsUpdate(geometry, clearNormalArrays(geometry), materialParameters);
  for (const { count, run } of update.passes) run(0, count);
  update.finish();
}

/** The same while the page stays responsive; the geometry must not change meanwhile. */
export async function computeFaceNormalsInSlices(
  geometry: Geometry,
  materialParameters?: ArrayLike<number> | null,
): Promise<void> {
  const update = new NormalsUpdate(geometry, makeNormalArrays(geometry), materialParameters);
  for (const { count, run } of update.passes) await runPass(count, SLICE, run);
  update.finish();
}

/** Gives every render group one colour; the default where the list has none. */
export function initColorAttribs(geometry: Geometry, colors: readonly Color[]): void {
  const drawn = geometry.getColors();
  const whole = { start: 0, count: drawn.length / 3 };
  const groups = geometry.groups.length > 0 ? geometry.groups : [whole];
  for (const [index, { start, count }] of groups.entries()) {
    const { r, g, b } = colors[index] ?? DEFAULT_COLOR;
    for (let at = start * 3; at < Math.min((start + count) * 3, drawn.length); at += 3) {
      drawn[at] = r;
      drawn[at + 1] = g;
      drawn[at + 2] = b;
    }
  }
  geometry.attributes.color.needsUpdate = true;
}

/** Draws the colours of the vertices, some thousand faces at a time. */
export async function computeVertexColors(
  geometry: Geometry,
  onStart?: (process: CancelableProcess<void>) => void,
): Promise<void> {
  if (!geometry.__colorsComputed) return;
  const colors = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
  if (!colors) {
    hooks.trace('Wrong implementation used somehow');
    return;
  }
  geometry.__colorsComputed = false;
  let face = 0;
  const process = hooks.beginCancelableProcess<void>((next, complete) => {
    const end = Math.min(face + FACES_PER_STEP, geometry.getFaceAmount());
    for (; face < end; face++) drawFace(geometry, face, colors, geometry.getColors());
    if (face < geometry.getFaceAmount()) {
      next();
      return;
    }
    geometry.attributes.color.needsUpdate = true;
    complete();
  });
  onStart?.(process);
  try {
    await process.getResultPromise();
  } finally {
    geometry.__colorsComputed = true;
  }
}

/** Gives some vertices one colour and draws it on the faces around them. */
export function updateVertexColors(geometry: Geometry, vertexIds: Ids, color: Color): void {
  const colors = geometry.getVertexColors();
  if (!colors) return;
  for (let index = 0; index < vertexIds.length; index++) color.toArray(colors, vertexIds[index] * 3);
  for (const face of geometry.facesFromVertices(vertexIds)) drawFace(geometry, face, colors, geometry.getColors());
  geometry.attributes.color.needsUpdate = true;
}
