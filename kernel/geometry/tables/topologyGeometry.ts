/*
 * Gives the arrays of a mesh one common surface, while the arrays themselves live in separate data
 * objects that a subclass supplies. Mesh arrays are passed through to those objects, whereas most
 * of what is drawn is read from the attributes of the `BufferGeometry`, which the constructor
 * creates empty. Setters only swap what is stored and recalculate nothing, so normals, amounts and
 * drawn buffers that depend on each other have to be brought in step by the caller.
 */
import { BufferGeometry, type Vector3 } from 'three';
import { RenderAttribute } from '../drawn/renderAttribute';
import type { EdgeData } from '../edges/edgeData';
import type { FaceData } from './faceData';
import type { PolygonData } from './polygonData';
import type { TriangleData } from './triangleData';
import type { UvData } from './uvData';
import { isPerVertex, type VertexData } from './vertexData';

/**
 * Shared by all geometries. It has no elements and a typed array can't grow, so nobody can write
 * into it.
 */
const EMPTY_IDS = new Uint32Array(0);

/** The arrays of a mesh under their names: getters answer the live array, setters keep what they are given. */
export abstract class TopologyGeometry extends BufferGeometry {
  abstract _vertexData: VertexData;
  abstract _faceData: FaceData;
  abstract _polygonData: PolygonData;
  abstract _edgeData: EdgeData;
  abstract _uvData: UvData;
  abstract _triangleData: TriangleData;
  /**
   * These flags stand apart from the arrays: setting colours, textures or UVs doesn't raise them,
   * and lowering them doesn't remove the arrays.
   */
  _vertexColorsUsed = false;
  _faceTexturesUsed = false;
  _faceUVsUsed = false;

  /**
   * Fields of a subclass are set only after this constructor returns, so it must not touch the
   * data objects and works on attributes alone.
   */
  constructor() {
    super();
    for (const name of ['position', 'normal', 'color']) {
      // Empty attributes let the getters for drawn arrays read `.array` from the start, before
      // anything has been built.
      this.setAttribute(name, new RenderAttribute(new Float32Array(0), 3));
    }
    this.setAttribute('uv', new RenderAttribute(new Float32Array(0), 2));
    this.setAttribute('barycentric', new RenderAttribute(new Uint8Array(0), 3));
    this.setAttribute('edgestates', new RenderAttribute(new Uint8Array(0), 3));
    this.setAttribute('selection', new RenderAttribute(new Uint8Array(0), 1));
  }

  // Counts and flags

  getVertexAmount(): number {
    return this._vertexData.getVertexAmount();
  }

  getFaceAmount(): number {
    return this._faceData.getFaceAmount();
  }

  getPolygonAmount(): number {
    return this._polygonData.getPolygonAmount();
  }

  getEdgeAmount(): number {
    // Six numbers per edge, so the 12 edges of a box are 72. The whole length counts, which leaves
    // no place for spare room in the array.
    return this._edgeData._edges.length / 6;
  }

  areVertexColorsUsed(): boolean {
    return this._vertexColorsUsed;
  }

  setVertexColorsUsed(used: boolean): void {
    this._vertexColorsUsed = used;
  }

  areFaceTexturesUsed(): boolean {
    return this._faceTexturesUsed;
  }

  setFaceTexturesUsed(used: boolean): void {
    this._faceTexturesUsed = used;
  }

  areFaceUVsUsed(): boolean {
    return this._faceUVsUsed;
  }

  setFaceUVsUsed(used: boolean): void {
    this._faceUVsUsed = used;
  }

  // Vertices

  getVertices(): Float64Array {
    return this._vertexData._vertices;
  }

  setVertices(vertices: Float64Array): void {
    this._vertexData._vertices = vertices;
  }

  getVertexNormals(): Float64Array {
    return this._vertexData._vertexNormals;
  }

  setVertexNormals(normals: Float64Array): void {
    this._vertexData._vertexNormals = normals;
  }

  getVertexColors(): Float32Array | null {
    return this._vertexData._vertexColors;
  }

  setVertexColors(colors: Float32Array | null | undefined): void {
    // Turns `undefined` into null, so that readers have one value to test for.
    this._vertexData._vertexColors = colors ?? null;
  }

  getVertexSelectionFlags(): Uint8Array {
    return this._vertexData._vertexSelectionFlags;
  }

  setVertexSelectionFlags(flags: Uint8Array): void {
    this._vertexData._vertexSelectionFlags = flags;
  }

  getVertexFaceStartCount(): Uint32Array {
    return this._vertexData._vrfStartCount;
  }

  getVertexFaceIds(): Uint32Array {
    const ring = this._vertexData._vertRingFace;
    // Rings that are kept per vertex have no single flat list to hand out. An empty answer
    // therefore doesn't mean that the vertices have no faces.
    return isPerVertex(ring) ? EMPTY_IDS : ring;
  }

  getVertexEdgeStartCount(): Uint32Array | null {
    return this._vertexData._vertexEdgeStartCount;
  }

  /**
   * Starts and ids are set by separate calls but describe one table; between the two calls the
   * ranges may point at the wrong ids.
   */
  setVertexEdgeStartCount(startCount: Uint32Array | null): void {
    this._vertexData._vertexEdgeStartCount = startCount;
  }

  getVertexEdgeIds(): Uint32Array | null {
    return this._vertexData._vertexEdgeIds;
  }

  setVertexEdgeIds(ids: Uint32Array | null): void {
    this._vertexData._vertexEdgeIds = ids;
  }

  getAverageVertexNormal(): Vector3 {
    return this._vertexData._averageVertexNormal;
  }

  setAverageVertexNormal(normal: Vector3): void {
    // The vector is kept, not copied: later changes to it by the caller show here, and a vector
    // fetched earlier is no longer the current one.
    this._vertexData._averageVertexNormal = normal;
  }

  // Faces

  getFaces(): Int32Array {
    return this._faceData._faces;
  }

  setFaces(faces: Int32Array): void {
    // Polygons that were made one per face hold their own reference to the face array, so they go
    // on using the former one until `makeOnePerFace` is called again.
    this._faceData._faces = faces;
  }

  getFaceTriangles(): Int32Array {
    return this._faceData._faceTriangles;
  }

  setFaceTriangles(triangles: Int32Array): void {
    this._faceData._faceTriangles = triangles;
  }

  getFacePolygonsAndGroups(): Uint32Array | null {
    const { _facePolygonsAndGroups } = this._faceData;
    // Inside, a lack of entries is an empty array, but outside it is null. A mesh that was given
    // an empty array also answers null.
    return _facePolygonsAndGroups.length > 0 ? _facePolygonsAndGroups : null;
  }

  setFacePolygonsAndGroups(polygonsAndGroups: Uint32Array | null | undefined): void {
    // Stores the shared empty array for null, so the field can be measured without a test for
    // null; the getter turns it back.
    this._faceData._facePolygonsAndGroups = polygonsAndGroups ?? EMPTY_IDS;
  }

  getFaceTextures(): Uint8Array | null {
    return this._faceData._faceTextures;
  }

  setFaceTextures(slots: Uint8Array | null | undefined): void {
    this._faceData._faceTextures = slots ?? null;
  }

  getFaceNormals(): Float64Array {
    return this._faceData._faceNormals;
  }

  setFaceNormals(normals: Float64Array): void {
    this._faceData._faceNormals = normals;
  }

  getFaceUVs(): Float32Array | null {
    // Two numbers for each of a face's four corners, so face 5 starts at 40. `getUv` holds the
    // drawn form instead, with corners repeated for each triangle.
    return this._uvData._faceUVs;
  }

  setFaceUVs(uvs: Float32Array | null | undefined): void {
    this._uvData._faceUVs = uvs ?? null;
  }

  getFaceEdgeStartCount(): Uint32Array {
    return this._faceData._faceEdgeStartCount;
  }

  setFaceEdgeStartCount(startCount: Uint32Array): void {
    this._faceData._faceEdgeStartCount = startCount;
  }

  getFaceEdgeIds(): Uint32Array {
    return this._faceData._faceEdgeIds;
  }

  setFaceEdgeIds(ids: Uint32Array): void {
    this._faceData._faceEdgeIds = ids;
  }

  getFaceSelectionFlags(): Uint8Array {
    return this._faceData._faceSelectionFlags;
  }

  setFaceSelectionFlags(flags: Uint8Array): void {
    this._faceData._faceSelectionFlags = flags;
  }

  setAverageFaceNormal(normal: Vector3): void {
    this._faceData._averageFaceNormal = normal;
  }

  // Polygons

  getPolygonFaceStartCount(): Uint32Array {
    // On a mesh with one polygon per face the first read builds all four tables, which takes time
    // on a large mesh unless `prepareTables` has finished.
    return this._polygonData.tables.faceStartCount;
  }

  setPolygonFaceStartCount(startCount: Uint32Array): void {
    // Reading `tables` builds them if need be, and `setTables` then ends the one-per-face form,
    // even if the new array says the same. The polygon amount follows this array at once, before
    // the matching ids are set.
    this._polygonData.setTables({ ...this._polygonData.tables, faceStartCount: startCount });
  }

  getPolygonFaceIds(): Uint32Array {
    return this._polygonData.tables.faceIds;
  }

  setPolygonFaceIds(ids: Uint32Array): void {
    // A new object is made with one table exchanged, so a `tables` object that was fetched earlier
    // keeps the former ids.
    this._polygonData.setTables({ ...this._polygonData.tables, faceIds: ids });
  }

  getPolygonVertexStartCount(): Uint32Array {
    return this._polygonData.tables.vertexStartCount;
  }

  setPolygonVertexStartCount(startCount: Uint32Array): void {
    // These ranges point into the vertex ids, not the face ids, and both pairs must list the
    // polygons in the same order.
    this._polygonData.setTables({ ...this._polygonData.tables, vertexStartCount: startCount });
  }

  getPolygonVertexIds(): Uint32Array {
    return this._polygonData.tables.vertexIds;
  }

  setPolygonVertexIds(ids: Uint32Array): void {
    this._polygonData.setTables({ ...this._polygonData.tables, vertexIds: ids });
  }

  getPolygonNormals(): Float32Array {
    return this._polygonData._polygonNormals;
  }

  setPolygonNormals(normals: Float32Array): void {
    this._polygonData._polygonNormals = normals;
  }

  getPolygonSelectionFlags(): Uint8Array {
    return this._polygonData._polygonSelectionFlags;
  }

  setPolygonSelectionFlags(flags: Uint8Array): void {
    this._polygonData._polygonSelectionFlags = flags;
  }

  setAveragePolygonNormal(normal: Vector3): void {
    this._polygonData._averagePolygonNormal = normal;
  }

  // Edges

  getEdges(): Int32Array {
    return this._edgeData._edges;
  }

  setEdges(edges: Int32Array): void {
    // Changes the edge amount at once. Inner and selection flags are indexed by edge id, so they
    // have to be replaced along with it.
    this._edgeData._edges = edges;
  }

  getEdgeInnerFlags(): Uint8Array {
    return this._edgeData._edgeInnerFlags;
  }

  setEdgeInnerFlags(flags: Uint8Array): void {
    this._edgeData._edgeInnerFlags = flags;
  }

  getEdgeSelectionFlags(): Uint8Array {
    return this._edgeData._edgeSelectionFlags;
  }

  setEdgeSelectionFlags(flags: Uint8Array): void {
    this._edgeData._edgeSelectionFlags = flags;
  }

  // What is drawn

  getPositions(): Float32Array {
    // The cast isn't checked at run time: whoever replaces this attribute must keep the array type
    // that the constructor gave it. The array is looked up on each call, so a replaced one is
    // found.
    return this.attributes.position.array as Float32Array;
  }

  getNormals(): Float32Array {
    return this.attributes.normal.array as Float32Array;
  }

  getColors(): Float32Array {
    return this.attributes.color.array as Float32Array;
  }

  getUv(): Float32Array {
    return this.attributes.uv.array as Float32Array;
  }

  getBarycentric(): Uint8Array {
    return this.attributes.barycentric.array as Uint8Array;
  }

  getEdgeStates(): Uint8Array {
    return this.attributes.edgestates.array as Uint8Array;
  }

  getSelectionStates(): Uint8Array {
    // One number per drawn vertex, where barycentric coordinates and edge states have three.
    return this.attributes.selection.array as Uint8Array;
  }

  getTriangles(): Uint32Array {
    // Comes from the triangle data and not from an attribute; `getFaceTriangles` reads a different
    // array, kept with the faces.
    return this._triangleData._triangles;
  }
}
