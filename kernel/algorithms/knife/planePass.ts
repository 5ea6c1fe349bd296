/*
 * Runs one plane over the faces of a geometry and writes the result back into it. The vertices are
 * classified to count the faces that the plane meets, the arrays are made large enough for the
 * worst case, the cutter works through the faces in slices, and the arrays are then shortened to
 * what was used. Faces are read from `source`, so the geometry can get new face arrays while the
 * old ones stay at hand for an abort.
 */
import { Vector3 } from 'three';
import { extendArray } from '../../base/arrays';
import { type LongOperation, runInSlices } from '../../base/slices';
import type { Geometry } from '../../geometry/contracts';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import type { CutSource, CutState } from '../../mesh/cutting/knifeSupport';
import { ON_PLANE } from './cutTable';
import type { FaceCutter, PlanePass } from './faceCutter';

const SLICE = 2500;
/** The most that a face can add: a warped quad is cut as two triangles. */
const MOST_NEW_VERTICES = 4;
const MOST_NEW_FACES = 3;

/**
 * Scratch vector, overwritten for each vertex, so that a large mesh does not allocate one per
 * point.
 */
const point = new Vector3();

/** Per vertex its side of the plane. */
export function classifyVertices(geometry: Geometry, plane: IntersectionPlane, tolerance?: number): Int8Array {
  const vertices = geometry.getVertices();
  const sides = new Int8Array(geometry.getVertexAmount());
  for (let vertex = 0; vertex < sides.length; vertex++) {
    sides[vertex] = plane.classifyPointSide(point.fromArray(vertices, vertex * 3), tolerance);
  }
  return sides;
}

function countMetFaces(faces: Int32Array, sides: Int8Array): number {
  let met = 0;
  for (let at = 0; at < faces.length; at += 4) {
    const side = sides[faces[at]];
    // A face is left out of the count only if its corners all lie strictly on one side. Corners on
    // the plane make it count as met, so the estimate errs upwards. A negative fourth index marks
    // a triangle.
    const isAside = side !== ON_PLANE && sides[faces[at + 1]] === side && sides[faces[at + 2]] === side;
    if (!isAside || (faces[at + 3] >= 0 && sides[faces[at + 3]] !== side)) met++;
  }
  return met;
}

export function readSource(geometry: Geometry, selectionArray: CutSource['selectionArray']): CutSource {
  return {
    faces: geometry.getFaces(),
    faceUVs: geometry.getFaceUVs(),
    faceTextures: geometry.getFaceTextures(),
    facePolygonsAndGroups: geometry._faceData.polygonsAndGroups(),
    selectionArray,
  };
}

function makeRoom({ geometry, source, plane, tolerance }: PlanePass): void {
  const met = countMetFaces(source.faces, classifyVertices(geometry, plane, tolerance));
  // For example, 100 faces of which 10 are met get room for 130 faces and 40 more vertices.
  const faces = source.faces.length / 4 + met * MOST_NEW_FACES;
  const colors = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
  geometry.setVertices(extendArray(geometry.getVertices(), met * MOST_NEW_VERTICES * 3));
  if (colors) geometry.setVertexColors(extendArray(colors, met * MOST_NEW_VERTICES * 3));
  // New arrays, not enlarged ones: `source` still holds the old faces, which are read during the
  // cut and put back after an abort.
  geometry.setFaces(new Int32Array(faces * 4));
  geometry.setFacePolygonsAndGroups(new Uint32Array(faces * 2));
  if (geometry.areFaceUVsUsed()) geometry.setFaceUVs(new Float32Array(faces * 8));
  if (geometry.areFaceTexturesUsed()) geometry.setFaceTextures(new Uint8Array(faces));
}

function trim(geometry: Geometry, { vertexCount, faceCount }: Pick<CutState, 'vertexCount' | 'faceCount'>): void {
  geometry.setVertices(geometry.getVertices().slice(0, vertexCount * 3));
  geometry.setVertexColors(geometry.getVertexColors()?.slice(0, vertexCount * 3));
  geometry.setFaces(geometry.getFaces().slice(0, faceCount * 4));
  geometry.setFacePolygonsAndGroups(polygonsAndGroupsOf(geometry).slice(0, faceCount * 2));
  geometry.setFaceUVs(geometry.getFaceUVs()?.slice(0, faceCount * 8));
  geometry.setFaceTextures(geometry.getFaceTextures()?.slice(0, faceCount));
  // Every fourth number is the fourth corner; the geometry has only triangles when all of those
  // are negative.
  geometry._hasOnlyTriangles = geometry.getFaces().every((vertex, at) => at % 4 < 3 || vertex < 0);
}

function putBack({ geometry, source }: PlanePass, vertexCount: number): void {
  geometry.setFaces(source.faces);
  geometry.setFacePolygonsAndGroups(source.facePolygonsAndGroups);
  geometry.setFaceUVs(source.faceUVs);
  geometry.setFaceTextures(source.faceTextures);
  // The old vertices were kept at the front when room was made, so cutting off the tail restores
  // them.
  trim(geometry, { vertexCount, faceCount: source.faces.length / 4 });
}

/** Cuts all faces with one plane. False when the operation was aborted: the geometry is then as before the pass. */
export async function runPlanePass(pass: PlanePass, cutter: FaceCutter, operation?: LongOperation): Promise<boolean> {
  const { faces, selectionArray } = pass.source;
  // Read before the first cut, because an abort needs the count from before the pass.
  const { vertexCount } = cutter.state;
  const cutFaces = (from: number, to: number) => {
    for (let face = from; face < to; face++) {
      // An empty selection stands for all faces.
      cutter.cut(pass, face, selectionArray.length === 0 || Boolean(selectionArray[face]));
    }
  };
  makeRoom(pass);
  const isWhole = await runInSlices(faces.length / 4, SLICE, cutFaces, operation);
  if (isWhole) trim(pass.geometry, cutter.state);
  else putBack(pass, vertexCount);
  return isWhole;
}
