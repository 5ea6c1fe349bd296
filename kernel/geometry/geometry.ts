import { Box3, type BufferGeometry, type Color, type Matrix4, Sphere, Vector3 } from 'three';
import { AnimationData } from '../animation/animationData';
import { type CopyArray, copyAtOnce, type Numbers, PatientCopier } from '../base/arrays';
import { type CancelableProcess, hooks } from '../base/hooks';
import { THREEkv } from '../base/namespace';
import { roundFloat } from '../base/numbers';
import type { LongOperation } from '../base/slices';
import { watchChanges } from './changeWatch';
import type {
  AnimationRecord,
  DrawingMode,
  Geometry as GeometryContract,
  Group as GroupContract,
  Ids,
  PolygonPositions,
  UvKind,
} from './contracts';
import { computeFaceNormals, computeVertexColors, initColorAttribs, updateVertexColors } from './drawn/meshShading';
import { RenderAttribute } from './drawn/renderAttribute';
import { convertFromBufferGeometry, mergeVerticesAndPopulateFaces } from './drawn/triangleSoup';
import { EdgeData } from './edges/edgeData';
import { Group } from './group';
import { Octree } from './octree';
import { DynamicData } from './tables/dynamicData';
import { FaceData } from './tables/faceData';
import { PolygonData } from './tables/polygonData';
import * as regions from './tables/regions';
import { SculptingExtension } from './tables/sculptingExtension';
import { TopologyGeometry } from './tables/topologyGeometry';
import { TransformData } from './tables/transformData';
import { TriangleData } from './tables/triangleData';
import { UvData } from './tables/uvData';
import { VertexData } from './tables/vertexData';

const point = new Vector3();
const box = new Box3();

/** Makes the box that of the points; number by number, since a large solid has half a million of them. */
function surround(points: Float64Array, length: number, out: Box3): Box3 {
  let [lowX, lowY, lowZ] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  let [highX, highY, highZ] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let at = 0; at < length; at += 3) {
    lowX = Math.min(lowX, points[at]);
    lowY = Math.min(lowY, points[at + 1]);
    lowZ = Math.min(lowZ, points[at + 2]);
    highX = Math.max(highX, points[at]);
    highY = Math.max(highY, points[at + 1]);
    highZ = Math.max(highZ, points[at + 2]);
  }
  out.min.set(lowX, lowY, lowZ);
  out.max.set(highX, highY, highZ);
  return out;
}

/** The editable mesh of a solid: its topology, and the triangles that are drawn of it. */
export class Geometry extends TopologyGeometry implements GeometryContract {
  _groupIndex = 0;
  _groupObject: GroupContract = new Group();
  _density = 0;
  _alpha = -1;
  _hasOnlyTriangles = true;
  _requiresUpdate = false;
  _isManifold = true;
  _hasCorrectEdgeStructure = true;
  _sculptActive = false;
  _worldBoundingBox = new Box3();
  __topologyComplete = false;
  __colorsComputed = true;
  __processingDepth = 0;
  _smoothRendering = false;
  _isMesh = true;
  upscale = 1e6;
  upscaleValue = 6;
  _prevPoint: Vector3 | null = null;
  _lastPoint: Vector3 | null = null;
  _lastSymmetricalPoint: Vector3 | null = null;
  _lastMode: DrawingMode | null = null;
  _temporaryPolygonCount?: number;

  _vertexData = new VertexData(this);
  _faceData = new FaceData(this);
  _polygonData = new PolygonData(this);
  _edgeData = new EdgeData(this);
  _uvData = new UvData(this);
  _triangleData = new TriangleData(this);
  _transformData = new TransformData(this);
  _dynamicData = new DynamicData(this);
  _octree = new Octree(this);
  _sculptingExtension = new SculptingExtension(this);
  _animationData = new AnimationData(this);

  isMesh(): this is Geometry {
    return true;
  }

  /** One that comes from a store isn't yet. */
  isDrawn(): boolean {
    return this.getFaceTriangles().length > 0;
  }

  isManifold(): boolean {
    return this._isManifold;
  }

  hasCorrectEdgeStructure(): boolean {
    return this._hasCorrectEdgeStructure;
  }

  /** An independent copy that shows no selection. */
  topologyClone(): Geometry {
    const copy = this.#cloneWith(copyAtOnce);
    copy.computeBoundingBox();
    copy.computeBoundingSphere();
    return copy;
  }

  /** The same while the page stays responsive. */
  async topologyCloneInSlices(): Promise<Geometry> {
    const hasChanged = watchChanges(this);
    const copier = new PatientCopier();
    const copy = this.#cloneWith(copier.copy);
    await copier.finish();
    // Half of the vertices may be from before a change.
    if (hasChanged()) return this.topologyClone();
    copy.computeBoundingBox();
    copy.computeBoundingSphere();
    return copy;
  }

  #cloneWith(copyArray: CopyArray): Geometry {
    const copy = new Geometry();
    const { _groupIndex, _density, _hasOnlyTriangles, _smoothRendering, _isMesh, _isManifold } = this;
    const { _hasCorrectEdgeStructure, _vertexColorsUsed, _faceTexturesUsed, _faceUVsUsed, __topologyComplete } = this;
    Object.assign(copy, { _groupIndex, _density, _hasOnlyTriangles, _smoothRendering, _isMesh, _isManifold });
    Object.assign(copy, { _hasCorrectEdgeStructure, _vertexColorsUsed, _faceTexturesUsed, _faceUVsUsed });
    copy.__topologyComplete = __topologyComplete;
    copy._groupObject = this._groupObject.clone();
    const corners = this.#countDrawnCorners();
    for (const [name, attribute] of Object.entries(this.attributes)) {
      const array = copyArray(attribute.array as Numbers, corners * attribute.itemSize);
      copy.setAttribute(name, new RenderAttribute(array, attribute.itemSize));
    }
    copy._vertexData = this._vertexData.clone(copy, copyArray);
    copy._faceData = this._faceData.clone(copy, copyArray);
    copy._polygonData = this._polygonData.clone(copy, copyArray);
    copy._edgeData = this._edgeData.clone(copy, copyArray);
    copy._uvData = this._uvData.clone(copy, copyArray);
    copy._triangleData = this._triangleData.clone(copy, copyArray);
    copy._animationData = this._animationData.clone(copy);
    copy.groups = this.groups.map((group) => ({ ...group, count: Math.min(group.count, corners - group.start) }));
    copy.setAttribute('selection', new RenderAttribute(new Uint8Array(corners), 1));
    return copy;
  }

  /** Bakes a matrix into the vertices; normals and bounds are the caller's to renew. */
  applyMatrixTopology(matrix: Matrix4): void {
    this.transformVertices(matrix);
    if (this.isDrawn()) this.updateRenderingBuffers(null, true);
  }

  /** The same, but what is drawn is the caller's to renew too. */
  transformVertices(matrix: Matrix4): void {
    const vertices = this.getVertices();
    const [length, scale, digits] = [this.getVertexAmount() * 3, this.upscale * 100, this.upscaleValue];
    for (let at = 0; at < length; at += 3) {
      point.fromArray(vertices, at).applyMatrix4(matrix);
      vertices[at] = roundFloat(point.x, scale, digits);
      vertices[at + 1] = roundFloat(point.y, scale, digits);
      vertices[at + 2] = roundFloat(point.z, scale, digits);
    }
  }

  /** The box of the vertices; of what is drawn when there are none, or on demand. */
  override computeBoundingBox(useRenderBuffer = false): void {
    const length = this.getVertexAmount() * 3;
    if (length === 0 || useRenderBuffer) {
      super.computeBoundingBox();
      return;
    }
    this.boundingBox ??= new Box3();
    const { min } = surround(this.getVertices(), length, this.boundingBox);
    if (Number.isNaN(min.x + min.y + min.z)) {
      hooks.reportError(
        'BufferGeometry.computeBoundingBox(): Computed min/max have NaN values. The "position" attribute is likely to have NaN values.',
        this,
      );
    }
  }

  /** The ball around the box's centre: the vertices give it sooner than the corners that are drawn. */
  override computeBoundingSphere(): void {
    const length = this.getVertexAmount() * 3;
    if (length === 0) {
      super.computeBoundingSphere();
      return;
    }
    const vertices = this.getVertices();
    this.boundingSphere ??= new Sphere();
    const { x, y, z } = surround(vertices, length, box).getCenter(this.boundingSphere.center);
    let farthest = 0;
    for (let at = 0; at < length; at += 3) {
      const [dx, dy, dz] = [x - vertices[at], y - vertices[at + 1], z - vertices[at + 2]];
      farthest = Math.max(farthest, dx * dx + dy * dy + dz * dz);
    }
    this.boundingSphere.radius = Math.sqrt(farthest);
  }

  computeWorldBoundingBox(matrix: Matrix4): void {
    const vertices = this.getVertices();
    this._worldBoundingBox.makeEmpty();
    for (let at = 0; at < this.getVertexAmount() * 3; at += 3) {
      this._worldBoundingBox.expandByPoint(point.fromArray(vertices, at).applyMatrix4(matrix));
    }
  }

  // Import

  convertFromBufferGeometry(source: BufferGeometry): void {
    convertFromBufferGeometry(this, source);
  }

  async mergeVerticesAndPopulateFaces(): Promise<Geometry> {
    await mergeVerticesAndPopulateFaces(this);
    return this;
  }

  // Upkeep of what follows from the topology

  allocateArrays(): void {
    this._vertexData.allocateArrays();
    this._faceData.allocateArrays();
  }

  initFaceRings(): void {
    this._vertexData.initFaceRings();
  }

  updateFacesAabbAndNormal(faceIds?: Ids | null): void {
    this._faceData.updateFacesAabbAndNormal(faceIds);
  }

  updateRenderingBuffers(faceIds?: Ids | null, positionsOnly?: boolean, flatNormals?: boolean): void {
    this._faceData.updateRenderingBuffers(faceIds, positionsOnly, flatNormals);
  }

  computeVertexEdgeRings(includeInner?: boolean): void {
    this._vertexData.computeVertexEdgeRings(includeInner);
  }

  populateEdges(operation?: LongOperation | null): Promise<GeometryContract | false> {
    return this._edgeData.populateEdges(operation);
  }

  initEdgeTypes(): void {
    this._edgeData.initEdgeTypes();
  }

  getEdgeTypes(): Uint8Array {
    return this._edgeData.getEdgeTypes();
  }

  computeTriangleData(): void {
    this._triangleData.computeTriangleData();
  }

  computeUVs(faceIds?: Ids | null, kind?: UvKind, range?: ArrayLike<number> | null, slot?: number): void {
    this._uvData.computeUVs(faceIds, kind, range, slot);
  }

  drawFaceUVs(faceIds?: Ids | null): void {
    this._uvData.drawFaceUVs(faceIds);
  }
  populateUVsFromAttribute(): void {
    this._uvData.populateUVsFromAttribute();
  }

  // Shading

  computeFaceNormals(useLibraryNormals = false, materialParameters?: ArrayLike<number> | null): void {
    if (useLibraryNormals || this.getPolygonAmount() === 0) this.computeVertexNormals();
    else computeFaceNormals(this, materialParameters);
  }

  computeVertexColors(onStart?: (process: CancelableProcess<void>) => void): Promise<void> {
    return computeVertexColors(this, onStart);
  }

  initColorAttribs(colors: readonly Color[]): void {
    initColorAttribs(this, colors);
  }

  updateVertexColors(vertexIds: Ids, color: Color): void {
    updateVertexColors(this, vertexIds, color);
  }

  // Regions

  polygonsFromParts(partIds: Ids, out?: number[]): number[] {
    return regions.polygonsFromParts(this, partIds, out);
  }

  polygonsFromFaces(faceIds: Ids, out?: number[]): number[] {
    return regions.polygonsFromFaces(this, faceIds, out);
  }

  edgesFromPolygons(polygonIds: Ids, out?: number[]): number[] {
    return regions.edgesFromPolygons(this, polygonIds, out);
  }

  looseEdgesFromPolygons(polygonIds: Ids, out?: number[]): number[] {
    return regions.looseEdgesFromPolygons(this, polygonIds, out);
  }

  edgesFromParts(partIds: Ids, out?: number[]): number[] {
    return regions.edgesFromParts(this, partIds, out);
  }

  edgesFromFaces(faceIds: Ids, out?: number[]): number[] {
    return regions.edgesFromFaces(this, faceIds, out);
  }

  facesFromPolygons(polygonIds: Ids, out?: number[]): number[] {
    return regions.facesFromPolygons(this, polygonIds, out);
  }

  facesFromParts(partIds: Ids, out?: number[]): number[] {
    return regions.facesFromParts(this, partIds, out);
  }

  facesFromVertices(vertexIds: Ids, out?: number[]): number[] {
    return regions.facesFromVertices(this, vertexIds, out);
  }

  facesFromEdges(edgeIds: Ids, out?: number[]): number[] {
    return regions.facesFromEdges(this, edgeIds, out);
  }

  // Positions kept to put them back

  backupVertexBuffer(): Float64Array {
    return this.getVertices().slice(0, this.getVertexAmount() * 3);
  }

  restoreVertexBuffer(backup: ArrayLike<number>): void {
    this.getVertices().set(backup);
    this.#renewAfterMove();
  }

  backupPolygonsPositions(polygonIds: Ids): PolygonPositions {
    return regions.copyPolygonPositions(this, polygonIds);
  }

  restorePolygonsPositions({ vertexIds, vertexPositions }: PolygonPositions): void {
    const vertices = this.getVertices();
    for (let index = 0; index < vertexIds.length; index++) {
      for (let axis = 0; axis < 3; axis++) vertices[vertexIds[index] * 3 + axis] = vertexPositions[index * 3 + axis];
    }
    this.#renewAfterMove();
  }

  // Sculpting

  isDynamic(): boolean {
    return this._dynamicData._dynamic;
  }

  getSubdivisionFactor(): number {
    return this._dynamicData._subdivisionFactor;
  }

  getDecimationFactor(): number {
    return this._dynamicData._decimationFactor;
  }

  convertToDynamic(): void {
    this._dynamicData.convertToDynamic();
  }

  convertToStatic(): void {
    this._dynamicData.convertToStatic();
  }

  initSculptingData(skipBufferUpdate?: boolean): void {
    this._sculptingExtension.init(skipBufferUpdate);
  }

  activateSculptState(): void {
    this._sculptingExtension.activateSculptState();
  }

  deactivateSculptState(): void {
    this._sculptingExtension.deactivateSculptState();
  }

  convertSelectionIntoMasking(): void {
    this._vertexData.convertSelectionIntoMasking();
  }

  convertMaskingIntoSelection(): number[] {
    return regions.facesLeftFree(this);
  }

  // Animation

  getAnimationData(): AnimationData {
    return this._animationData;
  }

  getRegisteredAnimations(): AnimationRecord[] {
    return this._animationData._animationsData;
  }

  hasAnimationsRecorded(): boolean {
    return this.getRegisteredAnimations().length > 0;
  }

  removeAnimations(): void {
    this._animationData.removeAnimations();
  }

  storeGeometryDataForAnimation(matrix: Matrix4, material?: unknown): void {
    this._animationData.storeBeforeGeometryData(matrix, material);
  }

  setStoredGeometryDataForAnimations(...values: Parameters<AnimationData['setStoredGeometryData']>): void {
    this._animationData.setStoredGeometryData(...values);
  }

  registerTransformationDataForAnimation(...values: Parameters<AnimationData['registerTransformationData']>): void {
    this._animationData.registerTransformationData(...values);
  }

  registerChangeColorDataForAnimation(...values: Parameters<AnimationData['registerChangeColorData']>): void {
    this._animationData.registerChangeColorData(...values);
  }

  registerMorphTargetDataForAnimation(...values: Parameters<AnimationData['registerMorphTarget']>): void {
    this._animationData.registerMorphTarget(...values);
  }

  /** While brushes change the topology the buffers have spare room behind the last triangle. */
  #countDrawnCorners(): number {
    if (!this.isDynamic()) return this.getPositions().length / 3;
    const triangles = this.getFaceTriangles().subarray(0, this.getFaceAmount() * 2);
    return triangles.reduce((most, triangle) => Math.max(most, triangle + 1), 0) * 3;
  }

  #renewAfterMove(): void {
    this.updateRenderingBuffers(null, true);
    this.computeFaceNormals();
    this.computeBoundingBox();
    this.computeBoundingSphere();
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    Geometry: typeof Geometry;
  }
}

THREEkv.Geometry = Geometry;
