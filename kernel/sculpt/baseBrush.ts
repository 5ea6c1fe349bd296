import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { countUp } from '../base/sorting';
import type { Geometry, Ids, Mesh } from '../geometry/contracts';
import type { Picking } from './picking';
import type { SculptScene } from './sculptScene';
import { SculptUtils } from './sculptUtils';
import { StrokeJournal } from './strokeJournal';
import { subdivision } from './subdivision';
import {
  gatherTriples,
  keepInsideSphere,
  keepVertices,
  MASK,
  paintOf,
  refreshAround,
  renewBounds,
} from './vertexLists';

/** Between two stamps, in brush radii. */
export const SPACING = 0.15;
/** In pixels: enough to turn a locked stamp towards the pointer. */
const LOCK_NUDGE = 0.001;
/** Turns the geometry's subdivision factor into a share; the usual one limits sides to 0.26 radii. */
const DETAIL_PER_FACTOR = 0.15;

const scratch = new Vector3();
const meanNormal = new Vector3();
const meanPosition = new Vector3();

/** 1 at the centre, 0 from the radius on, and flat at both ends. */
export function falloff(share: number): number {
  return share < 1 ? (3 * share - 4) * share * share * share + 1 : 0;
}

/** Turns the pointer's way into stamps; what a stamp does is each brush's own. */
export abstract class SculptBaseBrush {
  _forceToolMesh: Mesh | undefined;
  /** In pixels. */
  _radius = 20;
  _intensity = 0.2;
  _negative = false;
  _lockPosition = false;
  _accumulate = true;
  _clay = true;
  _culling = false;
  _idAlpha = 'alphaNone';
  /** Of the last stamp. */
  _lastMouseX = 0;
  _lastMouseY = 0;
  readonly _cbContinuous = (): void => this.updateContinuous();
  /** Those that hold on to what they grabbed neither stay in place nor stamp by the clock. */
  protected readonly grabs: boolean = false;
  #isSymmetric = false;
  #journal: StrokeJournal | undefined;

  constructor(readonly _main: SculptScene) {}

  /** Works on the vertices that the picking has just picked. */
  abstract stroke(picking: Picking): void;

  setToolMesh(mesh: Mesh | undefined): void {
    this._forceToolMesh = mesh;
  }

  getMesh(): Mesh {
    const mesh = this._forceToolMesh ?? this._main.getMesh();
    if (!mesh) throw new Error('The brush has no mesh to work on.');
    return mesh;
  }

  getScreenRadius(): number {
    return this._radius || 1;
  }

  /** False when the pointer is beside the mesh. */
  start(): boolean {
    const { _picking: picking, _pickingSym: mirrored, _sculpt: settings } = this._main;
    if (!picking.intersectionMouseMeshes() || !this._main.setOrUnsetMesh(picking.getMesh())) return false;
    picking.initAlpha();
    this.#isSymmetric = settings.getSymmetry();
    if (this.#isSymmetric && mirrored.intersectionMouseMesh(this.getMesh())) mirrored.initAlpha();
    this._lockPosition = settings.getLockPosition() && !this.grabs;
    this._accumulate = settings.getAccumulate();
    this._clay = settings.getClay();
    this._culling = settings.getCulling();
    this._idAlpha = settings._alpha?.id ?? 'alphaNone';
    SculptUtils.STATE_FLAG++;
    this.advanceToPointer();
    this.startSculpt();
    return true;
  }

  /** Hands the stroke to the history, unless the topology is dynamic: then the whole mesh is recorded. */
  end(): void {
    const geometry = this.geometry;
    if (this.#journal?.hasChanges() && !geometry.isDynamic()) this.record(this.#journal);
    this.#journal = undefined;
    geometry._octree.checkLeavesUpdate();
    renewBounds(geometry);
  }

  /** Ends the stroke as if it had never been made. */
  takeBack(): void {
    const journal = this.#journal;
    this.#journal = undefined;
    journal?.takeBack();
  }

  hasChanges(): boolean {
    return this.#journal?.hasChanges() ?? false;
  }

  startSculpt(): void {
    if (!this._lockPosition) this.sculptStroke();
  }

  /** Finds what lies under the pointer while no stroke runs. */
  preUpdate(): void {
    const { _picking: picking, _pickingSym: mirrored, _sculpt: settings } = this._main;
    if (picking.intersectionMouseMeshes() && settings.getSymmetry()) mirrored.intersectionMouseMesh(picking.getMesh());
  }

  update(isContinuous = false): void {
    if (this._lockPosition) this.updateSculptLock(isContinuous);
    else this.sculptStroke();
  }

  updateContinuous(): void {
    if (this._lockPosition) this.update(true);
    else if (!this.grabs) this.makeStroke(this._main._mouseX, this._main._mouseY, this._main._picking, this.mirrored);
  }

  /** One stamp at the press, as large as the pointer is far from it; it takes the place of the one before. */
  updateSculptLock(isContinuous: boolean): void {
    if (!isContinuous) this.takeBack();
    const [x, y, distance] = this.measurePointerMove();
    if (distance === 0) return;
    const radius = this._radius;
    const nudge = LOCK_NUDGE / distance;
    this._radius = distance;
    try {
      this.makeStroke(this._lastMouseX + x * nudge, this._lastMouseY + y * nudge, this._main._picking, this.mirrored);
    } finally {
      this._radius = radius;
    }
  }

  /** Short moves add up until they pass the spacing. */
  sculptStroke(): void {
    const [x, y, distance] = this.measurePointerMove();
    const spacing = SPACING * this.getScreenRadius() * this._main.getPixelRatio();
    if (distance <= spacing) return;
    const stamps = Math.floor(distance / spacing);
    for (let stamp = 1; stamp <= stamps; stamp++) {
      const share = stamp / stamps;
      if (
        !this.makeStroke(this._lastMouseX + x * share, this._lastMouseY + y * share, this._main._picking, this.mirrored)
      )
        break;
    }
    this.advanceToPointer();
  }

  /** One stamp, with its mirror image; false when both miss. */
  makeStroke(x: number, y: number, picking: Picking, mirrored: Picking | undefined): boolean {
    const isHit = this.pickAt(x, y, picking);
    // Refining changes what the mirrored ray meets; otherwise both sides start from the same surface.
    const goesFirst = this.geometry.isDynamic() && !this._lockPosition;
    if (isHit && goesFirst) this.stroke(picking);
    const isMirrorHit = mirrored !== undefined && this.pickAt(x, y, mirrored, picking.getLocalRadius2());
    if (isHit && !goesFirst) this.stroke(picking);
    if (isHit && isMirrorHit) this.stroke(mirrored);
    return isHit || isMirrorHit;
  }

  /** Refines a mesh in dynamic topology under the brush, and answers the vertices to work on. */
  dynamicTopology(picking: Picking): Uint32Array {
    const geometry = this.geometry;
    const picked = picking.getPickedVertices();
    if (!geometry.isDynamic() || geometry.getSubdivisionFactor() === 0) return picked;
    const dynamic = geometry._dynamicData;
    const [center, radius2] = [picking.getIntersectionPoint(), picking.getLocalRadius2()];
    const faces = dynamic.facesFromVertices(picked.length > 0 ? picked : picking.getPickedCorners());
    const edgeMax2 = radius2 * (1.1 - geometry.getSubdivisionFactor() * DETAIL_PER_FACTOR) * 0.2;
    const refined = subdivision(faces, {
      _geometry: geometry,
      _center: center,
      _radius2: radius2,
      _edgeMax2: edgeMax2,
      _journal: this.journal,
    });
    if (refined === faces) return picked;
    const vertices = dynamic.verticesFromFaces(refined);
    refreshAround(geometry, vertices);
    return keepInsideSphere(geometry, vertices, center, radius2);
  }

  getFrontVertices(vertices: Ids, eyeDirection: Vector3): Uint32Array {
    const normals = this.geometry.getVertexNormals();
    return keepVertices(vertices, (vertex) => scratch.fromArray(normals, vertex * 3).dot(eyeDirection) <= 0);
  }

  /** The mean normal of what is not masked; the next call reuses it. */
  areaNormal(vertices: Ids): Vector3 | undefined {
    this.#sumByMask(this.geometry.getVertexNormals(), vertices, meanNormal);
    return meanNormal.lengthSq() > 0 ? meanNormal.normalize() : undefined;
  }

  /** The mean position of what is not masked; the next call reuses it. */
  areaCenter(vertices: Ids): Vector3 {
    return meanPosition.divideScalar(this.#sumByMask(this.geometry.getVertices(), vertices, meanPosition));
  }

  /** Keeps where each vertex was when the stroke first touched it. */
  updateProxy(vertices: Ids): void {
    const { _vertStateFlags: flags, _vertProxy: proxies, _vertices: positions } = this.geometry._vertexData;
    for (let index = 0; index < vertices.length; index++) {
      const vertex = vertices[index];
      if (flags[vertex] === SculptUtils.STATE_FLAG) continue;
      flags[vertex] = SculptUtils.STATE_FLAG;
      scratch.fromArray(positions, vertex * 3).toArray(proxies, vertex * 3);
    }
  }

  getMaskedVertices(): Uint32Array {
    return this.filterMaskedVertices(Number.NEGATIVE_INFINITY, 1);
  }

  getUnmaskedVertices(): Uint32Array {
    return this.filterMaskedVertices(0);
  }

  /** Those whose mask lies strictly between the bounds. */
  filterMaskedVertices(lower = Number.NEGATIVE_INFINITY, upper = Number.POSITIVE_INFINITY): Uint32Array {
    const { materials } = paintOf(this.geometry);
    const isBetween = (vertex: number) => materials[vertex * 3 + MASK] > lower && materials[vertex * 3 + MASK] < upper;
    return keepVertices(countUp(this.geometry.getVertexAmount()), isBetween);
  }

  getStrokeVerticesCoordinatesSnapshot(vertices: Ids): Float64Array {
    return gatherTriples(this.geometry.getVertices(), vertices);
  }

  protected get geometry(): Geometry {
    return this.getMesh().geometry;
  }

  /** The mirrored picking, when the stroke began with symmetry. */
  protected get mirrored(): Picking | undefined {
    return this.#isSymmetric ? this._main._pickingSym : undefined;
  }

  /** Whatever a stroke changes is written here first. */
  protected get journal(): StrokeJournal {
    this.#journal ??= new StrokeJournal(this.geometry);
    return this.#journal;
  }

  protected get sign(): 1 | -1 {
    return this._negative ? -1 : 1;
  }

  protected record({ before }: StrokeJournal): void {
    const vertices = before.readVertices();
    if (vertices.length === 0) return;
    const now = this.getStrokeVerticesCoordinatesSnapshot(vertices);
    this._main.getCurrentUndoGesture()?.movedVertices(vertices, before.readColumns()[0], now, 'brush');
  }

  /** Changes the vertices under the journal's eyes, and lets all that follows from them follow. */
  protected change(vertices: Ids, write: () => void): void {
    this.journal.rememberVertices(vertices);
    write();
    refreshAround(this.geometry, vertices);
  }

  protected cull(vertices: Uint32Array, picking: Picking): Uint32Array {
    return this._culling ? this.getFrontVertices(vertices, picking.getEyeDirection()) : vertices;
  }

  /** The mirrored side takes over the radius of the other. */
  protected pickAt(x: number, y: number, picking: Picking, radius2?: number): boolean {
    if (!picking.intersectionMouseMesh(this.getMesh(), x, y)) return false;
    picking.setLocalRadius2(radius2 ?? picking.getLocalRadius2());
    picking.pickVerticesInSphere(picking.getLocalRadius2());
    picking.computePickedNormal();
    return true;
  }

  protected measurePointerMove(): [x: number, y: number, distance: number] {
    const [x, y] = [this._main._mouseX - this._lastMouseX, this._main._mouseY - this._lastMouseY];
    return [x, y, Math.hypot(x, y)];
  }

  protected advanceToPointer(): void {
    this._lastMouseX = this._main._mouseX;
    this._lastMouseY = this._main._mouseY;
  }

  #sumByMask(values: Float64Array, vertices: Ids, sum: Vector3): number {
    const { materials } = paintOf(this.geometry);
    let weight = 0;
    sum.set(0, 0, 0);
    for (let index = 0; index < vertices.length; index++) {
      const at = vertices[index] * 3;
      sum.addScaledVector(scratch.fromArray(values, at), materials[at + MASK]);
      weight += materials[at + MASK];
    }
    return weight;
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    SculptBaseBrush: typeof SculptBaseBrush;
  }
}

THREEkv.SculptBaseBrush = SculptBaseBrush;
