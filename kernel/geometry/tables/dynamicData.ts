/*
 * Keeps a mesh's tables fit for a topology that changes during a stroke. convertToDynamic splits
 * the quads and rebuilds the tables, initTopology makes the lists per vertex, reAllocateArrays
 * keeps room ahead of new elements, and convertToStatic cuts the arrays back. Nearly all state
 * lives in the geometry's face and vertex data, whose arrays are replaced here, so a reference
 * taken before a resize may be out of date after it. With spare room about, the stored counts and
 * not the array lengths say how many elements exist.
 */
import type { Numbers } from '../../base/arrays';
import { THREEkv } from '../../base/namespace';
import { SculptUtils } from '../../sculpt/sculptUtils';
import type { Geometry, Ids } from '../contracts';
import { RenderAttribute } from '../drawn/renderAttribute';
import { PolygonData } from './polygonData';
import { isPerVertex } from './vertexData';

/** Render attributes with their values per corner; a face has one render triangle while the topology is dynamic. */
const RENDER_ATTRIBUTES = {
  position: 3,
  normal: 3,
  color: 3,
  barycentric: 3,
  edgestates: 3,
  uv: 2,
  selection: 1,
} as const;
/**
 * Resizing aims at twice the need, well below this limit, so small changes don't make the arrays
 * shrink and grow in turn.
 */
const SHRINK_ABOVE = 4;

/**
 * Lets brushes add faces and vertices while a stroke runs: all faces are triangles, every vertex has lists of its
 * own for its neighbours, and the arrays keep spare room.
 */
export class DynamicData {
  /** Marks faces made in the current stroke; its length is the room for faces. */
  _facesStateFlags: Int32Array = new Int32Array(0);
  _subdivisionFactor = 5;
  _decimationFactor = 0;
  /**
   * Guards both conversions, so a repeated call returns at once.
   */
  _dynamic = false;
  readonly _geometry: Geometry;

  constructor(geometry: Geometry) {
    this._geometry = geometry;
  }

  /**
   * The neighbour lists start out empty and are filled by initTopology; the flags get exact room,
   * without any to spare.
   */
  allocateArrays(): void {
    this._geometry._vertexData._vertRingFace = [];
    this._geometry._vertexData._vertRingVert = [];
    this._facesStateFlags = new Int32Array(this._geometry.getFaceAmount());
  }

  /** Room for twice the elements: a view when the array is long enough, else a longer copy. */
  resizeArray<Kind extends Numbers | null>(array: Kind, elements: number): Kind {
    // Tables that the mesh doesn't have stay null.
    if (!array) return array;
    // With a length of 100, a need of 30 gives a view of 60, a need of 60 gives a view of all 100,
    // since subarray stops at the end, and a need of 120 gives a copy of 240. A view shares its
    // buffer with the old array.
    if (array.length >= elements) return array.subarray(0, elements * 2) as Kind;
    const Kind = array.constructor as new (length: number) => NonNullable<Kind>;
    const grown = new Kind(elements * 2);
    grown.set(array);
    return grown;
  }

  /** Makes sure of room for that many more faces and vertices, and gives back what is far too much. */
  reAllocateArrays(extra: number): void {
    const { _faceData: faceData, _vertexData: vertexData } = this._geometry;
    const faces = faceData.getFaceAmount() + extra;
    // The length of the flags stands for the room in all face arrays, which are resized together.
    // With 1000 faces and 200 extra the need is 1200: room below 1200 or above 4800 leads to a
    // resize.
    if (isOff(this._facesStateFlags.length, faces)) this.#resizeFaces(faces);
    const vertices = vertexData.getVertexAmount() + extra;
    if (isOff(vertexData._vertices.length / 3, vertices)) this.#resizeVertices(vertices);
  }

  /** Takes away the faces that refining has added; each was drawn as the triangle of its own number. */
  dropFacesFrom(first: number): void {
    const { _faceData: faceData, _octree: octree, attributes } = this._geometry;
    // Listed while the count still includes these faces; the count is lowered at the very end
    // because the steps before it need the old one.
    const dropped = Array.from({ length: faceData._faceCount - first }, (_, index) => first + index);
    for (const face of dropped) octree.removeFace(face);
    // The one draw group covers spare room too, so old corners would still be drawn. Nine zeros
    // make a triangle without area. Dropping from 10 with a count of 12 clears the values 90 to
    // 107.
    this._geometry.getPositions().fill(0, first * 9, faceData._faceCount * 9);
    if (attributes.position instanceof RenderAttribute) attributes.position.markTriangles(dropped, 9);
    faceData._faceCount = first;
  }

  verticesFromFaces(faceIds: Ids): Uint32Array {
    return this._geometry._vertexData.getVerticesFromFaces(faceIds);
  }

  facesFromVertices(vertexIds: Ids): Uint32Array {
    return this._geometry._faceData.getFacesFromVertices(vertexIds);
  }

  /** The given vertices, then their neighbours ring by ring. */
  expandsVertices(vertexIds: Ids, rings: number): Uint32Array {
    const { _vertRingVert: ring, _vrvStartCount: ranges, _vertTagFlags: tags } = this._geometry._vertexData;
    // Neighbours come in two layouts: a list per vertex, or one flat array with a start and a
    // count for each. In the flat one, vertex 3 with ranges[6] = 12 and ranges[7] = 5 owns the
    // places 12 to 16.
    const perVertex = isPerVertex(ring);
    return this.#expand(vertexIds, rings, tags, this._geometry.getVertexAmount(), (id, add) => {
      const neighbours = perVertex ? ring[id] : ring;
      const start = perVertex ? 0 : ranges[id * 2];
      const end = perVertex ? neighbours.length : start + ranges[id * 2 + 1];
      for (let at = start; at < end; at++) add(neighbours[at]);
    });
  }

  /** The given faces, then those that share a vertex with them, ring by ring. */
  expandsFaces(faceIds: Ids, rings: number): Uint32Array {
    const { _vertRingFace: ring, _vrfStartCount: ranges } = this._geometry._vertexData;
    const perVertex = isPerVertex(ring);
    const faces = this._geometry.getFaces();
    const tags = this._geometry._faceData._facesTagFlags;
    return this.#expand(faceIds, rings, tags, this._geometry.getFaceAmount(), (face, add) => {
      for (let corner = face * 4; corner < face * 4 + 4; corner++) {
        const id = faces[corner];
        // A negative fourth corner means a triangle, and there is no vertex to look around.
        if (id < 0) continue;
        const around = perVertex ? ring[id] : ring;
        const start = perVertex ? 0 : ranges[id * 2];
        const end = perVertex ? around.length : start + ranges[id * 2 + 1];
        for (let at = start; at < end; at++) add(around[at]);
      }
    });
  }

  /**
   * The order matters: the faces around each vertex come first, the neighbours are found from
   * those faces, and the edge flags compare the lengths of both lists. Three corners are read per
   * face, so quads must have been split before.
   */
  initTopology(): void {
    const geometry = this._geometry;
    const count = geometry.getVertexAmount();
    const faceLists: number[][] = Array.from({ length: count }, () => []);
    geometry._vertexData._vertRingFace = faceLists;
    geometry._vertexData._vertRingVert = Array.from({ length: count }, () => []);
    const faces = geometry.getFaces();
    for (let face = 0; face < geometry.getFaceAmount(); face++) {
      for (let corner = 0; corner < 3; corner++) faceLists[faces[face * 4 + corner]].push(face);
    }
    for (let id = 0; id < count; id++) this.computeRingVertices(id);
    this.updateVerticesOnEdge();
  }

  /**
   * Rebuilds the neighbours of one vertex from its face list, which must be up to date. The list
   * is emptied and refilled in place; with the flat layout nothing happens.
   */
  computeRingVertices(id: number): void {
    const { _vertRingFace: faceLists, _vertRingVert: vertexLists, _vertTagFlags: tags } = this._geometry._vertexData;
    if (!isPerVertex(faceLists) || !isPerVertex(vertexLists)) return;
    const faces = this._geometry.getFaces();
    const neighbours = vertexLists[id];
    const tag = ++SculptUtils.TAG_FLAG;
    neighbours.length = 0;
    for (const face of faceLists[id]) {
      const [a, b, c] = [faces[face * 4], faces[face * 4 + 1], faces[face * 4 + 2]];
      // Picks the two corners other than id. In the face (7, 8, 9), vertex 7 gets 9 and 8, vertex
      // 8 gets 7 and 9, and vertex 9 gets 7 and 8.
      const first = id === a ? c : a;
      const second = id === a || id === c ? b : c;
      // Two faces that share a side both name its far end; the tag lets it in once.
      if (tags[first] !== tag) neighbours.push(first);
      tags[first] = tag;
      if (tags[second] !== tag) neighbours.push(second);
      tags[second] = tag;
    }
  }

  updateVerticesOnEdge(vertexIds?: Ids | null): void {
    const { _vertRingFace: faceLists, _vertRingVert: vertexLists, _vertOnEdge: onEdge } = this._geometry._vertexData;
    if (!isPerVertex(faceLists) || !isPerVertex(vertexLists)) return;
    // Null or no list means all vertices, but an empty list means none.
    const count = vertexIds?.length ?? this._geometry.getVertexAmount();
    for (let index = 0; index < count; index++) {
      const id = vertexIds ? vertexIds[index] : index;
      // Around an inner vertex the faces close into a ring, so six faces have six neighbours. On a
      // border one neighbour is left over: three faces have four.
      onEdge[id] = faceLists[id].length === vertexLists[id].length ? 0 : 1;
    }
  }

  /** Splits every quad; the triangles that are drawn already become the new faces. */
  convertToDynamic(): void {
    if (this._dynamic) return;
    const geometry = this._geometry;
    // Nine position values make one drawn triangle, so two quads and a triangle, drawn as five,
    // hold 45 values and become five faces.
    const count = geometry.getPositions().length / 9;
    const [faces, drawn] = [geometry.getFaces(), geometry.getFaceTriangles()];
    const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
    const newFaces = new Int32Array(count * 4);
    const newTriangles = new Int32Array(count * 2);
    const newSlots = slots && new Uint8Array(count);
    const vertexCount = geometry.getVertexAmount();
    const faceCount = geometry.getFaceAmount();
    // Copied before initSculptingData and put back after it, so that colours and masks outlast
    // whatever that call does to their arrays.
    const kept = this.#keepPaint();
    let amount = 0;
    const addTriangle = (face: number, b: number, c: number, triangle: number) => {
      // Every new face starts at the quad's corner a: (a, b, c), then (a, c, d). This matches how
      // the quad was drawn, so each face can keep its triangle number and the corners needn't move
      // in the buffers.
      newFaces.set([faces[face * 4], faces[face * 4 + b], faces[face * 4 + c], -1], amount * 4);
      newTriangles.set([triangle, -1], amount * 2);
      if (newSlots && slots) newSlots[amount] = slots[face];
      amount++;
    };
    this._dynamic = true;
    for (let face = 0; face < faceCount; face++) {
      addTriangle(face, 1, 2, drawn[face * 2]);
      if (faces[face * 4 + 3] >= 0) addTriangle(face, 2, 3, drawn[face * 2 + 1]);
    }
    geometry._vertexData._vertexCount = vertexCount;
    // While sculpting, getFaceAmount answers with this count and not with the array length, so it
    // has to fit the new faces before the calls below.
    geometry._faceData._faceCount = amount;
    geometry.setFaces(newFaces);
    geometry.setFaceTriangles(newTriangles);
    // The old polygon list goes by old face numbers, which splitting quads has shifted.
    geometry.setFacePolygonsAndGroups(null);
    geometry._polygonData = new PolygonData(geometry);
    if (newSlots) geometry.setFaceTextures(newSlots);
    geometry.initSculptingData();
    this.#returnPaint(kept);
    this.#drawAsOneGroup();
    geometry.updateRenderingBuffers();
  }

  /** Drops the spare room; the faces stay triangles. */
  convertToStatic(): void {
    if (!this._dynamic) return;
    const geometry = this._geometry;
    const kept = this.#keepPaint();
    const faceCount = geometry.getFaceAmount();
    // slice makes a copy of the exact length. This matters because, outside sculpting, the number
    // of faces is taken from the array length, and spare entries would count as faces.
    const vertices = geometry.getVertices().slice(0, geometry.getVertexAmount() * 3);
    this._dynamic = false;
    geometry.setVertices(vertices);
    geometry.setFaces(geometry.getFaces().slice(0, faceCount * 4));
    geometry.setFaceTriangles(geometry.getFaceTriangles().slice(0, faceCount * 2));
    if (geometry.areFaceTexturesUsed()) geometry.setFaceTextures(geometry.getFaceTextures()?.slice(0, faceCount));
    geometry.initSculptingData();
    this.#returnPaint(kept);
    geometry.updateRenderingBuffers();
  }

  #keepPaint(): [Float32Array | undefined, Float32Array | undefined] {
    const length = this._geometry.getVertexAmount() * 3;
    const { _vertexColors: colors, _materials: materials } = this._geometry._vertexData;
    // A missing table gives undefined, and #returnPaint then leaves that table alone.
    return [colors?.slice(0, length), materials?.slice(0, length)];
  }

  #returnPaint([colors, materials]: [Float32Array | undefined, Float32Array | undefined]): void {
    const { _vertexData: vertexData } = this._geometry;
    if (colors) vertexData._vertexColors?.set(colors);
    if (materials) vertexData._materials?.set(materials);
  }

  /**
   * Spreads outward ring by ring. The list holds the given ids and then whatever was reached; from
   * and to enclose the latest ring, so older ids aren't asked again. With 0 rings the given ids
   * come back.
   */
  #expand(
    ids: Ids,
    rings: number,
    tags: Int32Array,
    room: number,
    forNeighbours: (id: number, add: (id: number) => void) => void,
  ): Uint32Array {
    // A new number makes all earlier marks stale at once, so the tags never need clearing here.
    const tag = ++SculptUtils.TAG_FLAG;
    // The given ids are copied with any duplicates, so the list can outgrow the number of
    // elements; the additional places cover that.
    const found = new Uint32Array(SculptUtils.getMemory((room + ids.length) * 4), 0, room + ids.length);
    let amount = ids.length;
    for (let index = 0; index < amount; index++) {
      found[index] = ids[index];
      tags[ids[index]] = tag;
    }
    const add = (id: number) => {
      if (tags[id] === tag) return;
      tags[id] = tag;
      found[amount++] = id;
    };
    let from = 0;
    for (let ring = 0; ring < rings; ring++) {
      // Fixed before the loop, because add raises amount while this ring is being worked through.
      const to = amount;
      for (let index = from; index < to; index++) forNeighbours(found[index], add);
      from = to;
    }
    return found.slice(0, amount);
  }

  #resizeFaces(needed: number): void {
    const { _faceData: data, _octree: octree } = this._geometry;
    this._facesStateFlags = this.resizeArray(this._facesStateFlags, needed);
    data._faces = this.resizeArray(data._faces, needed * 4);
    data._faceTriangles = this.resizeArray(data._faceTriangles, needed * 2);
    if (this._geometry.areFaceTexturesUsed()) data._faceTextures = this.resizeArray(data._faceTextures, needed);
    data._faceBoxes = this.resizeArray(data._faceBoxes, needed * 6);
    data._faceNormals = this.resizeArray(data._faceNormals, needed * 3);
    data._faceCenters = this.resizeArray(data._faceCenters, needed * 3);
    data._facesTagFlags = this.resizeArray(data._facesTagFlags, needed);
    octree._facePosInLeaf = this.resizeArray(octree._facePosInLeaf, needed);
    // Called while the old attributes are still in place, since three.js frees the buffers of the
    // attributes that the geometry holds at that moment.
    this._geometry.dispose();
    for (const [name, itemSize] of Object.entries(RENDER_ATTRIBUTES)) {
      const array = this._geometry.getAttribute(name).array as Numbers;
      // One triangle per face has three corners: for 1000 faces, position needs 9000 values, and
      // growing doubles that to 18000.
      const resized = this.resizeArray(array, needed * 3 * itemSize);
      this._geometry.setAttribute(name, new RenderAttribute(resized, itemSize));
    }
    this.#drawAsOneGroup();
  }

  #drawAsOneGroup(): void {
    this._geometry.clearGroups();
    // The group also spans the spare room, whose corners have to be zero to stay invisible; new
    // typed arrays start that way.
    this._geometry.addGroup(0, this._geometry.getPositions().length / 3, 0);
  }

  #resizeVertices(needed: number): void {
    const { _vertexData: data } = this._geometry;
    data._vertices = this.resizeArray(data._vertices, needed * 3);
    data._vertexNormals = this.resizeArray(data._vertexNormals, needed * 3);
    data._vertexColors = this.resizeArray(data._vertexColors, needed * 3);
    data._materials = this.resizeArray(data._materials, needed * 3);
    data._vertOnEdge = this.resizeArray(data._vertOnEdge, needed);
    data._vertTagFlags = this.resizeArray(data._vertTagFlags, needed);
    data._vertStateFlags = this.resizeArray(data._vertStateFlags, needed);
    data._vertSculptFlags = this.resizeArray(data._vertSculptFlags, needed);
  }
}

/**
 * For a need of 1000, any room from 1000 to 4000 is left as it is.
 */
const isOff = (room: number, needed: number) => room < needed || room > needed * SHRINK_ABOVE;

declare module '../../base/namespace' {
  interface KernelMembers {
    DynamicData: typeof DynamicData;
  }
}

THREEkv.DynamicData = DynamicData;
