/*
 * Holds the faces of a mesh, derives their normals, boxes and centres from the vertices, and
 * writes their corners into the drawn buffers. _faceTriangles links a face to its drawn triangles,
 * so faces and triangles may be numbered differently. After vertices move,
 * updateFacesAabbAndNormal must run before updateRenderingBuffers is asked for flat normals,
 * because the latter copies the stored ones. Searches mark faces with a rising tag shared through
 * SculptUtils. Arrays can be longer than the faces in use, so loops over all faces go by
 * getFaceAmount.
 */
import { Vector3 } from 'three';
import { copyAtOnce } from '../../base/arrays';
import { THREEkv } from '../../base/namespace';
import { SculptUtils } from '../../sculpt/sculptUtils';
import type { Geometry, Ids } from '../contracts';

import { RenderAttribute } from '../drawn/renderAttribute';
import { isPerVertex, MASKED_SHADE } from './vertexData';

/** The corners of a face that its first and second render triangle are made of. */
const CORNERS = [
  [0, 1, 2],
  [0, 2, 3],
];
const FIRST_CORNERS = CORNERS.slice(0, 1);
/**
 * Values per triangle: three corners of three values, or of two for uv.
 */
const RENDER_ATTRIBUTES = { position: 9, normal: 9, color: 9, uv: 6, barycentric: 9, edgestates: 9 } as const;
/**
 * Each corner has a 1 in a place of its own, so the value blended across the triangle tells how
 * far a point is from each side.
 */
const BARYCENTRIC = [1, 0, 0, 0, 1, 0, 0, 0, 1];
/**
 * Used for dynamic meshes, whose faces are triangles and so have no inner diagonal to hide.
 */
const EVERY_SIDE_OUTER = new Array(9).fill(1);

/** Three vertex ids per triangle; a quad (a, b, c, d) gives (a, b, c) and (a, c, d). */
export function splitFaces(faces: Int32Array): Uint32Array {
  let amount = 0;
  // A first pass counts, so that the array has its exact size: a triangle and a quad need 3 + 6 =
  // 9 places.
  for (let at = 0; at < faces.length; at += 4) amount += faces[at + 3] < 0 ? 3 : 6;
  const triangles = new Uint32Array(amount);
  let place = 0;
  for (let at = 0; at < faces.length; at += 4) {
    for (const corners of faces[at + 3] < 0 ? FIRST_CORNERS : CORNERS) {
      for (const corner of corners) triangles[place++] = faces[at + corner];
    }
  }
  return triangles;
}

/** The faces of a mesh: triangles and quads, with their places among the drawn triangles. */
export class FaceData {
  /** The number of faces while sculpting, when the arrays hold spare room. */
  _faceCount = 0;
  /**
   * Four vertex ids per face; a negative fourth one marks a triangle.
   */
  _faces: Int32Array = new Int32Array(0);
  /**
   * Two drawn triangles per face; the second is negative when the face is a triangle.
   */
  _faceTriangles: Int32Array = new Int32Array(0);
  _faceTextures: Uint8Array | null = null;
  _facePolygonsAndGroups: Uint32Array = new Uint32Array(0);
  _faceEdgeStartCount: Uint32Array = new Uint32Array(0);
  _faceEdgeIds: Uint32Array = new Uint32Array(0);
  /** Ids of the sides in the edge types, four per face. */
  _faceEdges: Int32Array = new Int32Array(0);
  /**
   * Not of unit length: they grow with the area of the face.
   */
  _faceNormals: Float64Array = new Float64Array(0);
  /** Minimum and maximum per face. */
  _faceBoxes: Float32Array = new Float32Array(0);
  _faceCenters: Float32Array = new Float32Array(0);
  _facesTagFlags: Int32Array = new Int32Array(0);
  _faceSelectionFlags: Uint8Array = new Uint8Array(0);
  _averageFaceNormal = new Vector3();
  readonly _geometry: Geometry;

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  /**
   * Copies the part in use and leaves spare room behind. Boxes, centres, tags and the ids in
   * _faceEdges are not taken along, so the copy has them empty until they are made anew.
   */
  clone(owner: Geometry, copyArray = copyAtOnce): FaceData {
    const copy = new FaceData(owner);
    const count = this.getFaceAmount();
    copy._faceCount = this._faceCount;
    copy._faces = copyArray(this._faces, count * 4);
    copy._faceNormals = copyArray(this._faceNormals, count * 3);
    copy._faceTriangles = copyArray(this._faceTriangles, count * 2);
    copy._facePolygonsAndGroups = copyArray(this.polygonsAndGroups());
    if (this._geometry.areFaceTexturesUsed())
      copy._faceTextures = this._faceTextures && copyArray(this._faceTextures, count);
    copy._faceEdgeStartCount = copyArray(this._faceEdgeStartCount);
    copy._faceEdgeIds = copyArray(this._faceEdgeIds);
    copy._faceSelectionFlags = copyArray(this._faceSelectionFlags, count);
    copy._averageFaceNormal.copy(this._averageFaceNormal);
    return copy;
  }

  getFaceAmount(): number {
    return this._geometry._sculptActive ? this._faceCount : this._faces.length / 4;
  }

  allocateArrays(): void {
    const count = this.getFaceAmount();
    this._faceBoxes = new Float32Array(count * 6);
    this._faceCenters = new Float32Array(count * 3);
    this._facesTagFlags = new Int32Array(count);
    // Normals of the right size are kept, such as those that clone has copied; the other tables
    // start from zero.
    if (this._faceNormals.length !== count * 3) this._faceNormals = new Float64Array(count * 3);
  }

  /** The polygon and the part of each face; without polygons every face stands for one, in the first part. */
  polygonsAndGroups(): Uint32Array {
    const count = this.getFaceAmount();
    // A list of any other length doesn't fit the faces and counts as no polygons.
    if (this._facePolygonsAndGroups.length === count * 2) return this._facePolygonsAndGroups;
    // Three faces give 0, 0, 1, 0, 2, 0.
    return Uint32Array.from({ length: count * 2 }, (_, at) => (at % 2 === 0 ? at / 2 : 0));
  }

  /** Twice the vector area of each face, its box and the centre of that box. */
  updateFacesAabbAndNormal(faceIds?: Ids | null): void {
    const vertices = this._geometry.getVertices();
    const { _faces: faces, _faceNormals: normals, _faceBoxes: boxes, _faceCenters: centers } = this;
    // An empty list updates nothing here, unlike in updateRenderingBuffers, where it stands for
    // all faces.
    const count = faceIds?.length ?? this.getFaceAmount();
    for (let index = 0; index < count; index++) {
      const face = faceIds ? faceIds[index] : index;
      const a = faces[face * 4] * 3;
      const b = faces[face * 4 + 1] * 3;
      const c = faces[face * 4 + 2] * 3;
      // A triangle repeats c as its fourth corner, so the minimum and maximum below need no case
      // of their own.
      const d = faces[face * 4 + 3] < 0 ? c : faces[face * 4 + 3] * 3;
      // The cross product of the diagonals is the sum of both triangles' area vectors.
      const isQuad = d !== c;
      // A triangle uses b - a and c - a, a quad c - a and d - b. For a unit square the diagonals
      // are (1, 1) and (-1, 1), and z becomes 1 * 1 - 1 * -1 = 2, twice the area.
      const ux = vertices[isQuad ? c : b] - vertices[a];
      const uy = vertices[isQuad ? c + 1 : b + 1] - vertices[a + 1];
      const uz = vertices[isQuad ? c + 2 : b + 2] - vertices[a + 2];
      const vx = vertices[d] - vertices[isQuad ? b : a];
      const vy = vertices[d + 1] - vertices[isQuad ? b + 1 : a + 1];
      const vz = vertices[d + 2] - vertices[isQuad ? b + 2 : a + 2];
      normals[face * 3] = uy * vz - uz * vy;
      normals[face * 3 + 1] = uz * vx - ux * vz;
      normals[face * 3 + 2] = ux * vy - uy * vx;
      for (let axis = 0; axis < 3; axis++) {
        const low = Math.min(vertices[a + axis], vertices[b + axis], vertices[c + axis], vertices[d + axis]);
        const high = Math.max(vertices[a + axis], vertices[b + axis], vertices[c + axis], vertices[d + axis]);
        boxes[face * 6 + axis] = low;
        boxes[face * 6 + 3 + axis] = high;
        // The middle of the box and not the mean of the corners: x values of 0, 0 and 3 give 1.5.
        centers[face * 3 + axis] = (low + high) / 2;
      }
    }
  }

  /** The faces around the vertices, each once, in the order in which they are met. */
  getFacesFromVertices(vertexIds: Ids): Uint32Array {
    const tag = ++SculptUtils.TAG_FLAG;
    const { _vertRingFace: ring, _vrfStartCount: ranges } = this._geometry._vertexData;
    const room = this.getFaceAmount();
    // Room for every face is enough, since the tag admits each one once.
    const found = new Uint32Array(SculptUtils.getMemory(room * 4), 0, room);
    const perVertex = isPerVertex(ring);
    let amount = 0;
    for (let index = 0; index < vertexIds.length; index++) {
      const id = vertexIds[index];
      const faces = perVertex ? ring[id] : ring;
      const start = perVertex ? 0 : ranges[id * 2];
      const end = perVertex ? faces.length : start + ranges[id * 2 + 1];
      for (let at = start; at < end; at++) {
        const face = faces[at];
        if (this._facesTagFlags[face] === tag) continue;
        this._facesTagFlags[face] = tag;
        found[amount++] = face;
      }
    }
    return found.slice(0, amount);
  }

  /** Writes what is drawn of the faces anew; without a list, or with an empty one, of all. */
  updateRenderingBuffers(faceIds?: Ids | null, positionsOnly = false, flatNormals = false): void {
    const chosen = faceIds && faceIds.length > 0 ? faceIds : null;
    const count = chosen?.length ?? this.getFaceAmount();
    for (let index = 0; index < count; index++) this.#writePositions(chosen ? chosen[index] : index);
    if (!positionsOnly) {
      // Smooth rendering overrides a request for flat normals.
      const flat = flatNormals && !this._geometry._smoothRendering;
      for (let index = 0; index < count; index++) this.#writeShading(chosen ? chosen[index] : index, flat);
    }
    this.#markChanged(chosen, positionsOnly);
  }

  /** Three vertex ids per triangle. */
  computeTrianglesFromFaces(): Uint32Array {
    // The view ends at the last face in use, so spare entries don't become triangles.
    return splitFaces(this._faces.subarray(0, this.getFaceAmount() * 4));
  }

  #writePositions(face: number): void {
    const vertices = this._geometry.getVertices();
    const positions = this._geometry.getPositions();
    for (let half = 0; half < 2; half++) {
      const triangle = this._faceTriangles[face * 2 + half];
      // The second half of a triangle face isn't drawn.
      if (triangle < 0) continue;
      for (let slot = 0; slot < 3; slot++) {
        const from = this._faces[face * 4 + CORNERS[half][slot]] * 3;
        // Corner 2 of triangle 5 starts at 45 + 6 = 51.
        const to = triangle * 9 + slot * 3;
        positions[to] = vertices[from];
        positions[to + 1] = vertices[from + 1];
        positions[to + 2] = vertices[from + 2];
      }
    }
  }

  #writeShading(face: number, flat: boolean): void {
    const geometry = this._geometry;
    const [normals, colors, uvs] = [geometry.getNormals(), geometry.getColors(), geometry.getUv()];
    const vertexColors = geometry.getVertexColors();
    const masks = geometry._sculptActive ? geometry._vertexData._materials : null;
    const faceUVs = geometry.getFaceUVs();
    const sourceNormals = flat ? this._faceNormals : geometry.getVertexNormals();
    for (let half = 0; half < 2; half++) {
      const triangle = this._faceTriangles[face * 2 + half];
      if (triangle < 0) continue;
      for (let slot = 0; slot < 3; slot++) {
        const corner = CORNERS[half][slot];
        const vertex = this._faces[face * 4 + corner] * 3;
        // With flat normals all corners take the one normal of the face.
        const normal = flat ? face * 3 : vertex;
        const to = triangle * 9 + slot * 3;
        // The third material value is the mask: 1 keeps the colour, 0 darkens it to MASKED_SHADE,
        // and 0.5 lies halfway between.
        const shade = masks ? MASKED_SHADE + (1 - MASKED_SHADE) * masks[vertex + 2] : 1;
        for (let axis = 0; axis < 3; axis++) {
          normals[to + axis] = sourceNormals[normal + axis];
          // A vertex past the end of the colour list leaves the drawn colour as it was.
          if (vertexColors && vertex < vertexColors.length) colors[to + axis] = vertexColors[vertex + axis] * shade;
        }
        // Eight values per face, two for each corner; faces beyond the list keep the uvs they
        // have.
        if (faceUVs && face * 8 < faceUVs.length) {
          uvs[triangle * 6 + slot * 2] = faceUVs[face * 8 + corner * 2];
          uvs[triangle * 6 + slot * 2 + 1] = faceUVs[face * 8 + corner * 2 + 1];
        }
      }
      // Faces added during a stroke take triangles whose values here may not have been filled yet.
      if (geometry.isDynamic()) {
        geometry.getBarycentric().set(BARYCENTRIC, triangle * 9);
        geometry.getEdgeStates().set(EVERY_SIDE_OUTER, triangle * 9);
      }
    }
  }

  #markChanged(faceIds: Ids | null, positionsOnly: boolean): void {
    const triangles = faceIds && this.#trianglesOf(faceIds);
    for (const [name, perTriangle] of Object.entries(RENDER_ATTRIBUTES)) {
      if (positionsOnly && name !== 'position') continue;
      const attribute = this._geometry.getAttribute(name);
      // With a list of faces, just their triangles are marked; without one, or for another kind of
      // attribute, the whole array is.
      if (triangles && attribute instanceof RenderAttribute) attribute.markTriangles(triangles, perTriangle);
      else attribute.needsUpdate = true;
    }
  }

  #trianglesOf(faceIds: Ids): Int32Array {
    const triangles = new Int32Array(faceIds.length * 2);
    for (let index = 0; index < faceIds.length; index++) {
      triangles[index * 2] = this._faceTriangles[faceIds[index] * 2];
      // For a triangle face this is negative, so the list handed to markTriangles can hold
      // negative numbers.
      triangles[index * 2 + 1] = this._faceTriangles[faceIds[index] * 2 + 1];
    }
    return triangles;
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    FaceData: typeof FaceData;
  }
}

THREEkv.FaceData = FaceData;
