import { Box3, BufferAttribute, BufferGeometry, type Color, type Matrix4 } from 'three';
import { DEFAULT_COLOR } from '../../base/constants';
import { THREEkv } from '../../base/namespace';
import { nextTurn, runInSlices } from '../../base/slices';
import { SlotNumbers } from '../../materials/slotNumbers';
import { extractFromVerticesAndFaces } from '../drawn/renderBuffers';
import { calculateBufferNormal } from '../drawn/triangleNormals';
import { Geometry } from '../geometry';
import { polygonsAndGroupsOf } from '../layout';
import { IndexedShape } from './indexedShape';
import { findAdjacentFacesInstanced } from './instancedAdjacency';
import { Face, Polygon, UniqueVertices, Vertex } from './instancedElements';

const SLICE = 2500;
const FLATNESS = 0.001;
/** The corners of a face where it is drawn, and the texture coordinates there. */
const CORNERS = [0, 1, 2, 0, 2, 3];
const UVS = [0, 0, 1, 0, 1, 1, 0, 0, 1, 1, 0, 1];
const SHOWN_ATTRIBUTES = ['position', 'normal', 'color', 'barycentric', 'edgestates', 'selection'];

const floats = (values: ArrayLike<number>, itemSize: number) =>
  new BufferAttribute(Float32Array.from(values), itemSize);

/**
 * A mesh whose vertices, faces and polygons are objects. Generators build their previews with it; it becomes an
 * ordinary mesh geometry before it takes its place in the scene.
 */
export class InstancedGeometry extends BufferGeometry {
  _uniqueVertices = new UniqueVertices();
  _vertices: Vertex[] = [];
  _faces: Face[] = [];
  _polygons: Polygon[] = [];
  _edges: unknown[] = [];
  _color: Color = DEFAULT_COLOR.clone();
  _groupIndex = 0;
  _alpha = -1;
  _useVertexColors = false;
  _hasOnlyTriangles = true;
  _worldBoundingBox = new Box3();
  _materialData = new SlotNumbers();
  __processingDepth = 0;
  _isMesh = true;
  upscale = 1e6;

  /** A copy of what is drawn, without the objects. */
  pureClone(): InstancedGeometry {
    const copy = new InstancedGeometry();
    copy._groupIndex = this._groupIndex;
    copy._color.copy(this._color);
    copy._hasOnlyTriangles = this._hasOnlyTriangles;
    copy._uniqueVertices = this._uniqueVertices.clone();
    const length = this.getAttribute('position')?.array.length ?? 0;
    for (const name of SHOWN_ATTRIBUTES) {
      const attribute = this.getAttribute(name) as BufferAttribute | undefined;
      if (attribute) copy.setAttribute(name, new BufferAttribute(attribute.array.slice(), attribute.itemSize));
      else if (name === 'normal' || name === 'color') copy.setAttribute(name, floats(new Float32Array(length), 3));
    }
    if (length > 0) copy.computeVertexNormals();
    copy.computeBoundingSphere();
    copy.computeBoundingBox();
    return copy;
  }

  topologyClone(shareElements = false): InstancedGeometry {
    const copy = this.pureClone();
    copy._polygons = shareElements ? this._polygons : this._polygons.map((polygon) => polygon.clone());
    copy._vertices = shareElements ? this._vertices : this._vertices.map((vertex) => vertex.clone());
    copy._faces = shareElements ? this._faces : this._faces.map((face) => face.clone());
    copy._edges = shareElements ? this._edges : [...this._edges];
    return copy;
  }

  /** Takes over what is drawn of a plain geometry, or the points and triangles of an indexed shape. */
  convertFromThreeGeometry(source: BufferGeometry | IndexedShape): this {
    if (source instanceof IndexedShape) {
      this.#takeShape(source);
      return this;
    }
    const { array } = source.getAttribute('position');
    const hasNormals = source.hasAttribute('normal');
    this.setAttribute('position', source.getAttribute('position'));
    this.setAttribute('normal', hasNormals ? source.getAttribute('normal') : floats(new Float32Array(array.length), 3));
    const color = source.hasAttribute('color')
      ? source.getAttribute('color')
      : floats(new Float32Array(array.length), 3);
    this.setAttribute('color', color);
    if (!hasNormals) this.computeVertexNormals();
    return this;
  }

  convertFromBufferGeometry(mesh: Geometry): void {
    this._groupIndex = mesh._groupIndex;
    this._alpha = mesh._alpha;
    this._uniqueVertices = new UniqueVertices(1e4);
    const [vertices, normals] = [mesh.getVertices(), mesh.getVertexNormals()];
    this._vertices = Array.from({ length: mesh.getVertexAmount() }, (_, id) => {
      const vertex = new Vertex(vertices[id * 3], vertices[id * 3 + 1], vertices[id * 3 + 2]);
      vertex._ID = id;
      vertex._normal.fromArray(normals, id * 3);
      return this._uniqueVertices.take(vertex.x, vertex.y, vertex.z, () => vertex) && vertex;
    });
    this._faces = Array.from({ length: mesh.getFaceAmount() }, (_, id) => this.#readFace(mesh, id));
    this._polygons = Array.from({ length: mesh.getPolygonAmount() }, (_, id) => this.#readPolygon(mesh, id));
    this._edges = [];
    for (const name of [...SHOWN_ATTRIBUTES, 'uv']) {
      const attribute = mesh.getAttribute(name);
      this.setAttribute(name, new BufferAttribute(attribute.array.slice(), attribute.itemSize));
    }
    this.computeBoundingBox();
    this.computeBoundingSphere();
  }

  /** An ordinary mesh geometry with the same vertices, and the faces that belong to a polygon. */
  async convertIntoBufferGeometry(): Promise<Geometry> {
    const geometry = new Geometry();
    const listed = this._polygons
      .flatMap((polygon) => polygon._faceIds.map((face) => [polygon, this._faces[face]] as const))
      .sort(([, one], [, other]) => one._ID - other._ID);
    geometry.setVertices(Float64Array.from(this._vertices.flatMap(({ x, y, z }) => [x, y, z])));
    geometry.setFaces(Int32Array.from(listed.flatMap(([, { a, b, c, d }]) => [a, b, c, d])));
    geometry.setFacePolygonsAndGroups(
      Uint32Array.from(listed.flatMap(([polygon, face]) => [polygon._ID, face._groupId])),
    );
    geometry._hasOnlyTriangles = listed.every(([, { d }]) => d < 0);
    geometry._alpha = this._alpha;
    geometry._groupIndex = this._groupIndex;
    if (this._groupIndex > 0) geometry._groupObject.populateChildrenFromIndex(this._groupIndex);
    await extractFromVerticesAndFaces(geometry);
    geometry.allocateArrays();
    geometry.initFaceRings();
    geometry.computeFaceNormals();
    geometry.initColorAttribs(geometry.groups.map(() => this._color));
    return geometry;
  }

  populateAttributes(positions: ArrayLike<number>, colors: ArrayLike<number>): void {
    const corners = positions.length / 3;
    this.setAttribute('position', floats(positions, 3));
    this.setAttribute('normal', floats(new Float32Array(positions.length), 3));
    this.setAttribute('color', floats(colors, 3));
    this.setAttribute('uv', floats(new Float32Array(corners * 2), 2));
    this.setAttribute('barycentric', floats(new Float32Array(positions.length), 3));
    this.setAttribute('edgestates', floats(new Float32Array(positions.length), 3));
    this.setAttribute('selection', new BufferAttribute(new Uint8Array(corners), 1));
  }

  applyMatrixTopology(matrix: Matrix4): void {
    const positions = this.getAttribute('position');
    const round = (value: number) => Math.round(value * this.upscale) / this.upscale + 0;
    for (const vertex of this._vertices) {
      vertex.applyMatrix4(matrix);
      vertex.set(round(vertex.x), round(vertex.y), round(vertex.z));
      for (const corner of vertex._bufferIndexes) positions.setXYZ(corner, vertex.x, vertex.y, vertex.z);
    }
    positions.needsUpdate = true;
  }

  /** Makes vertices and faces of the triangles that are drawn. */
  async mergeVerticesAndPopulateFaces(): Promise<void> {
    if (this.__processingDepth > 0) {
      throw new Error(
        `Geometry processing depth/nesting counter is greater than zero at mergeVerticesAndPopulateFaces call: ${this.__processingDepth}`,
      );
    }
    this.__processingDepth++;
    try {
      await this.#mergeTriangles();
    } finally {
      this.__processingDepth--;
    }
  }

  /** Draws the faces anew and gathers them into the polygons that they name. */
  async extractFromVerticesAndFaces(): Promise<void> {
    this._uniqueVertices = new UniqueVertices(this.upscale);
    this._hasOnlyTriangles = true;
    await runInSlices(this._vertices.length, SLICE, (from, to) => {
      for (let id = from; id < to; id++) this.#resetVertex(this._vertices[id], id);
    });
    const corners = this._faces.reduce((sum, { d }) => sum + (d < 0 ? 3 : 6), 0);
    const drawn = { positions: [] as number[], normals: [] as number[], colors: [] as number[], uvs: [] as number[] };
    const polygonOfOldId = new Map<number, Polygon>();
    this._polygons = [];
    await runInSlices(this._faces.length, SLICE, (from, to) => {
      for (let id = from; id < to; id++) {
        this.#drawFace(this._faces[id], id, drawn);
        this.#joinPolygon(this._faces[id], polygonOfOldId);
      }
    });
    await nextTurn();
    this.setAttribute('position', floats(drawn.positions, 3));
    this.setAttribute('normal', floats(drawn.normals, 3));
    this.setAttribute('color', floats(drawn.colors, 3));
    this.setAttribute('uv', floats(drawn.uvs, 2));
    this.setAttribute('barycentric', new BufferAttribute(new Uint8Array(corners * 3), 3));
    this.setAttribute('edgestates', new BufferAttribute(new Uint8Array(corners * 3), 3));
    this.setAttribute('selection', new BufferAttribute(new Uint8Array(corners), 1));
    this.computeBoundingBox();
    this.computeBoundingSphere();
  }

  /** Joins neighbours that lie in one plane, so that a box has six polygons however it was built. */
  async createPolygonStructure(_complete?: boolean): Promise<void> {
    if (this._faces.length === 0) await this.mergeVerticesAndPopulateFaces();
    const placed: Record<number, boolean> = {};
    this._polygons = [];
    for (const face of this._faces) {
      if (placed[face._ID]) continue;
      const polygon = new Polygon();
      polygon._ID = this._polygons.length;
      polygon._normal.copy(face._normal);
      this._polygons.push(polygon);
      for (const id of findAdjacentFacesInstanced(this, face._ID, FLATNESS, placed)) {
        placed[id] = true;
        this.#addToPolygon(polygon, this._faces[id]);
      }
    }
  }

  #takeShape(shape: IndexedShape): void {
    shape.mergeVertices();
    shape.computeFaceNormals();
    this._uniqueVertices = new UniqueVertices(this.upscale);
    this._vertices = shape.vertices.map(({ x, y, z }, id) => {
      const vertex = new Vertex(x, y, z);
      this.#resetVertex(vertex, id);
      return vertex;
    });
    this._polygons = [];
    this._faces = shape.faces.map(({ a, b, c, normal }, id) => {
      const face = Object.assign(new Face(id), { _ID: id, a, b, c });
      face._normal.copy(normal);
      const polygon = Object.assign(new Polygon(), { _ID: id });
      polygon._normal.copy(normal);
      this._polygons.push(polygon);
      this.#addToPolygon(polygon, face);
      for (const [corner, vertex] of face.vertexIds.entries()) this.#linkVertex(vertex, face, id * 3 + corner);
      return face;
    });
    const corners = this._faces.flatMap(({ vertexIds }) => vertexIds.map((vertex) => this._vertices[vertex]));
    this.populateAttributes(
      corners.flatMap(({ x, y, z }) => [x, y, z]),
      new Float32Array(corners.length * 3),
    );
    this.setAttribute(
      'uv',
      floats(
        this._faces.flatMap(() => UVS.slice(0, 6)),
        2,
      ),
    );
    this.computeBoundingSphere();
    this.computeBoundingBox();
    this.computeVertexNormals();
  }

  #resetVertex(vertex: Vertex, id: number): void {
    vertex._ID = id;
    vertex._faceIds = [];
    vertex._bufferIndexes = [];
    this._uniqueVertices.take(vertex.x, vertex.y, vertex.z, () => vertex);
  }

  #linkVertex(vertexId: number, face: Face, corner: number): void {
    const vertex = this._vertices[vertexId];
    vertex._bufferIndexes.push(corner);
    if (vertex._faceIds.at(-1) !== face._ID) vertex._faceIds.push(face._ID);
  }

  #addToPolygon(polygon: Polygon, face: Face): void {
    face._polygonId = polygon._ID;
    polygon._faceIds.push(face._ID);
    for (const vertex of face.vertexIds) if (!polygon._vertexIds.includes(vertex)) polygon._vertexIds.push(vertex);
  }

  #joinPolygon(face: Face, polygonOfOldId: Map<number, Polygon>): void {
    const known = face._polygonId >= 0 ? polygonOfOldId.get(face._polygonId) : undefined;
    const polygon = known ?? Object.assign(new Polygon(), { _ID: this._polygons.length });
    if (!known) {
      polygon._normal.copy(face._normal);
      this._polygons.push(polygon);
      if (face._polygonId >= 0) polygonOfOldId.set(face._polygonId, polygon);
    }
    this.#addToPolygon(polygon, face);
  }

  #setNormal(face: Face): void {
    const [a, b, c] = face.vertexIds.map((vertex) => this._vertices[vertex]);
    face._normal.fromArray(calculateBufferNormal(a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z));
  }

  #drawFace(
    face: Face,
    id: number,
    drawn: { positions: number[]; normals: number[]; colors: number[]; uvs: number[] },
  ): void {
    const isQuad = face.d >= 0;
    const firstCorner = drawn.positions.length / 3;
    face._ID = id;
    face._bufferIndex = firstCorner / 3;
    face._bufferIndex2 = isQuad ? face._bufferIndex + 1 : -1;
    if (isQuad) this._hasOnlyTriangles = false;
    this.#setNormal(face);
    for (let place = 0; place < (isQuad ? 6 : 3); place++) {
      const vertex = this._vertices[face.vertexIds[CORNERS[place]]];
      const { r, g, b } = this._useVertexColors ? vertex._color : face._color;
      this.#linkVertex(vertex._ID, face, firstCorner + place);
      drawn.positions.push(vertex.x, vertex.y, vertex.z);
      drawn.normals.push(face._normal.x, face._normal.y, face._normal.z);
      drawn.colors.push(r, g, b);
      drawn.uvs.push(UVS[place * 2], UVS[place * 2 + 1]);
    }
  }

  async #mergeTriangles(): Promise<void> {
    const positions = this.getAttribute('position');
    this._hasOnlyTriangles = true;
    this._uniqueVertices = new UniqueVertices(this.upscale);
    this._faces = [];
    this._vertices = [];
    await runInSlices(Math.floor(positions.count / 3), SLICE, (from, to) => {
      for (let triangle = from; triangle < to; triangle++) {
        const face = new Face(triangle);
        face._ID = this._faces.length;
        face._color.copy(this._color);
        [face.a, face.b, face.c] = [0, 1, 2].map((place) => this.#vertexAt(positions, triangle * 3 + place, face));
        this.#setNormal(face);
        this._faces.push(face);
      }
    });
    await nextTurn();
  }

  #vertexAt(
    positions: { getX(i: number): number; getY(i: number): number; getZ(i: number): number },
    corner: number,
    face: Face,
  ): number {
    const [x, y, z] = [positions.getX(corner), positions.getY(corner), positions.getZ(corner)];
    const vertex = this._uniqueVertices.take(x, y, z, () => {
      const made = new Vertex(x, y, z);
      made._ID = this._vertices.length;
      this._vertices.push(made);
      return made;
    });
    this.#linkVertex(vertex._ID, face, corner);
    return vertex._ID;
  }

  #readFace(mesh: Geometry, id: number): Face {
    const triangles = mesh.getFaceTriangles();
    const polygonsAndGroups = polygonsAndGroupsOf(mesh);
    const face = new Face(triangles[id * 2], triangles[id * 2 + 1]);
    [face.a, face.b, face.c, face.d] = mesh.getFaces().subarray(id * 4, id * 4 + 4);
    face._ID = id;
    face._polygonId = polygonsAndGroups[id * 2];
    face._groupId = polygonsAndGroups[id * 2 + 1];
    face._textureId = mesh.getFaceTextures()?.[id] ?? 0;
    face._normal.fromArray(mesh.getFaceNormals(), id * 3);
    return face;
  }

  #readPolygon(mesh: Geometry, id: number): Polygon {
    const idsOf = (startCount: Uint32Array, ids: Uint32Array) =>
      Array.from(ids.subarray(startCount[id * 2], startCount[id * 2] + startCount[id * 2 + 1]));
    const polygon = new Polygon();
    polygon._ID = id;
    polygon._normal.fromArray(mesh.getPolygonNormals(), id * 3);
    polygon._faceIds = idsOf(mesh.getPolygonFaceStartCount(), mesh.getPolygonFaceIds());
    polygon._vertexIds = idsOf(mesh.getPolygonVertexStartCount(), mesh.getPolygonVertexIds());
    for (const faceId of polygon._faceIds) {
      const face = this._faces[faceId];
      polygon._textureId = face._textureId;
      const { vertexIds } = face;
      for (let place = 0; place < (face.d < 0 ? 3 : 6); place++) {
        const triangle = place < 3 ? face._bufferIndex : face._bufferIndex2;
        this.#linkVertex(vertexIds[CORNERS[place]], face, triangle * 3 + (place % 3));
      }
    }
    return polygon;
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    InstancedGeometry: typeof InstancedGeometry;
  }
}

THREEkv.InstancedGeometry = InstancedGeometry;
