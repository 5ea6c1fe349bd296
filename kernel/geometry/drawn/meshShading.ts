import { type Color, Vector3 } from 'three';
import { DEFAULT_COLOR } from '../../base/constants';
import { type CancelableProcess, hooks } from '../../base/hooks';
import { PARAMETER, PARAMETERS_PER_SLOT } from '../../materials/slotNumbers';
import type { Geometry, Ids } from '../contracts';
import { NUMBERS_PER_FACE } from '../layout';
import {
  addUpNormals,
  drawFace,
  listNormalPasses,
  type NormalSource,
  type NormalSums,
  type Normals,
} from '../passes/normals';
import { replaceValues } from './renderAttribute';

const FACES_PER_STEP = 7500;

/** Draws three numbers per corner of a face. */
const drawFaceOf = (geometry: Geometry, face: number, source: ArrayLike<number>, target: Float32Array) =>
  drawFace(geometry.getFaces(), geometry.getFaceTriangles(), face, source, target);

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

/** What the normals follow from; the faces without the spare room that they have while sculpting. */
export function describeNormals(geometry: Geometry, materialParameters?: ArrayLike<number> | null): NormalSource {
  const isPlain = geometry._polygonData.isOnePerFace();
  return {
    vertices: geometry.getVertices(),
    faces: geometry.getFaces().subarray(0, geometry.getFaceAmount() * NUMBERS_PER_FACE),
    faceTriangles: geometry.getFaceTriangles(),
    slots: geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null,
    smoothSlots: readSmoothSlots(geometry, materialParameters),
    polygonFaceRanges: isPlain ? null : geometry.getPolygonFaceStartCount(),
    polygonFaceIds: isPlain ? null : geometry.getPolygonFaceIds(),
  };
}

/** Within one turn nobody meets them half written, and fresh memory takes longer than the normals themselves. */
function clearNormalArrays(geometry: Geometry): Normals {
  const drawn = geometry.getNormals();
  const [ofFaces, ofVertices] = [geometry.getFaceNormals(), geometry.getVertexNormals()];
  const ofPolygons = geometry.getPolygonNormals();
  const [faces, vertices, polygons] = [
    geometry.getFaceAmount(),
    geometry.getVertexAmount(),
    geometry.getPolygonAmount(),
  ];
  const areFitting =
    ofFaces.length === faces * 3 && ofVertices.length === vertices * 3 && ofPolygons.length === polygons * 3;
  if (areFitting) return { ofFaces: ofFaces.fill(0), ofVertices: ofVertices.fill(0), ofPolygons, drawn };
  return {
    ofFaces: new Float64Array(faces * 3),
    ofVertices: new Float64Array(vertices * 3),
    ofPolygons: new Float32Array(polygons * 3),
    drawn,
  };
}

/** Gives the geometry its normals, and the means of them. */
export function takeNormals(geometry: Geometry, normals: Normals, sums: NormalSums): void {
  const { ofFaces, ofVertices, ofPolygons, drawn } = normals;
  const meanOf = (sum: number[]) =>
    new Vector3().fromArray(sum).multiplyScalar(geometry.upscale).round().divideScalar(geometry.upscale).normalize();
  geometry.setAveragePolygonNormal(meanOf(sums.polygons));
  geometry.setAverageFaceNormal(meanOf(sums.faces));
  geometry.setAverageVertexNormal(meanOf(sums.vertices));
  geometry.setFaceNormals(ofFaces);
  geometry.setVertexNormals(ofVertices);
  geometry.setPolygonNormals(ofPolygons);
  replaceValues(geometry.attributes.normal, drawn);
}

/** Renews all normals of the topology, and draws each face flat or smooth as its material asks. */
export function computeFaceNormals(geometry: Geometry, materialParameters?: ArrayLike<number> | null): void {
  const normals = clearNormalArrays(geometry);
  for (const { count, run } of listNormalPasses(describeNormals(geometry, materialParameters), normals)) run(0, count);
  takeNormals(geometry, normals, addUpNormals(normals));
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
    for (; face < end; face++) drawFaceOf(geometry, face, colors, geometry.getColors());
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
  for (const face of geometry.facesFromVertices(vertexIds)) drawFaceOf(geometry, face, colors, geometry.getColors());
  geometry.attributes.color.needsUpdate = true;
}
