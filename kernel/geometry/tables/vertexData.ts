/*
 * Holds the per-vertex tables of a mesh and derives from its faces the adjacency that sculpting
 * and shading need. The steps build on one another: face rings come first, vertex normals average
 * over them, neighbour rings walk them, and edge rings need them together with the normals and the
 * edges of the faces. allocateArrays has to run before the neighbour rings, as it makes the ranges
 * and tags they write to. Flat rings are read through pairs of start and count, so the entries of
 * vertex 3 are described at places 6 and 7 of the range array.
 */
import { Vector3 } from 'three';
import { copyAtOnce } from '../../base/arrays';
import { DEFAULT_COLOR } from '../../base/constants';
import { THREEkv } from '../../base/namespace';
import { SculptUtils } from '../../sculpt/sculptUtils';
import type { Geometry, Ids } from '../contracts';
import { IntersectionPlane } from '../intersectionPlane';
import { type FaceRings, startFaceRings } from '../passes/faceRings';

/** Paint channels and mask of a vertex that no brush has touched: 1 is free. */
export const UNTOUCHED = [0.18, 0.08, 1];
export const MASKED_SHADE = 0.6;

/** Either one flat list with ranges, or, while the topology changes under the brush, one list per vertex. */
export type Ring = Uint32Array | number[][];

/**
 * Array.isArray is false for typed arrays, so this tells the two forms apart and narrows the type
 * for the caller.
 */
export const isPerVertex = (ring: Ring): ring is number[][] => Array.isArray(ring);

/**
 * These three are scratch objects shared by all instances and overwritten with every sorting of
 * edges, so nothing may rely on their values between calls.
 */
const plane = new IntersectionPlane(false);
const vertex = new Vector3();
const normal = new Vector3();

/** The vertices of a mesh with their colours, sculpting data and neighbours. */
export class VertexData {
  /** The number of vertices while sculpting, when the arrays hold spare room. */
  _vertexCount = 0;
  _vertices: Float64Array = new Float64Array(0);
  _vertexNormals: Float64Array = new Float64Array(0);
  _vertexColors: Float32Array | null = null;
  /** Two paint channels and the mask per vertex. */
  _materials: Float32Array | null = null;
  _vertOnEdge: Uint8Array = new Uint8Array(0);
  _vrfStartCount: Uint32Array = new Uint32Array(0);
  _vertRingFace: Ring = new Uint32Array(0);
  _vrvStartCount: Uint32Array = new Uint32Array(0);
  _vertRingVert: Ring = new Uint32Array(0);
  _vertexEdgeStartCount: Uint32Array | null = null;
  _vertexEdgeIds: Uint32Array | null = null;
  _vertexEdgeAmount = 0;
  _vertexSelectionFlags: Uint8Array = new Uint8Array(0);
  /**
   * The number of the last pass that met each vertex. A pass compares it with its own number, so
   * the marks need no clearing.
   */
  _vertTagFlags: Int32Array = new Int32Array(0);
  _vertStateFlags: Int32Array = new Int32Array(0);
  _vertSculptFlags: Uint32Array = new Uint32Array(0);
  /** Positions before the current stroke. */
  _vertProxy: Float64Array = new Float64Array(0);
  _averageVertexNormal = new Vector3();
  readonly _geometry: Geometry;

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  /**
   * Asks only for the part of the arrays in use, not the spare room. Materials, neighbours, edge
   * rings and the working flags are not taken along and have to be made again in the copy. Face
   * rings come along only in their flat form.
   */
  clone(owner: Geometry, copyArray = copyAtOnce): VertexData {
    const copy = new VertexData(owner);
    const count = this.getVertexAmount();
    copy._vertexCount = this._vertexCount;
    copy._vertices = copyArray(this._vertices, count * 3);
    copy._vertexNormals = copyArray(this._vertexNormals, count * 3);
    if (this._geometry.areVertexColorsUsed())
      copy._vertexColors = this._vertexColors && copyArray(this._vertexColors, count * 3);
    copy._vertexSelectionFlags = copyArray(this._vertexSelectionFlags, count);
    copy._averageVertexNormal.copy(this._averageVertexNormal);
    if (!isPerVertex(this._vertRingFace)) {
      copy._vrfStartCount = copyArray(this._vrfStartCount);
      copy._vertRingFace = copyArray(this._vertRingFace);
    }
    return copy;
  }

  getVertexAmount(): number {
    // Outside sculpting the array is exactly full, so 300 numbers are 100 vertices; during it the
    // length may say too much and the counter decides.
    return this._geometry._sculptActive ? this._vertexCount : this._vertices.length / 3;
  }

  /**
   * Starts all of these from zero, so earlier ranges, border marks and stroke positions are lost.
   * The ring lists are not touched and have to be filled again to match the ranges.
   */
  allocateArrays(): void {
    const count = this.getVertexAmount();
    this._vrfStartCount = new Uint32Array(count * 2);
    this._vrvStartCount = new Uint32Array(count * 2);
    this._vertOnEdge = new Uint8Array(count);
    this._vertTagFlags = new Int32Array(count);
    this._vertStateFlags = new Int32Array(count);
    this._vertSculptFlags = new Uint32Array(count);
    this._vertProxy = new Float64Array(count * 3);
  }

  initColorsAndMaterials(): void {
    const length = this.getVertexAmount() * 3;
    // A missing table or one of another length is made anew; one that fits keeps its paint.
    if (this._vertexColors?.length !== length) {
      this._vertexColors = new Float32Array(length);
      for (let at = 0; at < length; at += 3) DEFAULT_COLOR.toArray(this._vertexColors, at);
    }
    if (this._materials?.length !== length) {
      this._materials = new Float32Array(length);
      for (let at = 0; at < length; at += 3) this._materials.set(UNTOUCHED, at);
    }
  }

  /** Masks every vertex that touches no selected face; it is drawn darker, and keeps its colour. */
  convertSelectionIntoMasking(): void {
    this.initColorsAndMaterials();
    const { _materials: materials } = this;
    if (!materials) return;
    const faces = this._geometry.getFaces();
    const selected = this._geometry.getFaceSelectionFlags();
    // -1 stands for a vertex that no face uses, 0 for one met only by unselected faces, and 1 for
    // one with a selected face; the maximum lets a single selected face win.
    const free = new Int8Array(this.getVertexAmount()).fill(-1);
    for (let at = 0; at < this._geometry.getFaceAmount() * 4; at++) {
      // Each face has four entries, so entry 10 belongs to face 2. A negative entry is the missing
      // fourth corner of a triangle.
      if (faces[at] >= 0) free[faces[at]] = Math.max(free[faces[at]], selected[at >> 2]);
    }
    for (let index = 0; index < free.length; index++) {
      // Only the third number of a vertex changes, which is place 8 for vertex 2. Vertices without
      // faces keep the mask they had.
      if (free[index] >= 0) materials[index * 3 + 2] = free[index] === 1 ? 1 : 0;
    }
    this._geometry.getSelectionStates().fill(0);
    this._geometry.attributes.selection.needsUpdate = true;
  }

  /** Lists the faces around every vertex, the last face first. */
  initFaceRings(): void {
    const rings = this.#startFaceRings();
    // Each pass runs over its whole count in one go, and they keep their order; the result is
    // gathered only after the last.
    for (const { count, run } of rings.passes) run(0, count);
    this.setFaceRings(rings.finish());
  }

  #startFaceRings() {
    // A view without copying; whatever the array holds beyond the current faces stays out of the
    // rings.
    const corners = this._geometry.getFaceAmount() * 4;
    return startFaceRings(this._geometry.getFaces().subarray(0, corners), this.getVertexAmount());
  }

  /**
   * Takes both arrays without copying them. The ranges point into the list, so neither may be
   * exchanged without the other.
   */
  setFaceRings({ startCount, faceIds }: FaceRings): void {
    this._vrfStartCount = startCount;
    this._vertRingFace = faceIds;
  }

  /** The mean of the area normals around each vertex, not of unit length. */
  updateVertexNormals(vertexIds?: Ids | null): void {
    const faceNormals = this._geometry.getFaceNormals();
    const { _vertexNormals: normals, _vertRingFace: ring, _vrfStartCount: startCount } = this;
    const count = vertexIds?.length ?? this.getVertexAmount();
    for (let index = 0; index < count; index++) {
      const id = vertexIds ? vertexIds[index] : index;
      // With one list per vertex the whole list counts and the ranges are ignored.
      const perVertex = isPerVertex(ring);
      const faces = perVertex ? ring[id] : ring;
      const start = perVertex ? 0 : startCount[id * 2];
      const amount = perVertex ? faces.length : startCount[id * 2 + 1];
      let x = 0;
      let y = 0;
      let z = 0;
      for (let at = start; at < start + amount; at++) {
        const face = faces[at] * 3;
        x += faceNormals[face];
        y += faceNormals[face + 1];
        z += faceNormals[face + 2];
      }
      // A vertex without faces gets a zero normal instead of a division by zero. Face normals (0,
      // 0, 2) and (0, 2, 0) give (0, 1, 1), so larger faces weigh more.
      const share = amount > 0 ? 1 / amount : 0;
      normals[id * 3] = x * share;
      normals[id * 3 + 1] = y * share;
      normals[id * 3 + 2] = z * share;
    }
  }

  /** Lists the neighbours of every vertex and marks those on the border of an open surface. */
  initVertexRings(): void {
    const { _vrfStartCount: faceRanges, _vrvStartCount: ranges, _vertTagFlags: tags, _vertRingFace: ring } = this;
    // The walk below needs flat ranges; with lists per vertex the former neighbours stay as they
    // are.
    if (isPerVertex(ring)) return;
    const faces = this._geometry.getFaces();
    // An edge makes each of its two ends a neighbour of the other, which bounds the total at two
    // entries per edge.
    const neighbours = new Uint32Array(this._geometry.getEdgeTypes().length * 2);
    let total = 0;
    for (let id = 0; id < this.getVertexAmount(); id++) {
      // A fresh number for each vertex makes all older marks stale at once.
      const tag = ++SculptUtils.TAG_FLAG;
      const start = total;
      const end = faceRanges[id * 2] + faceRanges[id * 2 + 1];
      for (let at = faceRanges[id * 2]; at < end; at++) {
        const face = ring[at] * 4;
        // The place of the last corner: 2 for a triangle, whose fourth entry is negative,
        // otherwise 3. The search below stops there even without a match, so a ring may list only
        // faces that contain the vertex.
        const last = faces[face + 3] < 0 ? 2 : 3;
        let place = 0;
        while (place < last && faces[face + place] !== id) place++;
        // Neighbours wrap around the face: in the quad 7, 8, 9, 4 the vertex 7 has 4 before it and
        // 8 after it.
        const before = faces[face + (place === 0 ? last : place - 1)];
        const after = faces[face + (place === last ? 0 : place + 1)];
        // This settles only the order in the list, not what it holds: places 0 and 1 put the
        // corner before them first, places 2 and 3 the one after.
        const first = place < 2 ? before : after;
        const second = place < 2 ? after : before;
        if (tags[first] !== tag) {
          tags[first] = tag;
          neighbours[total++] = first;
        }
        if (tags[second] !== tag) {
          tags[second] = tag;
          neighbours[total++] = second;
        }
      }
      ranges[id * 2] = start;
      ranges[id * 2 + 1] = total - start;
      // A closed fan has as many neighbours as faces, an open one has one more: three faces side
      // by side around a border vertex give four. The mark is only set here and never cleared, so
      // it relies on the zeros from allocateArrays.
      if (faceRanges[id * 2 + 1] !== total - start) this._vertOnEdge[id] = 1;
    }
    this._vertRingVert = neighbours;
  }

  /** The corners of the faces, each once, in the order in which they are met. */
  getVerticesFromFaces(faceIds: Ids): Uint32Array {
    const tag = ++SculptUtils.TAG_FLAG;
    const faces = this._geometry.getFaces();
    // Four corners of four bytes make 16 bytes per face. The slice at the end gives the caller an
    // array that no longer depends on this memory.
    const found = new Uint32Array(SculptUtils.getMemory(faceIds.length * 16), 0, faceIds.length * 4);
    let amount = 0;
    for (let index = 0; index < faceIds.length; index++) {
      for (let at = faceIds[index] * 4; at < faceIds[index] * 4 + 4; at++) {
        const id = faces[at];
        // The tags must have room for every vertex: writes beyond a typed array are dropped
        // silently, and such a corner would be listed repeatedly.
        if (id < 0 || this._vertTagFlags[id] === tag) continue;
        this._vertTagFlags[id] = tag;
        found[amount++] = id;
      }
    }
    return found.slice(0, amount);
  }

  /** Lists the edges around every vertex in the order of their angles about its normal. */
  computeVertexEdgeRings(includeInner = false): void {
    const geometry = this._geometry;
    const count = this.getVertexAmount();
    const startCount = new Uint32Array(count * 2);
    const ids = new Uint32Array(geometry.getEdgeAmount() * 2);
    // Remembers which vertex listed an edge last. It starts at -1 because 0 is a valid vertex.
    const met = new Int32Array(geometry.getEdgeAmount()).fill(-1);
    // One list serves all vertices, as the sorting writes each place before it reads it.
    const angles: number[] = [];
    let total = 0;
    for (let id = 0; id < count; id++) {
      const start = total;
      total = this.#collectEdges(id, includeInner, met, ids, total);
      startCount[id * 2] = start;
      startCount[id * 2 + 1] = total - start;
      this.#sortByAngle(id, ids, start, total, angles);
    }
    this._vertexEdgeAmount = total;
    geometry.setVertexEdgeStartCount(startCount);
    geometry.setVertexEdgeIds(ids.slice(0, total));
  }

  /**
   * Walks the faces around the vertex, writes the edges that end at it from place `from` on, and
   * answers the new end. An edge between two faces turns up twice and is listed once.
   */
  #collectEdges(id: number, includeInner: boolean, met: Int32Array, out: Uint32Array, from: number): number {
    const geometry = this._geometry;
    const [edges, inner] = [geometry.getEdges(), geometry.getEdgeInnerFlags()];
    const [ranges, edgeIds] = [geometry.getFaceEdgeStartCount(), geometry.getFaceEdgeIds()];
    const ring = geometry.getVertexFaceIds();
    let total = from;
    const end = this._vrfStartCount[id * 2] + this._vrfStartCount[id * 2 + 1];
    for (let at = this._vrfStartCount[id * 2]; at < end; at++) {
      const face = ring[at] * 2;
      for (let place = ranges[face]; place < ranges[face] + ranges[face + 1]; place++) {
        const edge = edgeIds[place];
        if (met[edge] === id || (inner[edge] === 1 && !includeInner)) continue;
        // The first two of an edge's six numbers are its ends, for edge 3 at places 18 and 19. The
        // other edges of the face do not touch this vertex.
        if (edges[edge * 6] !== id && edges[edge * 6 + 1] !== id) continue;
        met[edge] = id;
        out[total++] = edge;
      }
    }
    return total;
  }

  /**
   * An insertion sort over one vertex's part of the list that moves angles and edges together. It
   * projects the far end of each edge onto the plane through the vertex, so the vertex normals
   * have to be up to date.
   */
  #sortByAngle(id: number, ids: Uint32Array, start: number, end: number, angles: number[]): void {
    const edges = this._geometry.getEdges();
    vertex.fromArray(this._vertices, id * 3);
    plane.setFromPointAndNormal(vertex, normal.fromArray(this._vertexNormals, id * 3));
    for (let at = start; at < end; at++) {
      const edge = ids[at];
      const other = edges[edge * 6] === id ? edges[edge * 6 + 1] : edges[edge * 6];
      const direction = plane.projectPoint(vertex.fromArray(this._vertices, other * 3)).normalize();
      // Rounding can push the value slightly beyond 1, where acos would give NaN.
      const angle = Math.acos(Math.min(Math.max(direction.y, -1), 1));
      // acos covers half a turn, and the sign of x picks the half: with y at 0 the result is 90
      // degrees for positive x and 270 for negative. A direction straight along y gets a full
      // turn, not zero, and so comes last.
      const turned = direction.x > 0 ? angle : 2 * Math.PI - angle;
      let place = at;
      while (place > start && isAfter(angles[place - 1 - start], ids[place - 1], turned, edge)) {
        angles[place - start] = angles[place - 1 - start];
        ids[place] = ids[place - 1];
        place--;
      }
      angles[place - start] = turned;
      ids[place] = edge;
    }
  }
}

/**
 * Equal angles are settled by the edge number, so the result does not depend on the order in which
 * the faces listed the edges.
 */
const isAfter = (angle: number, edge: number, otherAngle: number, otherEdge: number) =>
  angle > otherAngle || (angle === otherAngle && edge > otherEdge);

declare module '../../base/namespace' {
  interface KernelMembers {
    VertexData: typeof VertexData;
  }
}

THREEkv.VertexData = VertexData;
